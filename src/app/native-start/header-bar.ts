import { closeFront, exportToWindow, isBehind, plainAlert, VeltoGlobal } from '../../base/index.ts';
import type { HeaderEntry, NativeHeader } from '../../contract/index.ts';
import { replaceHeaderBar, type HeaderParts } from '../../widgets/index.ts';

interface ShellWindow {
  Android?: { setheader?(json: string): void };
  webkit?: { messageHandlers?: { Morvane?: { postMessage(text: string): void } } };
  /** The shell's own page around tablets and other devices. */
  setNativeHeader?(json: string): void;
}

/**
 * Returns the function that fills the shell's header bar. Null if the shell has no bar: the page shows its own then.
 */
function findHeaderBar(): ((json: string) => void) | null {
  const { Android, webkit, setNativeHeader } = window as ShellWindow;
  const { deviceOS, deviceType } = VeltoGlobal.getInstance();
  if (deviceOS === 'Android' && deviceType === 'Mobile')
    return Android?.setheader ? (json) => Android.setheader!(json) : null;
  const handler = webkit?.messageHandlers?.Morvane;
  if (deviceOS === 'iOS') return handler ? (json) => handler.postMessage(`setheader?jsonObj=${json}`) : null;
  return setNativeHeader ?? null;
}

/** The screen's buttons that the shell's header bar presses. */
const buttons: Record<'left' | 'right', HTMLElement | null> = { left: null, right: null };

/** Presses a button as a finger would: the focused field takes its text first, and a blocked button does nothing. */
export function pressButton(button: HTMLElement | null): void {
  if (!button || button.closest('[inert]') || isBehind(button)) return;
  (document.activeElement as HTMLElement | null)?.blur();
  button.click();
}

/** The first button of a header's side that the user would see. */
const buttonOf = (part: Element | null): HTMLElement | null =>
  part?.matches('button') ? (part as HTMLElement) : (part?.querySelector<HTMLElement>('button:not([hidden])') ?? null);

/** The button at a header's left by which the user leaves the screen. The user's picture may stand there too. */
export const findWayOut = (left: Element | null): HTMLElement | null =>
  left?.querySelector<HTMLElement>('.backButton:not([hidden])') ??
  buttonOf(left?.matches('[hidden], .header-start') ? null : left);

function press(side: 'left' | 'right'): void {
  // Back closes what stands in front of the page first.
  if (side === 'right' || !closeFront()) pressButton(buttons[side]);
}

const entry = (TITLE: string, JS_FUNCTION = ''): HeaderEntry => ({
  TITLE,
  JS_FUNCTION,
  IS_NATIVE_BACK: 'false',
  IS_HIDE: TITLE ? 'false' : 'true',
});

const nameOf = (button: HTMLElement | null): string => (button?.ariaLabel ?? button?.textContent ?? '').trim();

function describe({ left, title, right }: HeaderParts): NativeHeader {
  buttons.left = findWayOut(left);
  buttons.right = buttonOf(right);
  // If the screen has no button for that, the shell's own Back shows.
  const leave: HeaderEntry = { ...entry('Back'), IS_NATIVE_BACK: 'true' };
  return {
    left: [buttons.left ? entry(nameOf(buttons.left), 'pressNativeLeft') : leave],
    center: [entry(title)],
    right: [entry(nameOf(buttons.right), 'pressNativeRight')],
  };
}

/** Replaces the headers of the screens by the shell's header bar, if it has one. */
export function useHeaderBar(): void {
  const send = findHeaderBar();
  if (!send) return replaceHeaderBar(null);
  exportToWindow({ pressNativeLeft: () => press('left'), pressNativeRight: () => press('right') });
  replaceHeaderBar((parts) => {
    try {
      send(JSON.stringify(describe(parts)));
    } catch (error) {
      // A screen without a header would have no way back.
      replaceHeaderBar(null);
      VeltoGlobal.getInstance().currentScreen?.enter();
      plainAlert(`Exception in setNativeHeader method:: ${String(error)}`);
    }
  });
}
