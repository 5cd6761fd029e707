import { screenRegistry, type AppScreen } from '../../base/index.ts';
import { doubleTap } from '../../kit/index.ts';

/** A screen that a stage can show. */
export interface StagedScreen extends AppScreen {
  readonly element: HTMLElement;
  readonly titleLabel: HTMLElement;
  /** Whether the screen is the home page of an object, its list. */
  readonly isHomePage: boolean;
  /** Resolves when a screen that has yet to load shows its contents. Until then, the screen before stays visible. */
  readonly opening?: Promise<unknown> | null;
  /** Shows the Back button if there is a screen to go back to. Runs before the screen shows. */
  updateBackButton(): void;
  resizeComponent(): void;
  dispose(): void;
}

interface ViewState {
  focus: Element | null;
  scrolled: [element: Element, left: number, top: number][];
}

/** Returns the focus and scroll positions of a screen. The browser forgets them when the element leaves the page. */
function viewStateOf({ element }: StagedScreen): ViewState {
  const scrolled = [element, ...element.querySelectorAll('*')].filter((part) => part.scrollTop || part.scrollLeft);
  const focus = element.contains(document.activeElement) ? document.activeElement : null;
  return { focus, scrolled: scrolled.map((part) => [part, part.scrollLeft, part.scrollTop]) };
}

/** Screens that have been entered and are not disposed yet. Those that do not show have a view state. */
const enteredScreens = new Map<StagedScreen, ViewState | undefined>();

export const hasUnsavedScreen = (): boolean => [...enteredScreens.keys()].some((screen) => screen.isUnsaved);

/** Shows one screen at a time, and keeps the history of screens through which Back leads. */
export class Stage {
  private static readonly stages = new Set<Stage>();
  private history: StagedScreen[] = [];
  private visible: StagedScreen | undefined;
  private restTimer = 0;
  /** The element of the screen before, which covers the visible screen until that has its contents. */
  private cover: HTMLElement | null = null;

  constructor(
    readonly element: HTMLElement,
    private readonly onChange = () => {},
  ) {
    Stage.stages.add(this);
  }

  get shown(): StagedScreen | undefined {
    return this.visible;
  }

  isInHistory(screen: StagedScreen): boolean {
    return this.history.includes(screen);
  }

  /** The screens through which Back leads from this one, the nearest last. */
  screensBefore(screen: StagedScreen): StagedScreen[] {
    return this.history.slice(0, Math.max(0, this.history.lastIndexOf(screen)));
  }

  show(screen: StagedScreen): void {
    if (this.isInHistory(screen)) {
      // Going back drops the screens that were opened since this one. Unsaved screens stay in the history, so that Back
      // leads to them.
      const unsaved = this.history.findLastIndex((other) => other.isUnsaved);
      this.history.length = Math.max(this.history.lastIndexOf(screen), unsaved) + 1;
    }
    if (this.history.at(-1) !== screen) this.history.push(screen);
    screen.updateBackButton();
    if (screen !== this.visible) {
      const before = this.visible;
      if (before) enteredScreens.set(before, viewStateOf(before));
      this.visible = screen;
      if (before && screen.opening) this.coverUntilOpen(screen, before.element);
      else this.uncover(screen);
      // Disabled earlier, the controls of the screen that is left would be styled again for nothing.
      this.disableControls();
      this.restore(screen);
      this.onChange();
    }
    Stage.disposeUnreachable();
  }

  private coverUntilOpen(screen: StagedScreen, element: HTMLElement): void {
    this.cover = element;
    element.inert = true;
    element.classList.add('screen-cover');
    // The covering element stays where it is, or it would lose its scroll positions.
    this.element.prepend(screen.element);
    const uncover = () => {
      if (this.visible !== screen || this.cover !== element) return;
      this.uncover(screen);
      this.disableControls();
    };
    screen.opening?.then(uncover, uncover);
  }

  private uncover(screen: StagedScreen): void {
    if (this.cover) {
      this.cover.inert = false;
      this.cover.classList.remove('screen-cover');
      this.cover = null;
    }
    for (const child of [...this.element.children]) if (child !== screen.element) child.remove();
    if (!screen.element.isConnected) this.element.append(screen.element);
  }

  /** Disables the controls for a moment: the second tap of a double tap must not press a control of the new screen. */
  private disableControls(): void {
    const { classList } = this.element;
    classList.add('resting-controls');
    clearTimeout(this.restTimer);
    this.restTimer = window.setTimeout(() => classList.remove('resting-controls'), doubleTap);
  }

  /** Removes the last visit to a screen from the history. */
  dropLastVisit(screen: StagedScreen): void {
    if (this.isInHistory(screen)) this.history.splice(this.history.lastIndexOf(screen), 1);
  }

  remove(screen: StagedScreen): void {
    this.history = this.history.filter((other) => other !== screen);
    enteredScreens.delete(screen);
    if (this.visible !== screen) return;
    this.visible = undefined;
    this.onChange();
  }

  private restore(screen: StagedScreen): void {
    const viewState = enteredScreens.get(screen);
    enteredScreens.set(screen, undefined);
    for (const [part, left, top] of viewState?.scrolled ?? []) part.scrollTo({ left, top, behavior: 'instant' });
    ((viewState?.focus as HTMLElement | null | undefined) ?? screen.titleLabel).focus({ preventScroll: true });
  }

  /** Disposes screens that neither show nor are in a history or the registry. */
  private static disposeUnreachable(): void {
    for (const screen of [...enteredScreens.keys()]) {
      const reachable =
        [...this.stages].some(({ visible, history }) => visible === screen || history.includes(screen)) ||
        screenRegistry.get(screen.screenKey) === screen;
      if (!reachable) screen.dispose();
    }
  }

  static resizeScreens(): void {
    for (const screen of enteredScreens.keys()) screen.resizeComponent();
  }

  /** Empties all histories, so that Back does not lead into the session before. */
  static clearHistories(): void {
    for (const stage of this.stages) stage.history = [];
    this.disposeUnreachable();
  }
}
