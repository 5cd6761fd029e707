// Runs before the app, in a page that stands for the oldest supported phones and browsers. It removes the functions
// that iOS 16.4, Chromium 109 or Firefox 115 lack; popovers are turned off in the browser itself.
const missing = [
  [Element.prototype, /^(checkVisibility|role|aria[A-Z]\w*)$/],
  [Array.prototype, /^(toSorted|toReversed|toSpliced|with)$/],
];
for (const [prototype, names] of missing)
  for (const name of Object.getOwnPropertyNames(prototype)) if (names.test(name)) delete prototype[name];

delete Intl.Segmenter;

// iOS opens its picker for dates when the field is touched, and for no call.
const { showPicker } = HTMLInputElement.prototype;
HTMLInputElement.prototype.showPicker = function () {
  if (!/date|month|time|week/.test(this.type)) showPicker.call(this);
};

// This is how the app recognises iOS in a web view.
const { supports } = CSS;
CSS.supports = (...question) => question[0] === '-webkit-touch-callout' || supports.apply(CSS, question);

// The phone has a touch screen: queries for a coarse pointer match.
const match = window.matchMedia.bind(window);
window.matchMedia = (query) => match(query.replace(/\((any-)?pointer: coarse\)/, 'all'));
