import { h, type WidgetLike } from '../../kit/index.ts';
import { NavigationGrid } from '../../widgets/index.ts';
import { isHostedLogin } from '../account/account.ts';

/** The screen on which the steps of a sign-in replace each other. */
export interface SignInScreen {
  /** Key of the screen that opens after the sign-in; the empty text for the usual start panel. */
  readonly startKey: string;
  showStep(title: string, content: WidgetLike, footer: WidgetLike | null): void;
  close(): void;
}

/** The narrowest screens have no room for a glyph in the footer. */
const isNarrow = () =>
  navigator.userAgent.includes('Zetakey') || (isHostedLogin() && document.documentElement.clientWidth < 300);

/** A footer with Cancel at the left and the confirming button at the right. */
export function stepFooter(cancel: string, onCancel: () => void, confirm: HTMLElement | null = null): NavigationGrid {
  const classes = `cancelButtonIcon footerActionBtn${isNarrow() ? '' : ' icon-cancel'}`;
  const footer = new NavigationGrid(3);
  footer.setWidget(h('button', { class: classes, title: cancel, onclick: onCancel }, cancel), 2);
  footer.setWidget(confirm, 1);
  return footer;
}

interface Step {
  content: HTMLElement;
  /** Button that confirms the choice. Steps where a tap on an entry chooses it have none. */
  confirm?: HTMLElement;
  cancel?: string;
}

/** Shows a question on the whole screen. Returns the answer; null when the user cancels. */
export function askOnScreen<T>(
  screen: SignInScreen,
  title: string,
  draw: (answer: (choice: T) => void) => Step,
): Promise<T | null> {
  return new Promise((resolve) => {
    const { content, confirm, cancel = 'Cancel' } = draw(resolve);
    screen.showStep(
      title,
      content,
      stepFooter(cancel, () => resolve(null), confirm),
    );
    content.querySelector<HTMLElement>('input, button')?.focus();
  });
}
