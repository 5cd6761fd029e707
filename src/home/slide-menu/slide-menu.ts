import { mdiAccountGroup, mdiClose, mdiCompass, mdiInbox, mdiViewDashboard } from '@mdi/js';
import { isScreenDefined, VeltoConstants } from '../../base/index.ts';
import { closeWithComponents } from '../../bridges/bundle/index.ts';
import { DialogPopup, h, icon, keepFingersOff, onPointer, Panel, Slot, type Widget } from '../../kit/index.ts';
import { suiteAddress, tellFailure } from '../../net/index.ts';
import { lastSignIn } from '../../storage/index.ts';
import { AssistantPopup, endMenuAssistant, getMenuAssistant } from '../assistant/index.ts';
import { FavouritesList } from '../menu/favourites-list.ts';
import { MenuList } from '../menu/menu-list.ts';
import { openDestination, destinations, type Destination } from '../navigation/destinations.ts';
import { InboxCount } from '../approvals/count.ts';
import { WorkChoices } from './applications.ts';
import { slidePopups } from './registry.ts';
import './slide-menu.css';

/** Parts of the app in the menu's footer. The code hides a part if the user's features contain it. */
const footer: [destination: Destination, code: string, picture: string][] = [
  [destinations.explorer, 'E:NO', mdiCompass],
  [destinations.inbox, 'W:NO', mdiInbox],
  [destinations.social, 'S:NO', mdiAccountGroup],
  [destinations.dashboard, 'D:NO', mdiViewDashboard],
];

