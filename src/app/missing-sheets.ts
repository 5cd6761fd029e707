/**
 * A screen's style sheets are asked for with its code, and never again when they don't come. They are tried until they
 * do, with longer and longer pauses: after an update of the app an old one may be gone for good.
 */
export function retryMissingSheets(): void {
  const retry = ({ target: sheet }: Event) => {
    // Those of the app's own screens carry it.
    if (!(sheet instanceof HTMLLinkElement) || sheet.rel !== 'stylesheet' || sheet.crossOrigin === null) return;
    const pause = Number(sheet.dataset.pause ?? 1000);
    const again = sheet.cloneNode() as HTMLLinkElement;
    again.dataset.pause = String(pause * 2);
    setTimeout(() => sheet.replaceWith(again), pause);
  };
  document.addEventListener('error', retry, true);
}
