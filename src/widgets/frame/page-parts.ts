import { isTablet, type Side } from './split-panel.ts';

export type FramePart = 'Header' | 'Subheader' | 'Contents' | 'Footer';

/** Element ids of the frame's parts, by which page scripts find them. Only screens that show have them. */
export function partId(part: FramePart, side: Side = 'Page'): string {
  if (!isTablet()) return `Mobile${part}`;
  return part === 'Subheader' ? `${side}Subheader` : `${side}Component${part}`;
}

const partOf = (part: FramePart, side?: Side) => document.getElementById(partId(part, side));

/** Blurs the screen while something private or unfinished is in front of it. */
export function setBlurClass(blurred: boolean): void {
  const parts = [partOf('Contents'), partOf('Footer')];
  if (isTablet()) parts.push(partOf('Header'), partOf('Contents', 'Menu'), partOf('Footer', 'Menu'));
  for (const part of parts) part?.classList.toggle('blur', blurred);
}

/**
 * Whether a text box has the focus, or has been left, and how far the page was scrolled when it got the focus. The app
 * itself only records this.
 */
export const textBoxFocus = { hasFocus: false, released: true, scrollPosition: 0 };

/** On iPhone and iPad the footer would lie over the keyboard: it hides while a text box has the focus. */
export function onTextBoxFocusOrBlur(state: string): void {
  if (!/iphone|ipod|ipad/i.test(navigator.userAgent) || !['onfocus', 'onblur'].includes(state)) return;
  const focused = state === 'onfocus';
  partOf('Header')?.classList.toggle('outerHeader-onFocus', focused);
  partOf('Contents')?.classList.toggle('contents-onFocus', focused);
  for (const style of ['outerFooter-onFocusIpad', 'hideFooter']) partOf('Footer')?.classList.toggle(style, focused);
  if (focused) textBoxFocus.released = false;
}

/** Shows the loading panel of a dashboard in its place, until the dashboard is ready. */
export function showDashboardLoadingPnl(loading: boolean): void {
  const show = (id: string, shown: boolean) => {
    const element = document.getElementById(id);
    if (element) element.style.display = shown ? 'block' : 'none';
  };
  show('dashboardLoadingPnlContainer', loading);
  show('MobileContentsId', !loading);
  const contents = partOf('Contents');
  if (contents) contents.style.overflow = loading ? 'hidden' : '';
}
