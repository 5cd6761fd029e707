import {
  equalsIgnoreCase,
  messageOf,
  plainAlert,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
} from '../../base/index.ts';
import { h, Panel, Slot, Widget, widgetOf, type WidgetLike } from '../../kit/index.ts';
import './frame.css';
import { HeadRoom } from './head-room.ts';
import { drawHeaderBar, isHeaderBarReplaced } from './header-bar.ts';
import { NavigationGrid } from './navigation-grid.ts';
import { partId } from './page-parts.ts';
import { SidePanel } from './side-panel.ts';
import { isTablet, VeltoParentSplitPanel, type Side } from './split-panel.ts';
import type { Stage, StagedScreen } from './stage.ts';

type UserInfoParts = [first: WidgetLike | null, second: WidgetLike | null];
let createUserInfo: (() => UserInfoParts) | null = null;

/** Registers the parts that each screen of a session has in its header, unless it sets its own. */
export function registerUserInfo(create: () => UserInfoParts): void {
  createUserInfo = create;
}

let createMenuButton: (() => WidgetLike) | null = null;

/** Registers the menu button in the headers of a session's screens. Style sheets hide it where Back needs the room. */
export function registerMenuButton(create: () => WidgetLike): void {
  createMenuButton = create;
}

const isBrowser = () => equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'BROWSER');

/**
 * The full-screen frame: a screen extends it, fills it and enters it. It lives as long as it shows, the user can go
 * back to it, or the registry finds it under its key; `close` ends it at once.
 */
export class WallToWallPanel extends Panel implements AppScreen {
  screenKey = '';
  /** Side of the window on which the screen stands on a tablet. */
  readonly side: Side = 'Page';
  /** Charts and calendars take the full width of a window; texts and forms only a readable column. */
  readonly isWide: boolean = false;

  /** Whether the screen was opened from the menu while the menu filled the window. */
  private isFromMenu = false;

  /** In a browser, the bars of a screen that stands in a side panel have the panel's width. */
  isFromSidePanel = false;
  sidePanelWidth = '';
  /** In a browser, a feed with a free form beside it has narrower bars. */
  isFeedWithFreeForm = false;

  readonly titleLabel = h('div', { class: 'titleLabel', role: 'heading', 'aria-level': 1, tabindex: -1 });
  readonly backButton = this.createHeaderButton('Back', 'backButton icon-back', () => this.onBack());
  readonly headerGrid = new NavigationGrid(3);
  readonly content = new Panel(h('div', { class: 'contents' }));
  private readonly header = new Panel(h('div', { class: 'outerHeader', role: 'banner' }));
  private readonly subHeader = new Slot(h('div'));
  private readonly sidePanel = new SidePanel();
  private readonly footer = new Panel(h('div', { class: 'outerFooter', role: 'contentinfo' }));
  private readonly footerBar = this.footer.add(new Slot(h('div')));

  /**
   * `parent` is the screen to which Back leads when the user has come from no other one. `isHomePage`: the screen is
   * the list of an object. `isForSelection`: the user chooses a record in the screen for the one that has opened it.
   */
  constructor(
    private titleText = '',
    readonly parent: AppScreen | null = null,
    readonly isHomePage = false,
    readonly isForSelection = false,
  ) {
    super(h('div', { class: 'screen-frame' }));
    this.headerGrid.setWidget(this.titleLabel, 3);
    this.headerGrid.setWidget(this.backButton, 2);
    this.header.add(new Panel(h('div', { class: 'header' }))).add(this.headerGrid);
    for (const part of [this.header, this.subHeader, this.content, this.sidePanel, this.footer]) this.add(part);
    this.removeSubHeader();
    this.setFooter(null);
    this.setTitle(titleText);
    if (createUserInfo && VeltoGlobal.getInstance().isSignedIn()) this.setUserInfoParts(...createUserInfo());

    // The sub-header lies over the content, so that nothing jumps when it slides away.
    const size = new ResizeObserver(() => this.makeRoomForSubHeader());
    size.observe(this.subHeader.element);
    const headRoom = new HeadRoom(this.content.element, this.subHeader.element, 5, 100);
    this.onDispose(() => {
      size.disconnect();
      headRoom.end();
      this.stage.remove(this);
      screenRegistry.remove(this);
      const state = VeltoGlobal.getInstance();
      if (state.currentScreen === this) state.currentScreen = null;
    });
  }

  get title(): string {
    return this.titleText;
  }

  setTitle(text: string): void {
    this.titleText = text;
    this.titleLabel.textContent = text;
    this.updateHeaderBar();
  }

  /** Empties the content, before a screen is built or built again. */
  override clear(): void {
    this.content.clear();
  }

  addToContent<P extends WidgetLike>(part: P): P {
    this.content.add(widgetOf(part));
    return part;
  }

  /**
   * Sets the bar under the header, in place of the one before. It slides away while the user scrolls down, and returns
   * when he scrolls up.
   */
  addSubHeader(part: WidgetLike): void {
    try {
      this.subHeader.put(part);
      const style = VeltoGlobal.getInstance().deviceOS === 'iOS' ? 'subheaderIpad' : 'subheader';
      this.subHeader.element.className = `${style} subheader--fixed hide-from-print animated`;
      this.subHeader.element.hidden = false;
      // In a screen that shows already, the content that comes with it must not move.
      if (this.element.isConnected) this.makeRoomForSubHeader();
    } catch (error) {
      plainAlert(`Exception in addSubHeader : ${messageOf(error)}`);
    }
  }

  private makeRoomForSubHeader(): void {
    this.element.style.setProperty('--sub-header', `${this.subHeader.element.offsetHeight}px`);
  }

