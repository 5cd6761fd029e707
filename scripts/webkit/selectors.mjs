// The selectors of playwright-core, and the script by which it finds and judges elements in a page.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { runInNewContext } from 'node:vm';

const require = createRequire(import.meta.url);
const { iso } = require('playwright-core/lib/coreBundle');
const { escapeForAttributeSelector: attribute, escapeForTextSelector: text } = iso;

/** Playwright offers this script to its own browsers only. It stands as a text in its bundle. */
function readInjectedScript() {
  const bundle = readFileSync(require.resolve('playwright-core/lib/coreBundle'), 'utf8');
  const start = bundle.indexOf('injectedScriptSource.ts"() {');
  const literal = /= ('(?:[^'\\]|\\.)*');/.exec(bundle.slice(start))?.[1];
  if (start < 0 || !literal?.includes('InjectedScript')) throw new Error('playwright-core keeps its script elsewhere');
  return runInNewContext(literal);
}

const settings = {
  isUnderTest: false,
  sdkLanguage: 'javascript',
  testIdAttributeName: 'data-testid',
  stableRafCount: 1,
  browserName: 'webkit',
  shouldPrependErrorPrefix: false,
  isUtilityWorld: false,
  customEngines: [],
};

/** Makes `window.injectedScript`, whose functions the actions in a page use, and gathers the page's errors. */
export const installer = `
  const module = {};
  ${readInjectedScript()}
  window.injectedScript = new (module.exports.InjectedScript())(globalThis, ${JSON.stringify(settings)});
  window.pageFaults = [];
  addEventListener('error', ({ message }) => /^ResizeObserver loop|^$/.test(message ?? '') || pageFaults.push(message));
  addEventListener('unhandledrejection', ({ reason }) => pageFaults.push(String(reason)));
`;

export const selectors = {
  getByRole: (role, { name, exact } = {}) =>
    `internal:role=${role}${name === undefined ? '' : `[name=${attribute(name, Boolean(exact))}]`}`,
  getByText: (content, { exact } = {}) => `internal:text=${text(content, Boolean(exact))}`,
  getByLabel: (label, { exact } = {}) => `internal:label=${text(label, Boolean(exact))}`,
  getByPlaceholder: (hint, { exact } = {}) => `internal:attr=[placeholder=${attribute(hint, Boolean(exact))}]`,
  hasText: (content) => `internal:has-text=${text(content, false)}`,
};
