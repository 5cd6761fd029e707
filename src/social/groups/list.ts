import { mdiPlus } from '@mdi/js';
import { plainAlert, type AppScreen } from '../../base/index.ts';
import type { VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h, icon, Widget } from '../../kit/index.ts';
import { failureText, tellFailure } from '../../net/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { askGroups } from '../data/groups.ts';
import { groupPicture } from '../people/pictures.ts';
import { drawRows } from '../people/rows.ts';
import { VeltoGroupPanel } from './editor.ts';
import { VeltoMobileCollabFeedDetailPanel } from './feed.ts';

/** The groups that the user belongs to. */
export class VeltoCollabFeedPanel extends WallToWallPanel {
  override readonly screenKey = 'M_Colaborate';
  private readonly list = h('ul', { class: 'people-rows' });
  private readonly note = h('div', { class: 'posts-note', role: 'status' }, 'Loading');
  private groups: VeltoCollabDataWrapper[] = [];

  constructor(title: string, parent: AppScreen | null) {
    super(title, parent);
    for (const part of [this.note, this.list]) this.addToContent(new Widget(part));
    const create = () => VeltoGroupPanel.edit(null, () => void this.refresh()).catch((error) => tellFailure(error));
    this.setFooter(
      h(
        'div',
        { class: 'people-tools' },
        h('button', { type: 'button', onclick: () => void create() }, icon(mdiPlus), 'New group'),
      ),
    );
    this.listen(window, 'online', () => void this.refresh());
  }

  override enter(): void {
    super.enter();
    void this.refresh();
  }

  async refresh(): Promise<void> {
    this.titleLabel.classList.add('busy');
    try {
      this.groups = await askGroups();
      this.tell(this.groups.length ? '' : 'You are in no group yet.');
      drawRows(this.list, this.groups, (group) => this.createRow(group));
    } catch (error) {
      const again = h('button', { type: 'button', onclick: () => void this.refresh() }, 'Try again');
      this.tell(failureText(error), again);
    } finally {
      this.titleLabel.classList.remove('busy');
    }
  }

  private tell(words: string, ...more: HTMLElement[]): void {
    this.note.hidden = !words;
    this.note.replaceChildren(words, ...more);
  }

  private createRow(group: VeltoCollabDataWrapper): HTMLElement {
    const { imageDocId, groupName, description } = group;
    return h(
      'li',
      {},
      h(
        'button',
        { type: 'button', onclick: () => new VeltoMobileCollabFeedDetailPanel(group, this).enter() },
        groupPicture(imageDocId),
        h('span', {}, h('b', {}, groupName.trim()), h('span', {}, description)),
      ),
    );
  }

  /** Where a notification or a path leads. Null when the user does not see that group. */
  async findFeed(id: string): Promise<VeltoMobileCollabFeedDetailPanel | null> {
    await this.refresh();
    const group = this.groups.find(({ groupId }) => groupId === id);
    if (group) return new VeltoMobileCollabFeedDetailPanel(group, this);
    if (this.groups.length) plainAlert('You do not belong to the group that this led to.');
    return null;
  }
}
