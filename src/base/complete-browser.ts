/** Whether the browser has all functions that `old-browsers.ts` adds. It looks for the newest ones of them. */
const isComplete = () =>
  'checkVisibility' in Element.prototype && 'showPopover' in HTMLElement.prototype && 'Segmenter' in Intl;

/** Adds the functions that an older browser lacks. Null if it lacks none, so that the caller can go on at once. */
export const completeBrowser = (): Promise<void> | null =>
  isComplete() ? null : import('./old-browsers.ts').then(({ addMissingFunctions }) => addMissingFunctions());
