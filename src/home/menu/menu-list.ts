/*
 * Shows the menu tree as rows, one folder at a time, with the path above them. Loading, tapping a
 * folder, going up and redirecting all end in openFolder, so the open folder, the path and the
 * rows change together. Each such move emits 'folder', by which the screen around the list can
 * follow.
 */
import { mdiArrowUp } from '@mdi/js';
import { preloadScreen } from '../../base/index.ts';
import { getParentMenuId, type MenuEntry, type MenuTree } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, TouchWidget } from '../../kit/index.ts';
import { applicationLabel, findApplicationGroup, type ApplicationGroup } from './application-group.ts';
import { offerActions } from './entry-actions.ts';
import { MenuRows } from './menu-rows.ts';
import { isFolder, VeltoExpFeedGen } from './menu.ts';
import { openMenuEntry } from './open-entry.ts';

/** The current application's menu. It shows one folder at a time. */
export class MenuList extends MenuRows {
  /** Panel for the place above the rows: the path of the open folder, with a button that leads up. */
  readonly path = new Panel(h('nav', { 'aria-label': 'Path' }));
  private application: ApplicationGroup = { group: '', description: '' };
  private menu: MenuTree | null = null;
  private folder: MenuEntry | null = null;
  private loading: Promise<void> | null = null;

  constructor(title: string) {
    super(title);
    // Until a first menu is shown, changes are ignored, because load() shows that one itself.
    const showChangedMenu = (menu?: MenuTree) => this.menu && menu && menu !== this.menu && this.show(menu);
    this.onDispose(VeltoExpFeedGen.getInstance().events.on('change', ({ value }) => showChangedMenu(value)));
  }

  get isAtTop(): boolean {
    return this.folder === null;
  }

  goUp(): void {
    if (this.folder) this.openFolder(this.getParent(this.folder));
  }

  /** Loads the menu and shows it if it has changed. */
  override refresh(): Promise<void> {
    // Calls made during a load share its promise. It is cleared at the end, so that a later call
    // loads again.
    return (this.loading ??= this.load().finally(() => (this.loading = null)));
  }

  private async load(): Promise<void> {
    if (!this.menu) this.showMessage(`Loading ${this.title} Menu...`);
    try {
      this.application = await findApplicationGroup();
      const menu = await VeltoExpFeedGen.getInstance().get();
      if (menu !== this.menu) this.show(menu);
    } catch (error) {
      this.showFailure('The menu could not be loaded.', error);
    }
  }

  /** Opens the last known entry of a path: a folder or an object. The path joins the entries' ids by "~". */
  async redirect(path: string): Promise<void> {
    await this.refresh();
    // Unknown ids are passed over: if C is missing from the menu, "A~B~C" leads to B. If no id is
    // known, the list stays where it is.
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
    // These screens load while the user reads the menu.
    for (const name of ['feed', 'editor', 'explorer', 'inbox', 'dashboard'] as const) preloadScreen(name);
    // The folder is looked up by id, as its old entry belongs to the previous tree. If it is gone,
    // the top level opens.
    this.openFolder(menu.entries.get(this.folder?.id ?? '') ?? null);
  }

  private getParent({ id }: MenuEntry): MenuEntry | null {
    return this.menu?.entries.get(getParentMenuId(id) ?? '') ?? null;
  }

  private openFolder(folder: MenuEntry | null): void {
    const previousFolder = this.folder;
    this.folder = folder;
    this.drawPath();
    const entries = (folder ? this.menu?.children.get(folder.id) : this.menu?.roots) ?? [];
    if (!entries.length) this.showMessage('There is nothing in this menu.');
    else this.clear();
    const rows = entries.map((entry) => this.addRow(entry));
    for (const row of rows) if (!isFolder(row.entry)) offerActions(row, (entry) => this.choose(entry));
    // Emitted before the row gets the focus, since the explorer's listener focuses the title and
    // would otherwise take it away.
    this.events.emit('folder', folder);
    // Finds a row only when the folder just left is among the new rows, as after going up.
    const row = rows.find(({ entry }) => entry.id === previousFolder?.id);
    row?.element.querySelector('button')?.focus();
  }

  protected override choose(entry: MenuEntry): void {
    if (!isFolder(entry)) return super.choose(entry);
    this.openFolder(entry);
    // The new rows lie where the tapped one was, so the second tap of a double tap would open one
    // of them.
    keepFingersOff([this.element]);
  }

  private drawPath(): void {
    const titles: string[] = [];
    // Walks from the open folder to the top and puts each parent in front: Sales in the group SFA
    // gives "SFA › Sales".
    for (let parent = this.folder; parent; parent = this.getParent(parent)) titles.unshift(parent.title);
    this.path.clear();
    if (!titles.length) return void this.path.add(applicationLabel(this.application));
    const text = [this.application.group, ...titles].join(' › ');
    const button = h(
      'button',
      { type: 'button', class: 'menu-path', title: 'Up' },
      icon(mdiArrowUp),
      h('span', { id: 'pathHtmlPanel' }, text),
    );
    this.path.add(new TouchWidget(button, () => this.goUp()));
  }
}
