/*
 * Shows the user's own list with a search box above it and buttons below it that depend on the
 * chosen rows. Changes go to the server first; then the list is reloaded, and its `change` event
 * redraws the rows. The screen does not edit its entries locally, so what shows comes from the
 * server or the device's copy. Choices are kept as ids, not as entries, and therefore survive a
 * reload that replaces the entry objects.
 */
import { mdiEye, mdiPencil, mdiPlus, mdiTrashCanOutline } from '@mdi/js';
import { whileBusy, type AppScreen } from '../../base/index.ts';
import type { CircleEntry, Entity } from '../../contract/index.ts';
import { h, icon, keepFingersOff, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { AnswerNote, WallToWallPanel } from '../../widgets/index.ts';
import { changeOwnCircle, listCircle } from '../data/circles.ts';
import { isMe } from '../data/user.ts';
import { findDraft } from '../people/editor.ts';
import { groupPicture, userPicture } from '../people/pictures.ts';
import { drawRows } from '../people/rows.ts';
import { VeltoSearchPlugin } from '../people/search.ts';
import { VeltoMySpace } from '../space/my-space.ts';
import { CircleEditor } from './editor.ts';

const entityOf = ({ CIRCLE_ID: id, CIRCLE_NAME: name, CIRCLE_TYPE: kind }: CircleEntry): Entity => ({ id, name, kind });

/**
 * The user's own list of people (type "U") and circles (type "C"). Chosen ones can be viewed, changed and removed.
 */
export class VeltoMyCirclePanel extends WallToWallPanel {
  override readonly screenKey = 'M_MyCircle';
  private readonly answer = listCircle();
  /** Ids of the chosen entries. */
  private readonly chosen = new Set<string>();
  private readonly list = h('ul', { class: 'people-rows' });
  /** Says why a chosen name was not added. */
  private readonly refusal = h('p', { class: 'answer-note', role: 'status' });
  private readonly tools = h('div', { class: 'people-tools' });
  private readonly search = new VeltoSearchPlugin({
    title: 'Add User or Circle to your circle...',
    kinds: ['U', 'C'],
    onSearch: (entity) => void this.addEntity(entity),
  });

  constructor(title: string, parent: AppScreen | null) {
    super(title, parent);
    this.addSubHeader(this.search);
    const nothing = 'Your circle is empty. Look for a name above.';
    const describe = () => (this.entries.length ? [] : [nothing]);
    const note = new AnswerNote(this.answer, { name: 'Your circle', describe });
    for (const part of [new Widget(this.refusal), note, new Widget(this.list)]) this.addToContent(part);
    this.answer.events.on('change', () => this.draw());
    this.setFooter(this.tools);
    // Nothing is chosen yet, so this puts "New circle" into the footer without waiting for the
    // list.
    this.drawTools();
  }

  private get entries(): readonly CircleEntry[] {
    // Before the first answer there is no value, which counts as an empty list.
    return this.answer.value ?? [];
  }

  override enter(): void {
    super.enter();
    void this.refresh();
  }

  refresh(): Promise<void> {
    return this.answer.reload();
  }

  private async addEntity(entity: Entity): Promise<void> {
    const isListed = this.entries.some(({ CIRCLE_ID }) => CIRCLE_ID === entity.id);
    // The text also decides what happens next: an empty one clears an earlier refusal and lets the
    // entity be added. The user's own id is tested first, so it gets its own message even if it is
    // listed.
    this.refusal.textContent = isMe(entity.id) ? 'Cannot add same circle ' : isListed ? 'Already added.' : '';
    if (!this.refusal.textContent) await this.change([entity], []);
  }

  /** Changes the list on the server. Resolves when the new list shows. */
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
    // Forgets chosen ids that have left the list, for instance after a removal. Deleting from a
    // `Set` while looping over it skips no other id.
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
      // `delete` tells whether the id was there, so this toggles it: the first click gets false
      // and adds the id, the second gets true and leaves it out.
      if (!this.chosen.delete(id)) this.chosen.add(id);
      row.ariaPressed = String(this.chosen.has(id));
      this.drawTools();
    });
    return h('li', {}, row);
  }

  /**
   * Offers buttons by the number and type of the chosen entries. None gives "New circle"; one
   * person gives "Delete" and "View"; one circle that the user owns gives "Delete" and "Modify";
   * somebody else's circle, or two or more entries, give "Delete" alone.
   */
  private drawTools(): void {
    const chosen = this.entries.filter(({ CIRCLE_ID }) => this.chosen.has(CIRCLE_ID));
    const [first] = chosen;
    const single = chosen.length === 1 ? first : undefined;
    const edit = async (circle: CircleEntry | null) => {
      // The draft must be found before the editor exists, because the editor takes it in its
      // constructor. For a new circle the id is undefined.
      const draft = await findDraft('Circle', circle?.CIRCLE_ID);
      new CircleEditor(circle, () => void this.refresh(), draft).show();
    };
    const button = (name: string, picture: string, run: () => void) =>
      h('button', { type: 'button', onclick: run }, icon(picture), name);
    const buttons = !first
      ? [button('New circle', mdiPlus, () => void edit(null))]
      : [button('Delete', mdiTrashCanOutline, () => void this.remove(chosen))];
    if (single?.CIRCLE_TYPE === 'U')
      buttons.push(
        button('View', mdiEye, () => {
          const person = entityOf(single);
          new VeltoMySpace(person.name, this, person).enter();
        }),
      );
    if (single?.CIRCLE_TYPE === 'C' && isMe(single.OWNER))
      buttons.push(button('Modify', mdiPencil, () => void edit(single)));
    this.tools.replaceChildren(...buttons);
    keepFingersOff(buttons);
  }

  /**
   * Asks for confirmation with the names, then sends the removal. The choice is not cleared here:
   * `draw` does that once the reloaded list lacks the entries, so they stay chosen if the request
   * fails.
   */
  private async remove(entries: CircleEntry[]): Promise<void> {
    const names = entries.map(({ CIRCLE_NAME }) => CIRCLE_NAME).join(', ');
    if (await VeltoAlertBox.getInstance().showConfirm(names, 'Remove from your circle?', 'Delete'))
      await this.change([], entries.map(entityOf));
  }
}
