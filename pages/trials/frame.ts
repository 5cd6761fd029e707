/*
 * Builds a small app of screens in which a row opens a further screen, to try panels, pagers and
 * popups by hand. A TrialScreen makes its own Rows; when their visible range is set, Rows emits
 * change and the screen draws its buttons anew. The footer takes its buttons from trials. At the
 * end the device is set up, then the theme, then a menu on tablets, and last the first screen,
 * which becomes the home screen.
 */
import { Events, VeltoGlobal, whileBusy } from '../../src/base/index.ts';
import { contribute } from '../../src/kit/contribution.ts';
import { h, TouchWidget, VeltoAlertBox, VeltoPopupPanel } from '../../src/kit/index.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import {
  NavigationGrid,
  PagerBar,
  SimplePager,
  VeltoSliderPopupPanel,
  WallToWallPanel,
  type PagedTable,
} from '../../src/widgets/index.ts';

// Screens that open each other, each with a pager and a footer whose buttons open all kinds of popups.

/** A table of which the pager shows one page. */
class Rows implements PagedTable {
  start = 0;
  pageSize = 20;
  readonly rowCount = 145;
  readonly isRowCountExact = true;
  readonly events = new Events<{ change: unknown }>();
  /**
   * Sets both values before it emits, so listeners read the new range.
   */
  setVisibleRange(start: number, pageSize: number): void {
    Object.assign(this, { start, pageSize });
    this.events.emit('change', this);
  }
}

const wait = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/**
 * The keys become the labels of the footer, and their order its places.
 */
const trials: Record<string, (button: Element) => unknown> = {
  Alert() {
    // Neither alert is awaited, so the second is asked for without waiting for an answer to the
    // first.
    void VeltoAlertBox.getInstance().showAlert(
      'Message : The order has been saved.\nIt waits on this device.',
      'Message',
    );
    void VeltoAlertBox.getInstance().showAlert('A second one, without a title.');
  },
  Popup() {
    const popup = new VeltoPopupPanel(true, true, '', true);
    popup.setContent(h('label', {}, 'Remark ', h('input', {}), h('button', {}, 'Save')));
    popup.show();
  },
  Menu(button) {
    const popup = new VeltoPopupPanel(false, false);
    popup.setContent(h('div', {}, h('button', {}, 'Copy'), h('button', {}, 'Delete')));
    popup.showAt(button);
  },
  Slide() {
    const popup = new VeltoSliderPopupPanel(45, 60);
    popup.setTitle('Filter Inbox', 'filterTitleLbl');
    popup.setContent(h('div', {}, ...Array.from({ length: 20 }, (_, row) => h('p', {}, `Choice ${row + 1}`))));
    popup.footer.setWidget(h('button', { class: 'doneButtonIcon icon-tick' }, 'Ok'), 3);
    popup.show();
  },
  Busy: () => whileBusy(() => wait(2000), 'Loading HomePage...'),
};

/** A screen that opens more of its kind. */
class TrialScreen extends WallToWallPanel {
  /**
   * The content is built before the screen enters. A screen without a parent is the first one and
   * gets no Home or Abort.
   */
  constructor(title: string, parent: TrialScreen | null = null) {
    super(title, parent);
    this.build();
    this.enter();
  }

  private build(): void {
    this.clear();
    const pager = new SimplePager();
    const rows = new Rows();
    this.addSubHeader(pager);
    const list = this.addToContent(h('div'));
    const show = () => {
      const buttons = Array.from({ length: rows.pageSize }, (_, index) => {
        // Titles grow with the depth: the first row of the second page of Order opens Order 21,
        // whose own first row is Order 21 1.
        const name = `${this.title} ${rows.start + index + 1}`;
        return new TouchWidget(h('div', { class: 'appPanelLabel', style: 'padding: 12px' }, name), () => {
          new TrialScreen(name, this);
        }).element;
      });
      list.replaceChildren(...buttons);
    };
    rows.events.on('change', show);
    // No change has been emitted yet, so the first page is drawn by hand.
    show();
    pager.setDisplay(rows);
    this.addToContent(new PagerBar(rows));
    const footer = new NavigationGrid(5);
    for (const [index, [name, run]] of Object.entries(trials).entries()) {
      // The handler names the button it belongs to, which works because it runs on a click, when
      // the constant has been set. Menu needs the button as the place to show its popup.
      const button: HTMLElement = h('button', { class: 'nextButtonIcon', onclick: () => run(button) }, name);
      // Places count from 1, so Alert is at 1 and Busy at 5.
      footer.setWidget(button, index + 1);
    }
    this.setFooter(footer);
    if (this.parent)
      this.setUserInfoParts(
        this.createHeaderButton('Home', '', () => VeltoGlobal.getInstance().homeScreen?.enter()),
        this.createHeaderButton('Abort', '', () => this.close()),
      );
  }
}

/** Stands beside the page on a tablet. */
class TrialMenu extends WallToWallPanel {
  override readonly side = 'Menu';
}

const state = VeltoGlobal.getInstance();
const deviceClass = deviceClassOf(navigator);
contribute();
setDeviceDetails(deviceClass === 'Other' ? 'browser' : 'Android', deviceClass, '14');
state.callerInterface = deviceClass === 'Other' ? 'BROWSER' : 'MOBILE';
await chooseTheme(deviceClass);
if (state.deviceType === 'Tablet') {
  const menu = new TrialMenu('Menu');
  menu.addToContent(h('p', {}, 'Options of the menu'));
  menu.enter();
}
state.homeScreen = new TrialScreen('Order');
