import { h } from '../kit/index.ts';
import { NavigationGrid } from '../widgets/index.ts';
import { isHostedLogin, type SignInScreen } from './session.ts';

/** The narrowest screens have no room for a glyph in the footer. */
const isNarrow = () =>
  navigator.userAgent.includes('Zetakey') || (isHostedLogin() && document.documentElement.clientWidth < 300);

/** Cancel at the left, and what confirms at the right. */
export function stepFooter(cancel: string, onCancel: () => void, confirm: HTMLElement | null = null): NavigationGrid {
  const classes = `cancelButtonIcon footerActionBtn${isNarrow() ? '' : ' icon-cancel'}`;
  const footer = new NavigationGrid(3);
  footer.setWidget(h('button', { class: classes, title: cancel, onclick: onCancel }, cancel), 2);
  footer.setWidget(confirm, 1);
  return footer;
}

interface Step {
  content: HTMLElement;
  /** Confirms a choice that a tap alone does not. */
  confirm?: HTMLElement;
  cancel?: string;
}

/** Puts a question on the whole screen. Null when the user cancels. */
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
