// npm run lint [-- PATH …]: code, style sheets and the format.
import { checkStyles } from './newer-styles.mjs';
import { ensurePackages, tool } from './setup.mjs';

ensurePackages();
const paths = process.argv.slice(2);
tool('oxlint/bin/oxlint', ['--deny-warnings', ...paths]);
if (!checkStyles(paths)) process.exit(1);
tool('prettier/bin/prettier.cjs', ['--check', '--log-level=warn', ...(paths.length ? paths : ['.'])]);
