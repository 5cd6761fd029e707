import * as icons from '@mdi/js';
import type { Plugin } from 'vite';

const marker = 'icon:';
const paths: Record<string, string> = icons;

/** Makes each icon a module of its own, so that a screen brings those that it shows, and not everybody's. */
export function singleIcons(): Plugin {
  return {
    name: 'single-icons',
    apply: 'build',
    enforce: 'pre',
    resolveId: (id) => (id.startsWith(marker) ? `\0${id}` : undefined),
    load: (id) =>
      id.startsWith(`\0${marker}`)
        ? `export default ${JSON.stringify(paths[id.slice(marker.length + 1)])};`
        : undefined,
    // The component compiler reads the files itself, so that only its output can be changed.
    transform: {
      order: 'post',
      filter: { code: /from ['"]@mdi\/js['"]/ },
      handler(code) {
        const names = [...new Set(code.match(/\bmdi[A-Z]\w*/g))].filter((name) => name in paths);
        const imports = names.map((name) => `import ${name} from '${marker}${name}';`).join('');
        return code
          .replace(/import \{[^}]*\} from ['"]@mdi\/js['"];/, () => imports)
          .replace(
            /import \* as (\w+) from ['"]@mdi\/js['"];/,
            (_, all) => `${imports}const ${all} = { ${names.join()} };`,
          );
      },
    },
  };
}