  removeSubHeader(): void {
    this.subHeader.put(null);
    this.subHeader.element.hidden = true;
  }

  /** Null hides the footer. */
  setFooter(part: WidgetLike | null): void {
    this.footerBar.put(part);
    this.footerBar.element.className = part ? 'footer' : 'hiddenOuterFooter';
    this.footer.element.hidden = !part;
  }

  /** The right part of the header. */
  setHeader(part: WidgetLike | null): void {
    this.setHeaderWidget(part, 1);
  }

  /** Slot 1 is the right part, slot 2 the left one, where Back stands. */
  setHeaderWidget(part: WidgetLike | null, slot: number): void {
    if (!part) return;
    this.headerGrid.setWidget(part, slot);
    this.updateHeaderBar();
  }

  /** The signed-in user's corner: its first part stands beside Back, the second one at the right. */
  setUserInfoParts(first: WidgetLike | null, second: WidgetLike | null): void {
    if (first) {
      const start = new Panel(h('div', { class: 'header-start' }, this.backButton));
      if (createMenuButton && !VeltoConstants.isNativeMode) start.add(widgetOf(createMenuButton()));
      start.add(widgetOf(first));
      this.setHeaderWidget(start, 2);
    }
    this.setHeader(second);
  }

  /** A button for the header. */
  createHeaderButton(name: string, classes: string, run: () => void): HTMLButtonElement {
    return h('button', { type: 'button', class: classes, onclick: run }, name);
  }

  /** Opens a panel beside the content, on a phone over it; null closes it. */
  setSidePanel(part: WidgetLike | null): void {
    this.sidePanel.put(part);
  }

  get isSidePanelOpen(): boolean {
    return this.sidePanel.isOpen;
  }

  /** Whether the side panel covers the content, as on a phone, which has no room for both. */
  get isSidePanelOverContent(): boolean {
    return this.isSidePanelOpen && this.sidePanel.element.offsetWidth >= this.content.element.offsetWidth;
  }

  /** Shows the screen, with the focus and scroll positions that it had when it was left. */
  enter(): void {
    if (this.screenKey) screenRegistry.put(this.screenKey, this);
    if (!this.stage.isInHistory(this)) this.isFromMenu = VeltoParentSplitPanel.getInstance().isMenuAlone;
    VeltoGlobal.getInstance().currentScreen = this;
    this.header.element.id = partId('Header', this.side);
    this.subHeader.element.id = partId('Subheader', this.side);
    this.content.element.id = partId('Contents', this.side);
    this.footer.element.id = partId('Footer', this.side);
    this.content.element.role = isTablet() && this.side === 'Menu' ? 'navigation' : 'main';
    this.header.element.hidden = isHeaderBarReplaced();
    this.element.classList.toggle('wide-content', this.isWide);
    this.fitBars();
    this.stage.show(this);
    VeltoParentSplitPanel.getInstance().updateUI();
    this.updateHeaderBar();
  }

  updateBackButton(): void {
    this.backButton.hidden = !this.backTarget;
  }

  /** Disposes the screen. If it was visible, the screen from which the user came shows again. */
  close(): void {
    const { backTarget } = this;
    const isVisible = this.stage.shown === this;
    this.dispose();
    if (isVisible) backTarget?.enter();
  }

  /** Opens the screen from which the user came. */
  goBack(): void {
    const target = this.backTarget;
    if (!target) return;
    this.stage.dropLastVisit(this);
    target.enter();
  }

  /** The screens through which Back leads, the nearest last. */
  protected get screensBefore(): readonly StagedScreen[] {
    return this.stage.screensBefore(this);
  }

  /** Runs when the Back button is pressed. */
  onBack(): void {
    this.goBack();
  }

  /** Runs the action of a header button, for the header that the native shell draws. */
  onHeaderButtonClick(part: WidgetLike): void {
    widgetOf(part).element.click();
  }

  /** Disables the buttons in header and footer, except the given ones, while a step is running. */
  disableOtherButtons(...others: Element[]): void {
    for (const button of this.buttons()) button.inert = !others.includes(button);
  }

  enableOtherButtons(): void {
    for (const button of this.buttons()) button.inert = false;
  }

  /** Follows a change of the screen's size or orientation. */
  resizeComponent(): void {
    if (isTablet()) {
      VeltoParentSplitPanel.getInstance().repaint();
      this.updateBackButton();
    } else this.fitBars();
  }

  private get stage(): Stage {
    return VeltoParentSplitPanel.getInstance().stageOf(this.side);
  }

  private get backTarget(): AppScreen | null {
    const parent = this.parent instanceof Widget && this.parent.disposed ? null : this.parent;
    const before = this.screensBefore.at(-1) ?? parent;
    return this.side === 'Menu' ? before : VeltoParentSplitPanel.getInstance().backTargetOf(before, this.isFromMenu);
  }

  /**
   * Makes the bars as wide as the window. In a browser, the bars of a screen in a side panel have the panel's width.
   */
  private fitBars(): void {
    this.element.classList.toggle('wide-parts', !isBrowser());
    this.element.classList.toggle('with-free-form', isBrowser() && this.isFeedWithFreeForm);
    this.element.style.setProperty('--bar-width', isBrowser() && this.isFromSidePanel ? this.sidePanelWidth : '');
  }

  private buttons(): HTMLElement[] {
    return [this.header, this.footer].flatMap(({ element }) => [
      ...element.querySelectorAll<HTMLElement>('button, [role=button]'),
    ]);
  }

  private updateHeaderBar(): void {
    if (this.stage.shown === this)
      drawHeaderBar({ left: this.headerGrid.getWidget(2), title: this.title, right: this.headerGrid.getWidget(1) });
  }
}
