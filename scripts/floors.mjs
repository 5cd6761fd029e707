// Lint rule: imports run down the floors only, and a folder is entered by its face.
import { dirname, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const source = fileURLToPath(new URL('../src', import.meta.url));

const features = ['signin', 'home', 'editors', 'formats', 'search', 'social', 'reports', 'fieldwork'];
const floors = [
  ['base'],
  ['contract'],
  ['kit'],
  ['media'],
  ['styles'],
  ['bridges'],
  ['storage'],
  ['net'],
  ['offline'],
  ['objects'],
  ['widgets'],
  ['plugins'],
  features,
  ['app'],
];
const floorOf = (folder) => floors.findIndex((floor) => floor.includes(folder));

/** What is wrong with importing `target` from `file`, both absolute; undefined when nothing is. */
export function faultOf(file, target) {
  const from = relative(source, file).split(sep);
  const to = relative(source, target).split(sep);
  if (from[0] === '..' || to[0] === '..' || from[0] === to[0]) return;
  const [low, high] = [floorOf(to[0]), floorOf(from[0])];
  if (low < 0 || high < 0) return;
  if (low > high) return `"${from[0]}" stands below "${to[0]}" and may not import it`;
  if (low === high) return `the features "${from[0]}" and "${to[0]}" do not import each other: open a screen by name`;
  const behind = to.slice(1);
  // bridges and widgets have a face for each body in them.
  if (behind.length && behind.at(-1) !== 'index.ts') return `import the face of "${to[0]}", not ${to.join('/')}`;
}

const rule = {
  create(context) {
    const check = (node) => {
      const path = node.source?.value;
      if (typeof path !== 'string' || !path.startsWith('.')) return;
      const file = context.filename ?? context.getFilename();
      if (file.endsWith('.test.ts')) return;
      const fault = faultOf(file, resolve(dirname(file), path));
      if (fault) context.report({ node, message: fault });
    };
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    };
  },
};

export default { meta: { name: 'house' }, rules: { floors: rule } };
