import {
  debugLog,
  equalsIgnoreCase,
  isScreenDefined,
  messageOf,
  openScreen,
  plainAlert,
  removeShortcutHandler,
  screenRegistry,
  VeltoConstants,
  VeltoGlobal,
  type AppScreen,
} from '../../base/index.ts';
import { h, Panel, Slot, VeltoAlertBox, Widget, widgetOf, type WidgetLike } from '../../kit/index.ts';
import './frame.css';
import { HeadRoom } from './head-room.ts';
import { NavigationGrid } from './navigation-grid.ts';
import { partId } from './page-parts.ts';
import { isTablet, VeltoParentSplitPanel, type Side } from './split-panel.ts';
import type { Stage } from './stage.ts';

export interface HeaderParts {
  left: Element | null;
  title: string;
  right: Element | null;
}
let drawHeader: ((parts: HeaderParts) => void) | null = null;

/** From now on a header bar of the native shell's stands in for the page's own; it is told of each change. */
export function replaceHeaderBar(draw: ((parts: HeaderParts) => void) | null): void {
  drawHeader = draw;
}

type UserInfoParts = [first: WidgetLike | null, second: WidgetLike | null];
let createUserInfo: (() => UserInfoParts) | null = null;

/** From now on every screen that opens in a session begins with these parts in its header. It may put its own there. */
export function registerUserInfo(create: () => UserInfoParts): void {
  createUserInfo = create;
}

const isBrowser = () => equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'BROWSER');

/**
 * The full-screen frame: a screen extends it, fills it and enters it. It lives as long as it shows, the user can go back
 * to it, or the registry finds it under its key; `close` ends it at once.
 */
export class WallToWallPanel extends Panel implements AppScreen {
  screenKey = '';
  /** Where the screen stands on a tablet. */
  readonly side: Side = 'Page';
  /** Where Back leads on a tablet. */
  readonly backOnTablet: 'back' | 'dashboard' | 'nowhere' = 'back';

  isFromSidePanel = false;
  sidePanelWidth = '';
  isFeedWithFreeForm = false;
  logoutValue = '';

  readonly titleLabel = h('div', { class: 'titleLabel', role: 'heading', 'aria-level': 1, tabindex: -1 });
  readonly backButton = this.createHeaderButton('Back', 'backButton icon-back');
  readonly headerGrid = new NavigationGrid(3);
  readonly content = new Panel(h('div', { class: 'contents' }));
  private readonly header = new Panel(h('div', { class: 'outerHeader', role: 'banner' }));
  private readonly subHeader = new Slot(h('div'));
  private readonly sidePanel = new Slot(h('div', { class: 'sidePnlContent', hidden: true }));
  private readonly footer = new Panel(h('div', { class: 'outerFooter', role: 'contentinfo' }));
  private readonly footerBar = this.footer.add(new Slot(h('div')));