/** Name of the client: in labels such as "SFA,SFA [Sales Force Automation]" the second part, without its bracket. */
async function findClientName(): Promise<string> {
  const labels = VeltoConstants.descriptionDetails || (await lastSignIn.labels.read());
  return (labels.split(',')[1] ?? '').replace(/[([][^]*/, '').trim();
}

const getMenuKey = () => `${VeltoConstants.userId}-${VeltoConstants.conApplNm}`;

interface Tab {
  button: HTMLButtonElement;
  open(): Promise<void>;
}

/** Distance to the left after which a pull closes the menu, in pixels. */
const closingDistance = 60;
/** Speed to the left at which a shorter pull closes it too, in pixels a millisecond. */
const closingSpeed = 0.5;

/** The app's main menu. It slides in from the left, over the current screen. */
class VeltoSlideMenuPanel extends DialogPopup {
  private readonly tabs = h('div', { class: 'menu-tabs' });
  private readonly list = new Slot(h('div', { class: 'middleHpnlOptions' }));
  private readonly favourites = new FavouritesList('Favourite');
  private readonly explorer = new MenuList('Explorer');

  constructor() {
    super({ style: 'menuSlidePopupPanelbase menuSlidePopupPanel', glass: 'menuSlidePopupPanelGlass' }, true);
    this.element.id = `veltoSlideMenuPopupPnl-${VeltoConstants.userId}`;
    this.element.ariaLabel = 'Menu';
    const key = getMenuKey();
    slidePopups.set(key, this);
    this.onDispose(() => slidePopups.delete(key));
    this.element.append(this.createHead());
    const middle = this.add(new Panel(h('div', { class: 'middleHpnlOuter' }, this.tabs)));
    middle.add(this.list);
    middle.add(new WorkChoices());

    const explorerContent = new Panel(h('div'));
    for (const part of [this.explorer.path, this.explorer]) explorerContent.add(part);
    for (const list of [this.favourites, this.explorer]) list.events.on('open', () => this.hide());
    this.explorer.events.on('folder', () => (middle.element.scrollTop = 0));
    const favourites = this.addTab('Favourites', this.favourites, () => this.favourites.refresh());
    const showAll = this.addTab('Show all', explorerContent, () => this.explorer.refresh());
    this.addAssistant();
    // The assistant may open a screen of the app, which this menu would cover.
    closeWithComponents(this);
    this.element.append(this.createFooter(showAll.button));
    this.closeOnPull();
    void this.openFirstTab(favourites, showAll);
  }

  /** Opens the favourites first. If there are none, the whole menu. */
  private async openFirstTab(favourites: Tab, showAll: Tab): Promise<void> {
    favourites.open().catch((error) => tellFailure(error));
    const isEmpty = (await this.favourites.refresh()) === 0;
    if (isEmpty && favourites.button.ariaPressed === 'true') await showAll.open();
  }

  private createHead(): HTMLElement {
    const picture = h('img', { class: 'logInScreen', src: suiteAddress('images/ClientLogo.png'), alt: '' });
    picture.addEventListener('error', () => picture.remove());
    const name = h('strong', { class: 'clientTittle' });
    void findClientName().then((text) => (name.textContent = text));
    const close = { type: 'button', class: 'menu-close', 'aria-label': 'Close', onclick: () => this.hide() };
    return h(
      'div',
      { class: 'topOuterPnl', id: 'topHpnl' },
      picture,
      h('div', { class: 'menu-client' }, name, h('span', {}, VeltoConstants.applicationDescription)),
      h('button', close, icon(mdiClose)),
    );
  }

  private addTab(name: string, content: Widget, refresh: () => Promise<unknown>): Tab {
    const open = async () => {
      this.markTab(button);
      this.list.put(content);
      await refresh();
    };
    // Only the user's own tap on another tab ends the assistant's conversation.
    const button = this.addButton(name, async () => {
      if (button.ariaPressed === 'true' || (await endMenuAssistant())) await open();
    });
    return { button, open };
  }

  private addAssistant(): void {
    const button = this.addButton('Assistant', async () => {
      if (button.ariaPressed === 'true') return;
      this.markTab(button, true);
      const panel = getMenuAssistant();
      this.list.put(panel.element);
      panel.resizeButton.onclick = () => {
        this.hide();
        new AssistantPopup(panel, true).enter();
      };
      await panel.open(true);
    });
  }

  private markTab(tab: HTMLButtonElement, showsAssistant = false): void {
    // The conversation has a height of its own.
    this.tabs.parentElement!.classList.toggle('showsAssistant', showsAssistant);
    for (const other of this.tabs.children) other.ariaPressed = String(other === tab);
  }

  private addButton(name: string, run: () => Promise<unknown>): HTMLButtonElement {
    const onclick = () => run().catch((error) => tellFailure(error));
    const button = h('button', { type: 'button', onclick }, name);
    this.tabs.append(button);
    return button;
  }

  /** Creates the buttons for the parts of the app that exist and that the user's features do not hide. */
  private createFooter(showAll: HTMLButtonElement): HTMLElement {
    const hiddenCodes = VeltoConstants.featuresStr.split('~');
    const offered = footer.filter(([{ screen }, code]) => isScreenDefined(screen) && !hiddenCodes.includes(code));
    const buttons = offered.map(([destination, , picture]) => {
      const isExplorer = destination === destinations.explorer;
      const open = () => {
        if (isExplorer) return showAll.click();
        this.hide();
        void openDestination(destination);
      };
      const button = h(
        'button',
        { type: 'button', 'aria-current': isExplorer && 'true', onclick: open },
        icon(picture),
        destination.name,
      );
      if (destination === destinations.inbox) this.addCount(button);
      return button;
    });
    return h('nav', { class: 'menu-footer', 'aria-label': 'Parts of the app', hidden: buttons.length < 2 }, ...buttons);
  }

  private addCount(button: HTMLElement): void {
    const count = this.add(new InboxCount());
    button.append(count.element);
    void count.refresh();
  }

  /** Closes the menu when the user pulls it to the left. */
  private closeOnPull(): void {
    const { style } = this.element;
    onPointer(this, {
      // A pull to the right belongs to the row under the finger.
      pull: (_, isSideways, { right: distance }) =>
        isSideways && distance < 0
          ? {
              move: ({ right }) => (style.translate = `${Math.min(0, right)}px`),
              drop: ({ right, speed }) => {
                style.translate = '';
                if (right < -closingDistance || speed < -closingSpeed) this.hide();
              },
              cancel: () => (style.translate = ''),
            }
          : null,
    });
  }
}

/** Opens the slide menu, unless it is open already. */
export function openSlideMenu(): void {
  if (slidePopups.has(getMenuKey())) return;
  const menu = new VeltoSlideMenuPanel();
  menu.show();
  // While the menu slides in, its Close button passes under the finger that has opened it.
  keepFingersOff([menu.element]);
}
