import { mdiDelete, mdiEye, mdiPencil, mdiPlus } from '@mdi/js';
import { whileBusy, type AppScreen } from '../../base/index.ts';
import type { CircleEntry, Entity } from '../../contract/index.ts';
import { h, icon, keepFingersOff, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { failureText, tellFailure } from '../../net/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { askCircle, changeOwnCircle } from '../data/circles.ts';
import { isMe } from '../data/groups.ts';
import { groupPicture, userPicture } from '../people/pictures.ts';
import { drawRows } from '../people/rows.ts';
import { VeltoSearchPlugin } from '../people/search.ts';
import { VeltoMySpace } from '../space/my-space.ts';
import { CircleEditor } from './editor.ts';

const entityOf = ({ CIRCLE_ID: id, CIRCLE_NAME: name, CIRCLE_TYPE: kind }: CircleEntry): Entity => ({ id, name, kind });

/** The people and circles that the user keeps. Chosen ones can be looked at, changed and taken out. */
export class VeltoMyCirclePanel extends WallToWallPanel {
  override readonly screenKey = 'M_MyCircle';
  private entries: CircleEntry[] = [];
  private readonly chosen = new Set<string>();
  private readonly list = h('ul', { class: 'people-rows' });
  private readonly note = h('div', { class: 'posts-note', role: 'status' }, 'Loading');
  private readonly tools = h('div', { class: 'people-tools' });
  private readonly search = new VeltoSearchPlugin({
    title: 'Add User or Circle to your circle...',
    kinds: ['U', 'C'],
    onSearch: (entity) => void this.take(entity),
  });

  constructor(title: string, parent: AppScreen | null) {
    super(title, parent);
    this.addSubHeader(this.search);
    for (const part of [this.note, this.list]) this.addToContent(new Widget(part));
    this.setFooter(this.tools);
    this.drawTools();
    this.listen(window, 'online', () => void this.refresh());
  }

  override enter(): void {
    super.enter();
    void this.refresh();
  }

  async refresh(): Promise<void> {
    try {
      this.entries = await askCircle();
      this.tell(this.entries.length ? '' : 'Your circle is empty. Look for a name above.');
    } catch (error) {
      this.tell(failureText(error), h('button', { type: 'button', onclick: () => void this.refresh() }, 'Try again'));
    }
    this.draw();
  }

  private tell(words: string, ...more: HTMLElement[]): void {
    this.note.hidden = !words;
    this.note.replaceChildren(words, ...more);
  }

  private async take(entity: Entity): Promise<void> {
    if (isMe(entity.id)) return this.tell('Cannot add same circle ');
    if (this.entries.some(({ CIRCLE_ID }) => CIRCLE_ID === entity.id)) return this.tell('Already added.');
    await this.change([entity], []);
  }

  /** Resolves when the list shows what the server has. */
  private async change(added: Entity[], removed: Entity[]): Promise<void> {
    try {
      await whileBusy(() => changeOwnCircle({ added, removed }));
      await this.refresh();
    } catch (error) {
      tellFailure(error);
    }
  }

  private draw(): void {
    const ids = new Set(this.entries.map(({ CIRCLE_ID }) => CIRCLE_ID));
    for (const id of this.chosen) if (!ids.has(id)) this.chosen.delete(id);
    if (drawRows(this.list, this.entries, (entry) => this.createRow(entry))) this.drawTools();
  }

  private createRow(entry: CircleEntry): HTMLElement {
    const { CIRCLE_ID: id, CIRCLE_NAME: name, CIRCLE_TYPE: kind, CIRCLE_IMAGE: picture, MEMBERS } = entry;
    const row = h(
      'button',
      { type: 'button', 'aria-pressed': String(this.chosen.has(id)) },
      kind === 'U' ? userPicture(id) : groupPicture(picture),
      h(
        'span',
        {},
        h('b', {}, name),
        ...(kind === 'C' ? [h('span', {}, MEMBERS.map((member) => member.name).join(', '))] : []),
      ),
    );
    row.addEventListener('click', () => {
      if (!this.chosen.delete(id)) this.chosen.add(id);
      row.ariaPressed = String(this.chosen.has(id));
      this.drawTools();
    });
    return h('li', {}, row);
  }

  private drawTools(): void {
    const chosen = this.entries.filter(({ CIRCLE_ID }) => this.chosen.has(CIRCLE_ID));
    const [first] = chosen;
    const only = chosen.length === 1 ? first : undefined;
    const edit = (circle: CircleEntry | null) => new CircleEditor(circle, () => void this.refresh()).show();
    const button = (name: string, picture: string, run: () => void) =>
      h('button', { type: 'button', onclick: run }, icon(picture), name);
    const buttons = !first
      ? [button('New circle', mdiPlus, () => edit(null))]
      : [button('Delete', mdiDelete, () => void this.remove(chosen))];
    if (only?.CIRCLE_TYPE === 'U')
      buttons.push(
        button('View', mdiEye, () => {
          const person = entityOf(only);
          new VeltoMySpace(person.name, this, person).enter();
        }),
      );
    if (only?.CIRCLE_TYPE === 'C' && isMe(only.OWNER)) buttons.push(button('Modify', mdiPencil, () => edit(only)));
    this.tools.replaceChildren(...buttons);
    keepFingersOff(buttons);
  }

  private async remove(entries: CircleEntry[]): Promise<void> {
    const names = entries.map(({ CIRCLE_NAME }) => CIRCLE_NAME).join(', ');
    if (await VeltoAlertBox.getInstance().showConfirm(names, 'Take out of your circle?', 'Delete'))
      await this.change([], entries.map(entityOf));
  }
}
