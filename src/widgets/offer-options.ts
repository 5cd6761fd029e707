import { PopupOptions, type Choice } from '../kit/index.ts';
import { tellFailure } from '../net/index.ts';

/**
 * Opens a menu at an element, or at a place of the window. The user is told when a choice fails, so `run` need not
 * catch anything.
 */
export function offerOptions(
  anchor: Element | { left: number; top: number },
  choices: readonly Choice[],
  title = '',
): PopupOptions {
  const popup = new PopupOptions(async ({ run }) => {
    popup.hide();
    try {
      await run();
    } catch (error) {
      tellFailure(error);
    }
  });
  popup.title = title;
  popup.put(...choices);
  if (anchor instanceof Element) popup.showAt(anchor);
  else popup.placeAt(anchor.left, anchor.top);
  return popup;
}
