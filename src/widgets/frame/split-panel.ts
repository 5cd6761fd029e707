import { Events, VeltoConstants, VeltoGlobal, type AppScreen, type ShownObject } from '../../base/index.ts';
import { h, onPointer, Widget, type Drag } from '../../kit/index.ts';
import { Stage } from './stage.ts';
import { keepTypingInView } from './typing-in-view.ts';

/** Part of the window in which a screen stands. Only tablets have a menu beside the page. */
export type Side = 'Menu' | 'Page';

/** Part of the window's width that the menu takes. */
const menuShare = 0.28;
/**
 * Distances in pixels: how near to the border between menu and page a finger must start, how far it must pull to move
 * the border, and how far it may drift up or down.
 */
const [gripDistance, minimalPull, maximalDrift] = [45, 100, 45];

export const isTablet = () => VeltoGlobal.getInstance().deviceType === 'Tablet';

/** Holds the visible screens of the whole page. */
export class VeltoParentSplitPanel extends Widget {
  /** `page`: another page shows, or none. */
  readonly events = new Events<{ page: AppScreen | undefined }>();
  private static instance: VeltoParentSplitPanel | undefined;
  static getInstance(): VeltoParentSplitPanel {
    return (this.instance ??= new VeltoParentSplitPanel());
  }

  private readonly menuSide = new Stage(h('div', { class: 'splitPanelStyle', hidden: true }), () => this.updateUI());
  private readonly pageSide = new Stage(h('div', { class: 'splitPanelStyle' }), () => {
    this.updateUI();
    this.events.emit('page', this.pageSide.shown);
  });

  private isBorderMovable = false;

  private constructor() {
    super(h('div', { class: 'parentSplitPanel', id: 'veltoParentSplitPanel' }));
    this.element.append(this.menuSide.element, this.pageSide.element);
    document.body.append(h('div', { class: 'parentPanel' }, this.element));
    const state = VeltoGlobal.getInstance();
    state.events.on('menuCollapsed', () => this.updateUI());
    state.events.on('sessionChanged', () => {
      // In a native start, the shell signs its user in again, who goes on where he was.
      if (VeltoConstants.isNativeMode && !state.loginMode) return;
      Stage.clearHistories();
      this.menuSide.shown?.dispose();
    });
    window.addEventListener('resize', () => this.updateUI());
    // The page has its new size a moment after the device has turned.
    window.addEventListener('orientationchange', () => setTimeout(() => Stage.resizeScreens(), 200));
    keepTypingInView();
    if (isTablet()) this.repaint();
  }

  /**
   * Lets a finger move the border between menu and page. Only tablets have one; on other devices the page handles all
   * touches.
   */
  private makeBorderMovable(): void {
    if (this.isBorderMovable) return;
    this.isBorderMovable = true;
    const state = VeltoGlobal.getInstance();
    onPointer(this, {
      // Rows that can be swiped reach up to the border.
      isFirst: true,
      pull: ({ x, byMouse }, isSideways) => {
        const isNear = Math.abs(x - state.sideMenuWidth) < gripDistance;
        return isTablet() && !byMouse && isSideways && isNear && this.menuSide.shown ? this.moveBorder() : null;
      },
    });
  }

  /** Hides the menu when the border is pulled to the left, and shows it when it is pulled to the right. */
  private moveBorder(): Drag {
    const state = VeltoGlobal.getInstance();
    const border = state.sideMenuWidth;
    let isOver = false;
    const cancel = () => {
      isOver = true;
      this.updateUI();
    };
    return {
      move: ({ right, down }) => {
        if (isOver) return;
        if (Math.abs(down) > maximalDrift) return cancel();
        if (border) this.menuSide.element.style.width = `${Math.min(border, Math.max(0, border + right))}px`;
      },
      drop: ({ right }) => {
        if (isOver) return;
        if ((border ? -right : right) < minimalPull) return this.updateUI();
        // When the menu is hidden, the page gets all the room, even if the menu was used last.
        if (border && this.pageSide.shown) state.currentScreen = this.pageSide.shown;
        state.setMenuCollapsed(border > 0);
      },
      cancel,
    };
  }

  stageOf(side: Side): Stage {
    return side === 'Menu' && isTablet() ? this.menuSide : this.pageSide;
  }

  /** The object that the page beside the menu shows. */
  get openObject(): ShownObject | null {
    return (isTablet() && !this.isMenuAlone && this.pageSide.shown?.object) || null;
  }

  get isMenuAlone(): boolean {
    return Boolean(this.menuSide.shown) && this.pageSide.element.hidden;
  }

  /**
   * Returns the screen to which Back leads from a page. It is never the menu beside the page, but may be a menu that
   * the page covers. A page that is hidden under the menu is skipped, unless it has an open transaction.
   */
  backTargetOf(before: AppScreen | null, isFromMenu: boolean): AppScreen | null {
    const menu = this.menuSide.shown;
    const isMenuHidden = VeltoGlobal.getInstance().isMenuCollapsed();
    const isSkipped = isMenuHidden && isFromMenu && !before?.object?.editorId;
    if (!menu || (before && before !== menu && !isSkipped)) return before;
    return isMenuHidden ? menu : null;
  }

  /** Sets the widths of menu and page. If the menu is collapsed, either the menu or the page fills the window. */
  updateUI(): void {
    const state = VeltoGlobal.getInstance();
    const menu = this.menuSide.shown;
    const isBeside = menu && !state.isMenuCollapsed();
    const isAlone = menu && !isBeside && (!this.pageSide.shown || state.currentScreen === menu);
    state.sideMenuWidth = isBeside ? Math.floor(document.documentElement.clientWidth * menuShare) : 0;
    this.menuSide.element.hidden = !isBeside && !isAlone;
    this.menuSide.element.style.width = isBeside ? `${state.sideMenuWidth}px` : '100%';
    if (this.pageSide.element.hidden === Boolean(isAlone)) return;
    this.pageSide.element.hidden = Boolean(isAlone);
    this.events.emit('page', this.pageSide.shown);
  }

  /** Opens the menu beside the page if the screen is wider than high, and hides it otherwise. */
  repaint(): void {
    this.makeBorderMovable();
    const { clientWidth, clientHeight } = document.documentElement;
    VeltoGlobal.getInstance().setMenuCollapsed(clientWidth < clientHeight);
  }
}
