import { Events } from './events.ts';

/** Emits each dialog that opens or closes, so that alerts and the busy indicator can stay on top. */
export const popupNews = new Events<{ show: object; hide: object }>();

/** The dialog in front, or the page. The browser blocks everything outside it. */
export const getWorkplace = (): HTMLElement =>
  [...document.querySelectorAll<HTMLElement>('dialog:modal:not(#customAlertBox)')].at(-1) ?? document.body;

/**
 * Popups, menus, questions and summaries are dialogs; those of the component bundle have a backdrop. Suggestions under
 * a field are none: the page stays in use.
 */
const dialogs = 'dialog:is(:modal, :popover-open), .cdk-overlay-backdrop';

const findFrontDialog = () => [...document.querySelectorAll<HTMLElement>(dialogs)].at(-1);

/** Whether something stands in front of the page. */
export const isSomethingInFront = () => document.querySelector(dialogs) !== null;

/** Whether the user can't reach an element, because something stands in front of it. */
export const isBehind = (element: Element) => findFrontDialog()?.contains(element) === false;

/** Calls `run` when the user presses beside a dialog. Selecting a text and letting go outside does not count. */
export function onPressOutside(dialog: HTMLDialogElement, run: () => void): void {
  const isOutside = ({ target, clientX, clientY }: MouseEvent) => {
    const { left, right, top, bottom } = dialog.getBoundingClientRect();
    return target === dialog && (clientX < left || clientX > right || clientY < top || clientY > bottom);
  };
  let pressed = false;
  dialog.addEventListener('pointerdown', (event) => (pressed = isOutside(event)));
  dialog.addEventListener('click', (event) => pressed && isOutside(event) && run());
}

/** Closes the dialog in front, as Escape does. Returns false when no dialog is open. */
export function closeFront(): boolean {
  const nearest = findFrontDialog();
  if (!nearest) return false;
  // A dialog of the component bundle closes when its backdrop is pressed.
  if (!(nearest instanceof HTMLDialogElement)) nearest.click();
  else if (nearest.dispatchEvent(new Event('cancel', { cancelable: true }))) nearest.close();
  return true;
}

const markName = 'page-mark';

/** Returns an empty element that calls `changed` when the element around it enters or leaves the page. */
export function createPageMark(changed: () => void): HTMLElement {
  if (!customElements.get(markName))
    customElements.define(
      markName,
      class extends HTMLElement {
        changed = () => {};
        connectedCallback(): void {
          this.changed();
        }
        disconnectedCallback(): void {
          this.changed();
        }
      },
    );
  return Object.assign(document.createElement(markName), { changed, hidden: true });
}
