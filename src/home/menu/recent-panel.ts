import { isTrue } from '../../base/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { MenuRows } from './menu-rows.ts';
import { isFolder, VeltoExpFeedGen } from './menu.ts';
import { readOpened, recentCount } from './recent.ts';

class RecentList extends MenuRows {
  /** Shows the entries that the user has opened last, then the first ones of his menu. */
  async refresh(): Promise<void> {
    const [ids, { entries }] = await Promise.all([readOpened(), VeltoExpFeedGen.getInstance().get()]);
    const opened = ids.flatMap((id) => entries.get(id) ?? []);
    const first = [...entries.values()].filter((entry) => !isFolder(entry) && !isTrue(entry.freezOption));
    this.clear();
    for (const entry of [...new Set([...opened, ...first])].slice(0, recentCount)) this.addRow(entry);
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

  /** Without a menu there is nothing to show; the explorer tells why. */
  async refresh(): Promise<void> {
    await this.list.refresh().catch(() => this.list.clear());
    this.element.hidden = !this.list.children.length;
  }
}
