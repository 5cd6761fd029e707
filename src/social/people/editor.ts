import { isOpenElsewhere, markWorkClosed, markWorkOpen, whileBusy } from '../../base/index.ts';
import { postObject, type Entity, type MemberChange } from '../../contract/index.ts';
import { h, keepFingersOff } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import { defineDrafts, loadDrafts } from '../../offline/index.ts';
import { EntryPopup } from '../../widgets/index.ts';
import { throwIfOffline } from '../data/ask.ts';
import { newReference } from '../data/discussion.ts';
import { groupPicture } from './pictures.ts';
import { changesBetween, isSameEntity, type PeoplePicker } from './search.ts';

/** A group or circle as the server has it, or the values with which a new one begins. */
export interface EditorValues {
  /** Empty for a new one. */
  id?: string;
  name: string;
  description: string;
  /** Document id. */
  picture: string;
  members: Entity[];
}

/** A new or changed group or circle that is not saved yet. */
export interface EditorDraft {
  /** Values of the fields, in their order in the popup; null where the user has changed nothing. */
  fields: ({ value: string; checked: boolean } | null)[];
  /** Document id; undefined if the user has not changed the picture. */
  picture?: string;
  people: Entity[];
  /** The members before the user changed them. */
  membersBefore?: Entity[];
  /** Changes of the members that were sent, but that the server has not confirmed. */
  sentMembers?: MemberChange;
  reference: string;
}
type Kind = 'Group' | 'Circle';
/** Drafts by kind, and by id if the server has the group or circle. */
const drafts = defineDrafts<EditorDraft>('PEOPLE');
const subjectOf = (kind: Kind, id = '') => `${kind} ${id}`.trim();

/**
 * Finds the unsaved entries of a new group or circle, or of the one that has the id. Those that another page of the app
 * has open stay there.
 */
export async function findDraft(kind: Kind, id?: string): Promise<EditorDraft | undefined> {
  await loadDrafts();
  const subject = subjectOf(kind, id);
  const draft = drafts().get(subject);
  return draft && (await isOpenElsewhere(subject)) ? undefined : draft;
}

/** Applies the changes of a draft to the current members, because others may have changed these meanwhile. */
function changeMembers(members: Entity[], { people, membersBefore = [] }: EditorDraft): Entity[] {
  const { added, removed } = changesBetween(membersBefore, people);
  const others = members.filter((member) => !removed.some((one) => isSameEntity(one, member)));
  return [...others, ...changesBetween(others, added).added];
}

/** A row with a switch. */
export function createSwitch(label: string, isOn: boolean): { row: HTMLElement; box: HTMLInputElement } {
  const box = h('input', { type: 'checkbox', role: 'switch' });
  box.checked = isOn;
  return { row: h('label', { class: 'outertglHzPnl' }, h('span', {}, label), box), box };
}

/**
 * A popup that creates or changes a group or a circle. It closes when the server has saved it; until then entries stay.
 */
export abstract class PeopleEditor extends EntryPopup {
  protected readonly nameBox = h('input', { type: 'text', autocomplete: 'off', dir: 'auto' });
  protected readonly descriptionBox = h('textarea', { rows: 2, dir: 'auto' });
  protected picture: string;
  protected abstract readonly people: PeoplePicker;
  /** Reference of the save. If it is sent twice, the server still makes one group or circle. */
  protected readonly reference: string;
  private readonly pictureButton = h('button', { type: 'button', class: 'people-editor-picture' });
  /** Members with which the editor begins. */
  protected readonly startMembers: Entity[];
  private readonly subject: string;
  private startFields: EditorDraft['fields'] = [];
  private sentMembers: MemberChange;
  private readonly fault = h('p', { class: 'write-fault', role: 'alert' });
  private readonly tabs = h('div', { class: 'people-editor-tabs' });
  private readonly pages = h('div', { class: 'people-editor-pages' });
  private isSaving = false;

  constructor(
    title: string,
    private readonly kind: Kind,
    private readonly values: EditorValues,
    private readonly draft?: EditorDraft,
  ) {
    super(title);
    this.element.classList.add('people-editor');
    this.subject = subjectOf(kind, values.id);
    this.onDispose(() => markWorkClosed(this.subject));
    // Changes that the server has saved already do no harm when they are sent again. Newer ones must not be ignored.
    this.reference = (!values.id && draft?.reference) || newReference();
    this.sentMembers = draft?.sentMembers ?? { added: [], removed: [] };
    this.startMembers = draft ? changeMembers(values.members, draft) : values.members;
    this.guardEntries(Boolean(draft));
    this.element.addEventListener('input', () => {
      this.fault.textContent = '';
      this.keepDraft();
    });
    this.nameBox.value = values.name;
    this.descriptionBox.value = values.description;
    this.picture = draft?.picture ?? values.picture;
    this.pictureButton.addEventListener('click', () => void this.changePicture());
    this.drawPicture();
    this.element.append(this.tabs, this.fault, this.pages);
    const field = (label: string, box: HTMLElement) => h('label', { class: 'people-field' }, label, box);
    this.addPage(
      'Details',
      this.pictureButton,
      field(`${kind} Name`, this.nameBox),
      field(`${kind} Description`, this.descriptionBox),
    );
  }

