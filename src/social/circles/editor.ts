/*
 * Collects a circle's name, description, picture, members and acceptance option in a popup, and
 * hands them to `saveCircle`. A null `circle` leads to an empty form and a new circle; an existing
 * one fills the form and is updated under its id. `onSaved` runs after the server call has
 * resolved, so a save that throws does not reach it.
 */
import type { CircleEntry } from '../../contract/index.ts';
import { saveCircle } from '../data/circles.ts';
import { me } from '../data/groups.ts';
import { PeopleEditor, createSwitch, type EditorDraft } from '../people/editor.ts';
import { PeoplePicker } from '../people/search.ts';

/** A popup that creates a circle of users, or changes one that the user owns. */
export class CircleEditor extends PeopleEditor {
  protected readonly people: PeoplePicker;
  private readonly acceptance;

  constructor(
    private readonly circle: CircleEntry | null,
    private readonly onSaved: () => void,
    draft?: EditorDraft,
  ) {
    const { CIRCLE_ID: id, CIRCLE_NAME: name = '', DESCR: description = '', CIRCLE_IMAGE: picture = '' } = circle ?? {};
    const members = circle?.MEMBERS ?? [me()];
    super(circle ? name : 'Create New Circle', 'Circle', { id, name, description, picture, members }, draft);
    // Any value but "N" turns the switch on, so a new circle starts with it on.
    this.acceptance = createSwitch('Acceptance Option', circle?.ACCEPT_OPT !== 'N');
    const search = { title: 'Add User to your circle...', kinds: ['U'] as const };
    this.people = this.add(new PeoplePicker(search, this.startMembers, [me()]));
    this.addPage('Users', this.people.element, this.acceptance.row);
  }

  protected override async save(): Promise<void> {
    this.people.throwIfUnpicked();
    const columns = {
      name: this.nameBox.value.trim(),
      description: this.descriptionBox.value,
      picture: this.picture,
      acceptance: this.acceptance.box.checked ? ('Yes' as const) : ('No' as const),
    };
    // Compares with the members of the stored circle, which are none for a new one, although its
    // form already starts with the user.
    const members = this.findMemberChange(this.circle?.MEMBERS ?? []);
    await saveCircle(this.circle?.CIRCLE_ID ?? '', columns, members, this.reference);
    this.onSaved();
  }
}
