import { screenRegistry, type AppScreen } from '../../base/index.ts';
import { doubleTap } from '../../kit/index.ts';

/** A screen as the stage sees it: one element, which ends with `dispose`. */
export interface StagedScreen extends AppScreen {
  readonly element: HTMLElement;
  readonly titleLabel: HTMLElement;
  /** The home page of an object: its list. */
  readonly isHomePage: boolean;
  /** Runs before the screen shows, when the way to it is known. */
  showWayBack(): void;
  resizeComponent(): void;
  dispose(): void;
}

interface Leaving {
  focus: Element | null;
  scrolled: [element: Element, left: number, top: number][];
}

/** Focus and scroll positions: the browser forgets them when the element leaves the page. */
function leavingOf({ element }: StagedScreen): Leaving {
  const scrolled = [element, ...element.querySelectorAll('*')].filter((part) => part.scrollTop || part.scrollLeft);
  const focus = element.contains(document.activeElement) ? document.activeElement : null;
  return { focus, scrolled: scrolled.map((part) => [part, part.scrollLeft, part.scrollTop]) };
}

/** Screens that have been entered and are not disposed yet. */
const alive = new Map<StagedScreen, Leaving | undefined>();

export const hasUnsavedScreen = (): boolean => [...alive.keys()].some((screen) => screen.isUnsaved);

/** Shows one screen at a time and knows the way back. */
export class Stage {
  private static readonly all = new Set<Stage>();
  private way: StagedScreen[] = [];
  private visible: StagedScreen | undefined;
  private resting = 0;

  constructor(
    readonly element: HTMLElement,
    private readonly onChange = () => {},
  ) {
    Stage.all.add(this);
  }

  get shown(): StagedScreen | undefined {
    return this.visible;
  }

  isOnWay(screen: StagedScreen): boolean {
    return this.way.includes(screen);
  }

  /** The screens over which the user came to this one, the nearest last. */
  wayTo(screen: StagedScreen): StagedScreen[] {
    return this.way.slice(0, Math.max(0, this.way.lastIndexOf(screen)));
  }

  show(screen: StagedScreen): void {
    if (this.isOnWay(screen)) {
      // Going back drops the screens that were opened since this one. Unsaved screens stay on the way, so that Back
      // leads to them.
      const unsaved = this.way.findLastIndex((one) => one.isUnsaved);
      this.way.length = Math.max(this.way.lastIndexOf(screen), unsaved) + 1;
    }
    if (this.way.at(-1) !== screen) this.way.push(screen);
    screen.showWayBack();
    if (screen !== this.visible) {
      if (this.visible) alive.set(this.visible, leavingOf(this.visible));
      this.restControls();
      this.visible = screen;
      this.element.replaceChildren(screen.element);
      this.restore(screen);
      this.onChange();
    }
    Stage.disposeUnreachable();
  }

  /** Disables the controls for a moment: the second tap of a double tap must not press a control of the new screen. */
  private restControls(): void {
    const { classList } = this.element;
    classList.add('resting-controls');
    clearTimeout(this.resting);
    this.resting = window.setTimeout(() => classList.remove('resting-controls'), doubleTap);
  }

  /** Removes the last visit to a screen from the way back. */
  leave(screen: StagedScreen): void {
    if (this.isOnWay(screen)) this.way.splice(this.way.lastIndexOf(screen), 1);
  }

  remove(screen: StagedScreen): void {
    this.way = this.way.filter((other) => other !== screen);
    alive.delete(screen);
    if (this.visible !== screen) return;
    this.visible = undefined;
    this.onChange();
  }

  private restore(screen: StagedScreen): void {
    const leaving = alive.get(screen);
    alive.set(screen, undefined);
    for (const [part, left, top] of leaving?.scrolled ?? []) part.scrollTo({ left, top, behavior: 'instant' });
    ((leaving?.focus as HTMLElement | null | undefined) ?? screen.titleLabel).focus({ preventScroll: true });
  }

  /** A screen lives as long as it shows, lies on the way back, or is found in the registry. */
  private static disposeUnreachable(): void {
    for (const screen of [...alive.keys()]) {
      const reachable =
        [...this.all].some(({ visible, way }) => visible === screen || way.includes(screen)) ||
        screenRegistry.get(screen.screenKey) === screen;
      if (!reachable) screen.dispose();
    }
  }

  static resizeScreens(): void {
    for (const screen of alive.keys()) screen.resizeComponent();
  }

  /** Takes all screens off the way back, when another session begins. */
  static forgetTheWay(): void {
    for (const stage of this.all) stage.way = [];
    this.disposeUnreachable();
  }
}
