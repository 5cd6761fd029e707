import { VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { Stage } from './stage.ts';

/** Tablets show two screens, the menu beside the page; elsewhere every screen is a page. */
export type Side = 'Menu' | 'Page';

const menuShare = 0.28;

export const isTablet = () => VeltoGlobal.getInstance().deviceType === 'Tablet';

/** Holds the visible screens of the whole page. */
export class VeltoParentSplitPanel extends Widget {
  private static instance: VeltoParentSplitPanel | undefined;
  static getInstance(): VeltoParentSplitPanel {
    return (this.instance ??= new VeltoParentSplitPanel());
  }

  private readonly menuSide = new Stage(h('div', { class: 'splitPanelStyle', hidden: true }), () => this.updateUI());
  private readonly pageSide = new Stage(h('div', { class: 'splitPanelStyle' }), () => this.updateUI());

  private constructor() {
    super(h('div', { class: 'parentSplitPanel', id: 'veltoParentSplitPanel' }));
    this.element.append(this.menuSide.element, this.pageSide.element);
    document.body.append(h('div', { class: 'parentPanel' }, this.element));
    const state = VeltoGlobal.getInstance();
    state.events.on('menuCollapsed', () => this.updateUI());
    state.events.on('signedIn', () => {
      Stage.forgetTheWay();
      this.menuSide.shown?.dispose();
    });
    window.addEventListener('resize', () => this.updateUI());
    // The page has its new size a moment after the device has turned.
    window.addEventListener('orientationchange', () => setTimeout(() => Stage.resizeScreens(), 200));
    if (isTablet()) this.repaint();
  }

  stageOf(side: Side): Stage {
    return side === 'Menu' && isTablet() ? this.menuSide : this.pageSide;
  }

  /** Where a page leads back to: never to the menu beside it, but to one that it covers. */
  wayBack(before: AppScreen | null): AppScreen | null {
    const menu = this.menuSide.shown;
    if (!menu || (before && before !== menu)) return before;
    return VeltoGlobal.getInstance().isMenuCollapsed() ? menu : null;
  }

  /** Gives the menu its width, and the page the rest. A collapsed menu and the page take turns, as on a phone. */
  updateUI(): void {
    const state = VeltoGlobal.getInstance();
    const menu = this.menuSide.shown;
    const isBeside = menu && !state.isMenuCollapsed();
    const isAlone = menu && !isBeside && (!this.pageSide.shown || state.currentScreen === menu);
    state.sideMenuWidth = isBeside ? Math.floor(document.documentElement.clientWidth * menuShare) : 0;
    this.menuSide.element.hidden = !isBeside && !isAlone;
    this.menuSide.element.style.width = isBeside ? `${state.sideMenuWidth}px` : '100%';
    this.pageSide.element.hidden = Boolean(isAlone);
  }

  /** The menu stands open beside the page only where the screen is wide. */
  repaint(): void {
    const { clientWidth, clientHeight } = document.documentElement;
    VeltoGlobal.getInstance().setMenuCollapsed(clientWidth < clientHeight);
  }
}