  /** A screen opened for selection gives back what the user picks in it. */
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
    const size = new ResizeObserver(() =>
      this.element.style.setProperty('--sub-header', `${this.subHeader.element.offsetHeight}px`),
    );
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
    this.tellHeaderBar();
  }

  /** Empties the content, before a screen is built or built again. */
  override clear(): void {
    this.content.clear();
  }

  addToContent<P extends WidgetLike>(part: P): P {
    this.content.add(widgetOf(part));
    return part;
  }

  /** Takes the place of the one before. It slides away while the user scrolls down, and returns when he scrolls up. */
  addSubHeader(part: WidgetLike): void {
    try {
      this.subHeader.put(part);
      const style = VeltoGlobal.getInstance().deviceOS === 'iOS' ? 'subheaderIpad' : 'subheader';
      this.subHeader.element.className = `${style} subheader--fixed hide-from-print animated`;
      this.subHeader.element.hidden = false;
    } catch (error) {
      plainAlert(`Exception in addSubHeader : ${messageOf(error)}`);
    }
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
    this.tellHeaderBar();
  }

  /** The signed-in user's corner: its first part stands beside Back, the second one at the right. */
  setUserInfoParts(first: WidgetLike | null, second: WidgetLike | null): void {
    if (first) {
      const start = new Panel(h('div', { class: 'header-start' }, this.backButton));
      start.add(widgetOf(first));
      this.setHeaderWidget(start, 2);
    }
    this.setHeader(second);
  }

  /** A button for the header, answered by `onHeaderButtonClick`: "Home", "Back", "Abort" or one of the screen's own. */
  createHeaderButton(name: string, classes = 'doneButtonIcon'): HTMLButtonElement {
    const button = h(
      'button',
      { type: 'button', class: classes, onclick: () => this.onHeaderButtonClick(button) },
      name,
    );
    return button;
  }

  /** Opens a panel beside the content, on a phone over it; null closes it. */
  setSidePanel(part: WidgetLike | null): void {
    this.sidePanel.put(part);
    this.sidePanel.element.hidden = !part;
  }

  get isSidePanelOpen(): boolean {
    return !this.sidePanel.element.hidden;
  }

  /** Makes the screen the visible one, as it was when it was left. */
  enter(): void {
    if (this.screenKey) screenRegistry.put(this.screenKey, this);
    VeltoGlobal.getInstance().currentScreen = this;
    this.header.element.id = partId('Header', this.side);
    this.subHeader.element.id = partId('Subheader', this.side);
    this.content.element.id = partId('Contents', this.side);
    this.footer.element.id = partId('Footer', this.side);
    this.content.element.role = isTablet() && this.side === 'Menu' ? 'navigation' : 'main';
    this.header.element.hidden = drawHeader !== null;
    this.fitBars();
    this.stage.show(this);
    VeltoParentSplitPanel.getInstance().updateUI();
    this.tellHeaderBar();
  }

  showWayBack(): void {
    this.backButton.hidden = !this.cameFrom;
  }

  /** Leaves the screen for good. */
  close(): void {
    this.endFor(this.cameFrom);
  }

  /** Leads to the screen the user came from. */
  goBack(): void {
    const target = this.cameFrom;
    if (!target) return;
    // The menu beside the page may open again what the user leaves here.
    VeltoConstants.explorerEntryId = '';
    this.stage.leave(this);
    target.enter();
  }

  /** Leads to the list of the object at hand: the nearest home page on the way back. */
  goToObjectList(): void {
    const list = this.stage.wayTo(this).findLast((screen) => screen.isHomePage);
    if (list) list.enter();
    else this.goBack();
  }

  /** Answers a header button; screens add their own answers. */
  onHeaderAction(name: string): void {
    if (name === 'Home') VeltoGlobal.getInstance().homeScreen?.enter();
  }

  /** Runs when a header button ends the editor that the native shell has opened on its own. */
  onCompactEditorExit(): unknown {
    return undefined;
  }

  onHeaderButtonClick(part: WidgetLike): void {
    const { element } = widgetOf(part);
    const name = (element.textContent?.trim() || element.id).toLowerCase();
    const state = VeltoGlobal.getInstance();
    if (name === 'abort' && !state.compactStart) return this.confirmAbort();
    // The screen that is entered next may set its own.
    const objType = VeltoConstants.currentObjType;
    VeltoConstants.currentObjType = '';
    if (name === 'back') this.answerBack(objType);
    else if (name === 'home' && !state.compactStart) {
      removeShortcutHandler('home');
      this.onHeaderAction('Home');
    } else {
      debugLog(`Compact editor left [${String(this.onCompactEditorExit())}]`);
      state.compactStart = false;
      this.logoutValue = 'false';
    }
  }

  protected confirmAbort(): void {
    void VeltoAlertBox.getInstance()
      .showConfirm(
        'Message : Are you sure? You will loose the changes you have made in this entry.', // the suite's own spelling
        'Warning',
      )
      .then((sure) => this.onAbortConfirmed(sure));
  }

  onAbortConfirmed(sure: boolean): void {
    if (!sure) return;
    VeltoConstants.explorerEntryId = '';
    const { parent } = this;
    const toParent = VeltoConstants.currentObjType === 'T' || (parent instanceof WallToWallPanel && parent.isHomePage);
    VeltoConstants.currentObjType = '';
    this.endFor(toParent && parent ? parent : this.cameFrom);
  }

  /** Takes the use of every header and footer button but Abort away, while something must be finished first. */
  disableOtherButtons(): void {
    for (const button of this.buttons()) button.inert = !equalsIgnoreCase(button.textContent?.trim(), 'Abort');
  }

  enableOtherButtons(): void {
    for (const button of this.buttons()) button.inert = false;
  }

  /** Follows a change of the screen's size or orientation. */
  resizeComponent(): void {
    if (isTablet()) {
      VeltoParentSplitPanel.getInstance().repaint();
      this.showWayBack();
    } else this.fitBars();
  }

  private get stage(): Stage {
    return VeltoParentSplitPanel.getInstance().stageOf(this.side);
  }

  private get cameFrom(): AppScreen | null {
    const parent = this.parent instanceof Widget && this.parent.disposed ? null : this.parent;
    const before = this.stage.wayTo(this).at(-1) ?? parent;
    return this.side === 'Menu' ? before : VeltoParentSplitPanel.getInstance().wayBack(before);
  }

  private endFor(next: AppScreen | null): void {
    const shown = this.stage.shown === this;
    this.dispose();
    if (shown) next?.enter();
  }

  private answerBack(objType: string): void {
    if (isTablet()) {
      if (this.backOnTablet === 'dashboard' && isScreenDefined('dashboard')) this.showDashboard();
      else if (this.backOnTablet !== 'nowhere') this.goBack();
    } else if (objType === 'T' && VeltoConstants.transactionMode === 'V') {
      this.goToObjectList();
      VeltoConstants.transactionMode = '';
    } else this.goBack();
  }

  private showDashboard(): void {
    VeltoConstants.explorerEntryId = '';
    const dashboard = screenRegistry.get('M_Dashboard');
    if (dashboard) dashboard.enter();
    else openScreen('dashboard', 'Dashboard').catch((error) => plainAlert(messageOf(error)));
  }

  /** On a phone all parts are wide. In a browser a screen may share the page; its bars stand over its own part then. */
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

  private tellHeaderBar(): void {
    if (drawHeader && this.stage.shown === this)
      drawHeader({ left: this.headerGrid.getWidget(2), title: this.title, right: this.headerGrid.getWidget(1) });
  }
}
