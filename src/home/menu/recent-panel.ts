import { isTrue } from '../../base/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { MenuRows } from './menu-rows.ts';
import { isFolder, VeltoExpFeedGen } from './menu.ts';
import { readOpened, recentCount } from './recent.ts';

class RecentList extends MenuRows {
  /** Shows the entries that were opened last, and fills up with the menu's first ones. */
  async refresh(): Promise<void> {
    const [ids, { entries }] = await Promise.all([readOpened(), VeltoExpFeedGen.getInstance().get()]);
    const opened = ids.flatMap((id) => entries.get(id) ?? []);
    const openable = [...entries.values()].filter((entry) => !isFolder(entry) && !isTrue(entry.freezOption));
    this.clear();
    for (const entry of [...new Set([...opened, ...openable])].slice(0, recentCount)) this.addRow(entry);
  }
}

/** The menu entries that the user has opened last, on the start panel. */
export class RecentPanel extends Panel {
  private readonly list = new RecentList('');

  constructor() {
    super(h('section', { hidden: true }));
    this.element.append(h('h2', { class: 'recent-heading' }, 'Begin here'));
    this.add(this.list);
  }

  /** Loads the entries. Without a menu the panel is hidden; the explorer shows the reason. */
  async refresh(): Promise<void> {
    await this.list.refresh().catch(() => this.list.clear());
    this.element.hidden = !this.list.children.length;
  }
}
