/**
 * Popups, menus, questions and summaries are dialogs; those of the component bundle have a backdrop. Suggestions under
 * a field are none: the page stays in use.
 */
const dialogs = 'dialog:is(:modal, :popover-open), .cdk-overlay-backdrop';

const findNearest = () => [...document.querySelectorAll<HTMLElement>(dialogs)].at(-1);

/** Whether something stands in front of the page. */
export const isSomethingInFront = () => document.querySelector(dialogs) !== null;

/** Whether something stands in front of an element, which the user can't reach then. */
export const isBehind = (element: Element) => findNearest()?.contains(element) === false;

/** Closes what stands nearest to the user, as Escape does. False when nothing stands in front of the page. */
export function closeFront(): boolean {
  const nearest = findNearest();
  if (!nearest) return false;
  if (!(nearest instanceof HTMLDialogElement)) nearest.click();
  else if (nearest.dispatchEvent(new Event('cancel', { cancelable: true }))) nearest.close();
  return true;
}