  private get fields(): HTMLInputElement[] {
    return [...this.element.querySelectorAll<HTMLInputElement>('input, textarea, select')];
  }

  private keepDraft(): void {
    const { people, reference, sentMembers, startFields, subject, values } = this;
    const fields = this.readFields().map((field, index) => {
      const before = startFields[index];
      return field.value === before?.value && field.checked === before.checked ? null : field;
    });
    const picture = this.picture === values.picture ? undefined : this.picture;
    markWorkOpen(subject);
    const members = { people: people.chosen, membersBefore: values.members, sentMembers };
    drafts().set(subject, { fields, picture, ...members, reference });
  }

  /**
   * Returns the members that a save adds and removes. An earlier save may have arrived although its answer was lost, so
   * its changes that the user has undone since are taken back.
   */
  protected findMemberChange(before: readonly Entity[]): MemberChange {
    const { chosen } = this.people;
    const has = (entities: readonly Entity[]) => (one: Entity) => entities.some((other) => isSameEntity(one, other));
    const { added, removed } = this.people.changesSince(before);
    const takenBack = this.sentMembers.added.filter((one) => !has([...chosen, ...before])(one));
    const broughtBack = this.sentMembers.removed.filter((one) => has(chosen)(one) && !has(added)(one));
    const change = { added: [...added, ...broughtBack], removed: [...removed, ...takenBack] };
    const join = (one: readonly Entity[], other: readonly Entity[]) => [
      ...one,
      ...other.filter((each) => !has(one)(each)),
    ];
    this.sentMembers = {
      added: join(this.sentMembers.added, change.added),
      removed: join(this.sentMembers.removed, change.removed),
    };
    this.keepDraft();
    return change;
  }
  private readFields() {
    return this.fields.map(({ value, checked }) => ({ value, checked }));
  }

  protected override drop(): void {
    drafts().delete(this.subject);
    super.drop();
  }

  override show(): void {
    this.startFields = this.readFields();
    this.fields.forEach((field, index) => Object.assign(field, this.draft?.fields[index]));
    super.show();
    // The second tap of a double tap on the opening button would press a button here.
    keepFingersOff([...this.element.querySelectorAll('button')]);
  }

  /** Saves the entries. If one is missing or the server refuses, throws an error with a message for the user. */
  protected abstract save(): Promise<void>;

  protected addPage(name: string, ...parts: HTMLElement[]): void {
    const page = h('div', { hidden: this.pages.childElementCount > 0 }, ...parts);
    const tab = h('button', { type: 'button', 'aria-pressed': String(!page.hidden) }, name);
    tab.addEventListener('click', () => {
      for (const other of this.tabs.children) other.ariaPressed = String(other === tab);
      for (const other of this.pages.children) (other as HTMLElement).hidden = other !== page;
    });
    this.tabs.append(tab);
    this.pages.append(page);
  }

  private drawPicture(): void {
    this.pictureButton.replaceChildren(groupPicture(this.picture), this.picture ? 'Change picture' : 'Add a picture');
  }

  private async changePicture(): Promise<void> {
    this.fault.textContent = '';
    try {
      throwIfOffline();
      const { ContentPlugin } = await import('../../plugins/documents/index.ts');
      const plugin = new ContentPlugin();
      this.onDispose(() => plugin.dispose());
      const docType = `${this.kind} Image`;
      plugin.init({
        OBJ_NAME: postObject.objName,
        REF_SERIES: postObject.refSeries,
        REF_ID: `${this.kind.toUpperCase()}IMG`,
        DOC_TYPE: docType,
        SWIPE_NAVIGATION: false,
        CONTENT_TYPE: ['IMAGE'],
      });
      plugin.addHandler({
        onDone: ({ action, docId }) => {
          if (action === 'NONE' || docId.startsWith('#')) return;
          this.picture = action === 'DELETE' ? '' : docId;
          this.drawPicture();
          this.keepDraft();
        },
      });
      if (!this.picture) return void plugin.getAddUI();
      plugin.setPluginData({ fileName: `${docType}.png`, fileExt: 'png', fileType: 'I', docId: this.picture, docType });
      plugin.getEditUI();
    } catch (error) {
      this.fault.textContent = failureText(error);
    }
  }

  protected override submit(): boolean {
    void this.saveAndClose();
    return false;
  }

  private async saveAndClose(): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    this.fault.textContent = '';
    try {
      if (!this.nameBox.value.trim()) throw new Error(`${this.kind} Name should not be empty.`);
      await whileBusy(() => this.save());
      drafts().delete(this.subject);
      this.hide();
    } catch (error) {
      this.fault.textContent = failureText(error);
    } finally {
      this.isSaving = false;
    }
  }
}
