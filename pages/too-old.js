// Tells the user that the browser is too old. Such a browser cannot read the app's own code, so this stands in the
// start pages as it is, in a language that all browsers know.
(function () {
  var message = document.getElementById('loadingMsg');
  if (!message) return;
  try {
    // Each of these came with another browser: iOS 16.4, Chromium 105, Firefox 112.
    new RegExp('(?<=a)b');
    if (window.CompressionStream && CSS.supports('selector(:modal)') && 'inert' in message) return;
  } catch (error) {
    // Browsers that cannot look behind call the expression a fault.
    message.title = error.message;
  }
  message.id = 'too-old';
  message.setAttribute('role', 'alert');
  message.textContent =
    'This browser is too old for the app. The oldest that work are iOS 16.4, Chrome 109, Android System WebView 109 ' +
    'and Firefox 115. Please update, then open the app again.';
})();
