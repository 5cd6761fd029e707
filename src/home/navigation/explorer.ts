/*
 * Shows the application's menu tree one level at a time, under a bar with the path to that level.
 * A finished load and the feed's change event both end in show(), which keeps the tree and has
 * openFolder() redraw title, back button, path and rows from the current folder. A tapped row
 * leads down a level or goes to openMenuEntry(). openExplorer() reuses the registered panel and,
 * given a path, waits for the menu before following the ids.
 */
import { mdiArrowUp } from '@mdi/js';
import { preloadScreen, screenRegistry, VeltoConstants, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { getParentMenuId, type MenuEntry, type MenuTree } from '../../contract/index.ts';
import { h, icon, Panel, TouchWidget, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { stayHere } from '../object/index.ts';
import { applicationLabel, findApplicationGroup } from './application-group.ts';
import { MenuRow } from './menu-row.ts';
import { isFolder, VeltoExpFeedGen } from './menu.ts';
import './navigation.css';
import { openMenuEntry } from './open-entry.ts';

/** The menu of the application, one level at a time. */
export class VeltoExplorerPanel extends WallToWallPanel {
  override readonly screenKey = 'M_VeltoExplorer';
  override readonly side = 'Menu';
  private menu: MenuTree | null = null;
  /** Null at the top. */
  private folder: MenuEntry | null = null;
  private loading: Promise<void> | null = null;
  private readonly path = new Panel(h('nav', { 'aria-label': 'Path' }));
  private readonly list = this.addToContent(new Panel(h('ul', { class: 'menu-rows' })));

  constructor(private readonly name: string) {
    super(name);
    this.addSubHeader(this.path);
    this.onDispose(VeltoExpFeedGen.getInstance().events.on('change', (menu) => this.show(menu)));
  }

  override enter(): void {
    super.enter();
    // A home screen that is set already stays.
    VeltoGlobal.getInstance().homeScreen ??= this;
    // What was opened from here has been left.
    VeltoConstants.explorerEntryId = '';
    void this.refresh();
  }

  /** Back leads up, until the top is reached. */
  override goBack(): void {
    if (this.folder) this.goUp();
    else super.goBack();
  }

  override showWayBack(): void {
    super.showWayBack();
    // Runs after the base class, so that below the top the button shows whatever was decided
    // there.
    if (this.folder) this.backButton.hidden = false;
  }

  /** Shows the menu of the application at hand, where it doesn't show already. */
  refresh(): Promise<void> {
    // Calls during a load share its promise. It is dropped at the end, so the next enter() asks
    // again.
    return (this.loading ??= this.load().finally(() => (this.loading = null)));
  }

  private async load(): Promise<void> {
    if (!this.menu) this.say(h('li', { role: 'status' }, `Loading ${this.name} Menu...`));
    try {
      // Comes before show(), because at the top drawPath() reads the application's group and
      // description.
      await findApplicationGroup();
      const menu = await VeltoExpFeedGen.getInstance().getTree();
      // The same tree means that the rows stand already; drawing them again would lose the scroll
      // position and move the focus.
      if (menu !== this.menu) this.show(menu);
    } catch (error) {
      tellFailure(error, 'Exception:VeltoExpFeedGen:getTree():');
      const retry = h('button', { type: 'button', onclick: () => this.refresh() }, 'Try again');
      this.say(h('li', { role: 'alert' }, 'The menu could not be loaded.', retry));
    }
  }

  /** Leads to the last of the entries, whose ids are joined by "~": into a folder, or to an object. */
  async redirect(path: string): Promise<void> {
    await this.refresh();
    // Unknown ids are skipped: if "A~B~C" has no entry C in the menu, it leads to B. If none is
    // known, or no menu could be loaded, the panel stays where it is.
    const entry = path
      .split('~')
      .map((id) => this.menu?.entries.get(id))
      .findLast(Boolean);
    if (!entry) return;
    this.openFolder(isFolder(entry) ? entry : this.getParent(entry));
    if (!isFolder(entry)) await openMenuEntry(entry);
  }

  private show(menu: MenuTree): void {
    this.menu = menu;
    // While the user reads the menu.
    for (const name of ['feed', 'editor']) preloadScreen(name);
    // A new tree may hold other objects for the same entries, so the folder is looked up by its
    // id. If it is gone, the top level shows.
    this.openFolder(menu.entries.get(this.folder?.id ?? '') ?? null);
  }

  private getParent({ id }: MenuEntry): MenuEntry | null {
    return this.menu?.entries.get(getParentMenuId(id) ?? '') ?? null;
  }

  private goUp(): void {
    if (this.folder) this.openFolder(this.getParent(this.folder));
  }

  private openFolder(folder: MenuEntry | null): void {
    const left = this.folder;
    this.folder = folder;
    this.setTitle(folder?.title ?? this.name);
    // This and drawPath() read the folder, so it must be set before them.
    this.showWayBack();
    this.drawPath();
    const entries = (folder ? this.menu?.children.get(folder.id) : this.menu?.roots) ?? [];
    if (!entries.length) this.say(h('li', {}, 'There is nothing in this menu.'));
    else this.list.clear();
    const rows = entries.map((entry) => this.list.add(new MenuRow(entry, this.name, () => this.choose(entry))));
    this.content.element.scrollTop = 0;
    // After going up, the folder just left has a row here, which takes the focus. Otherwise no row
    // matches and the title takes it.
    const row = rows.find(({ entry }) => entry.id === left?.id);
    (row?.element.querySelector('button') ?? this.titleLabel).focus();
  }

  private choose(entry: MenuEntry): void {
    if (isFolder(entry)) this.openFolder(entry);
    else void openMenuEntry(entry);
  }

  private drawPath(): void {
    const way: string[] = [];
    // Climbs from the folder to the top and puts each title in front: for Orders inside Sales, the
    // way becomes Sales, Orders, and the text "group › Sales › Orders".
    for (let at = this.folder; at; at = this.getParent(at)) way.unshift(at.title);
    this.path.clear();
    if (!way.length) return void this.path.add(applicationLabel());
    const text = [VeltoConstants.applicationGroup, ...way].join(' › ');
    const button = h(
      'button',
      { type: 'button', class: 'menu-path', title: 'Up' },
      icon(mdiArrowUp),
      h('span', { id: 'pathHtmlPanel' }, text),
    );
    this.path.add(new TouchWidget(button, () => this.goUp()));
  }

  /** Takes the place of the rows. */
  private say(message: HTMLElement): void {
    this.list.clear();
    message.classList.add('menu-message');
    this.list.add(new Widget(message));
  }
}

/** One for the session. With a path it leads on to the entry there. */
export async function openExplorer(title: string, path = ''): Promise<AppScreen> {
  const alive = screenRegistry.get('M_VeltoExplorer');
  const screen = alive instanceof VeltoExplorerPanel ? alive : new VeltoExplorerPanel(title);
  if (!path) return screen;
  // Starts loading; the refresh() within redirect() joins that load.
  screen.enter();
  await screen.redirect(path);
  return stayHere(title);
}
