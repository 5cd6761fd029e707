// Lint rules of the house: imports run down the floors only, a folder is entered by its index.ts, and one folder writes
// a field of the shared state.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const source = fileURLToPath(new URL('../src', import.meta.url));

const features = ['signin', 'home', 'editors', 'formats', 'search', 'social', 'reports', 'fieldwork'];
const floors = [
  ['base'],
  ['contract'],
  ['transactions'],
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

/**
 * The document engine: it knows the page around it only by its `Surroundings`, so that other programs than the app can
 * use it.
 */
const engine = ['plugins/core', 'plugins/documents', 'plugins/attachments', 'plugins/usage'];
const engineBasis = ['base', 'contract', 'kit', 'media', 'styles/icons', 'bridges'];

/** Programs of their own beside the app, each with the folders that it shares with the app. Nothing imports them. */
const programs = {
  components: ['base', 'contract', 'transactions', 'media'],
  veltoriaExt: ['base', 'contract', 'kit', 'media', 'styles/icons', 'bridges', 'storage', ...engine],
};

/** What `innerFloorsOf` has read, by folder. */
const inner = new Map();

/**
 * Floors inside a folder, from the lowest up: `["model", ["list", "page"]]` in its `floors.json`. Folders in one list
 * stand beside each other. The files around them are the highest floor; only their types are open to all.
 */
function innerFloorsOf(folder) {
  const path = join(source, folder, 'floors.json');
  if (!inner.has(folder)) inner.set(folder, existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : null);
  return inner.get(folder);
}

/**
 * Returns the fault of an import inside one folder; undefined for a correct one. The two lists are the paths of the
 * importing and the imported file in it. A file that stands in the folder itself has nothing `behind` its name.
 */
function innerFaultOf(folder, [from, ...behind], [to, ...others], isType) {
  const floors = innerFloorsOf(folder);
  if (!floors || !behind.length || from === to || (isType && !others.length)) return;
  const [low, high] = [to, from].map((name) => floors.findIndex((floor) => [floor].flat().includes(name)));
  if (high < 0) return `"${from}" is missing in ${folder}/floors.json`;
  if (!others.length || low > high) return `"${from}" stands below "${to}" in "${folder}" and may not import it`;
  if (low === high) return `"${from}" and "${to}" stand beside each other in "${folder}" and do not import each other`;
}

/** Returns the fault of importing `target` from `file`, both absolute paths; undefined for a correct import. */
export function faultOf(file, target, isType = false) {
  const from = relative(source, file).split(sep);
  const to = relative(source, target).split(sep);
  if (from[0] === '..' || to[0] === '..') return;
  if (from[0] === to[0]) return innerFaultOf(from[0], from.slice(1), to.slice(1), isType);
  if (programs[to[0]]) return `"${to[0]}" is a program of its own: the page finds it on the window`;
  const shared = programs[from[0]];
  const isAmong = (folders) => folders.some((folder) => `${to.join('/')}/`.startsWith(`${folder}/`));
  if (shared && !isAmong(shared)) return `"${from[0]}" shares ${shared.join(', ')} with the app, not "${to.join('/')}"`;
  if (engine.includes(`${from[0]}/${from[1]}`) && !isAmong(engineBasis))
    return `the document engine imports ${engineBasis.join(', ')} only, not "${to.join('/')}"`;
  const [low, high] = [floorOf(to[0]), shared ? floors.length : floorOf(from[0])];
  if (low < 0 || high < 0) return;
  if (low > high) return `"${from[0]}" stands below "${to[0]}" and may not import it`;
  if (low === high) return `the features "${from[0]}" and "${to[0]}" do not import each other: open a screen by name`;
  const behind = to.slice(1);
  if (features.includes(behind[0]) && behind[0] !== from[0]) return `${to.join('/')} is there for "${behind[0]}" alone`;
  // The folders in a floor may have an index.ts, too: `bridges/native/index.ts`.
  if (behind.length && behind.at(-1) !== 'index.ts') return `import the index.ts of "${to[0]}", not ${to.join('/')}`;
}

/** Returns the fault of a feature with many files and no `floors.json`, which shows its reader their order. */
function missingFloors(file) {
  const [folder, name, ...more] = relative(source, file).split(sep);
  if (name !== 'contribution.ts' || more.length || !features.includes(folder) || innerFloorsOf(folder)) return;
  const files = readdirSync(join(source, folder), { recursive: true }).filter((path) => /(?<!\.test)\.ts$/.test(path));
  if (files.length > 10) return `"${folder}" has ${files.length} files: give it a floors.json`;
}

const isTest = (file) => /(\.test|\/for-tests)\.ts$/.test(file);

const imports = {
  create(context) {
    const check = (node) => {
      const path = node.source?.value;
      if (typeof path !== 'string' || !path.startsWith('.')) return;
      const file = context.filename;
      if (isTest(file)) return;
      const fault = faultOf(file, resolve(dirname(file), path), node.importKind === 'type');
      if (fault) context.report({ node, message: fault });
    };
    return {
      Program(node) {
        const fault = missingFloors(context.filename);
        if (fault) context.report({ node, message: fault });
      },
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
      ImportExpression: check,
    };
  },
};

/** First folder that was seen to write a field of `VeltoGlobal` or `VeltoConstants`, by the field's name. */
const writers = new Map();

const owners = {
  create(context) {
    const [folder, ...inside] = relative(source, context.filename).split(sep);
    if (folder === '..' || !inside.length || isTest(context.filename)) return {};
    const shared = new Set(['VeltoConstants', 'VeltoGlobal.getInstance()']);
    const isShared = (node) => shared.has(context.sourceCode.getText(node));
    const write = (node, { name }) => {
      const owner = writers.get(name) ?? folder;
      writers.set(name, owner);
      if (owner !== folder)
        context.report({ node, message: `"${owner}" and "${folder}" both write "${name}": one of them owns it` });
    };
    const writeMember = (node) => {
      if (node.type === 'MemberExpression' && isShared(node.object)) write(node, node.property);
    };
    return {
      VariableDeclarator({ id, init }) {
        if (init && id.type === 'Identifier' && isShared(init)) shared.add(id.name);
      },
      AssignmentExpression: ({ left }) => writeMember(left),
      UpdateExpression: ({ argument }) => writeMember(argument),
      CallExpression(node) {
        const [target, ...sources] = node.arguments;
        if (context.sourceCode.getText(node.callee) !== 'Object.assign' || !isShared(target)) return;
        for (const { properties = [] } of sources) for (const { key } of properties) if (key) write(node, key);
      },
    };
  },
};

/**
 * Prettier formats everything but tables: its comment stands above one, or behind one of its rows or its end. What
 * prettier leaves alone, the comments, ends at 120 characters too.
 */
const tables = {
  create: ({ sourceCode, report }) => ({
    Program() {
      const { lines } = sourceCode;
      const isTooLong = (line) => line.length > 120 && !/^ *\* *\|/.test(line);
      for (const node of sourceCode.getAllComments()) {
        const { start, end } = node.loc;
        const isForTable = /^([[\]{}|/]|'|[\w$]+: )/.test(lines[start.line - 1].trim());
        if (node.value.includes('prettier-ignore')) {
          if (!isForTable) report({ node, message: 'prettier-ignore is for tables only' });
        } else if (lines.slice(start.line - 1, end.line).some(isTooLong))
          report({ node, message: 'a line with this comment has more than 120 characters' });
      }
    },
  }),
};

export default { meta: { name: 'house' }, rules: { floors: imports, owners, tables } };
