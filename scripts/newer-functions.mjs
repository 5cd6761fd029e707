// Lint rule: functions of the page that iOS 16.4, Chromium 109 or Firefox 115 lack. Those of the language itself are
// reported by the type check, which knows ES2023. What `src/base/old-browsers.ts` adds may be used.
/** Functions of a class itself, and members that are reported on any object. */
const ofClass = new Set(['AbortSignal.any', 'ReadableStream.from', 'Response.json', 'URL.canParse', 'URL.parse']);
const ofAll = new Set([
  'bytes',
  'computedStyleMap',
  'getHTML',
  'moveBefore',
  'requestClose',
  'requestIdleCallback',
  'setHTMLUnsafe',
  'startViewTransition',
  'userActivation',
]);
const constructors = new Set(['ClipboardItem', 'CloseWatcher', 'Highlight', 'URLPattern']);

const rule = {
  create(context) {
    if (!/[\\/]src[\\/]/.test(context.filename) || context.filename.endsWith('.test.ts')) return {};
    const report = (node, name) =>
      context.report({ node, message: `"${name}" is missing in the oldest browsers that the app supports` });
    return {
      MemberExpression(node) {
        const { object, property, computed, optional, parent } = node;
        // "?.()" asks whether it is there.
        if (computed || optional || parent.optional) return;
        if (object.type === 'Identifier' && ofClass.has(`${object.name}.${property.name}`))
          report(node, `${object.name}.${property.name}`);
        else if (ofAll.has(property.name)) report(node, property.name);
      },
      NewExpression(node) {
        if (constructors.has(node.callee.name)) report(node, node.callee.name);
      },
    };
  },
};

export default { meta: { name: 'browsers' }, rules: { 'newer-functions': rule } };
