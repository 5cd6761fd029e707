/**
 * Reloads a screen's style sheets that have failed, because the browser asks for them only once. The pauses grow, as an
 * old sheet may be gone for good after an update of the app.
 */
export function retryMissingSheets(): void {
  const retry = ({ target: sheet }: Event) => {
    // Only the sheets of the app's own screens have `crossOrigin`.
    if (!(sheet instanceof HTMLLinkElement) || sheet.rel !== 'stylesheet' || sheet.crossOrigin === null) return;
    const pause = Number(sheet.dataset.pause ?? 1000);
    const again = sheet.cloneNode() as HTMLLinkElement;
    again.dataset.pause = String(pause * 2);
    setTimeout(() => sheet.replaceWith(again), pause);
  };
  document.addEventListener('error', retry, true);
}
