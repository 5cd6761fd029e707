import { whileBusy } from '../../base/index.ts';
import { writeGroupDetails, type Entity, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { change } from '../data/ask.ts';
import { newReference } from '../data/discussion.ts';
import { askMembers, me } from '../data/groups.ts';
import { PeopleEditor, yesNo } from '../people/editor.ts';
import { PeoplePicker } from '../people/search.ts';

/** The people who may post, by the code in the group's record. */
const posters = { A: 'Everyone', O: 'The owner', M: 'The moderator' };

/** Makes a group, or changes one that the user owns. */
export class VeltoGroupPanel extends PeopleEditor {
  private readonly people: PeoplePicker;
  private readonly moderator = h('select', { 'aria-label': 'Moderator' });
  private readonly allowed: HTMLInputElement[];
  private readonly needsAnswer;
  private readonly withoutDocuments;
  private readonly download;
  private readonly active;
  /** Reference of the group. If it is sent twice, the server still makes one group. */
  private readonly reference = newReference();

  private constructor(
    private readonly group: VeltoCollabDataWrapper | null,
    private readonly before: Entity[],
    waiting: Set<string>,
    private readonly onSaved: () => void,
  ) {
    const { groupName: name = '', description = '', imageDocId: picture = '' } = group ?? {};
    super(group ? name : 'Create New Group', 'Group', { name, description, picture });
    const noteOf = ({ id }: Entity) => (waiting.has(id) ? 'Pending for approval' : '');
    const search = { title: 'Add User to your group...', kinds: ['U', 'C'] as const };
    this.people = this.add(new PeoplePicker(search, [me(), ...before], [me()], noteOf));
    this.addPage('Members', this.people.element);

    this.allowed = Object.entries(posters).map(([value, label]) => {
      const box = h('input', { type: 'radio', name: 'AllowPost', value, 'aria-label': label });
      box.checked = value === (group?.postAllowTo ?? 'A');
      return box;
    });
    const options = this.allowed.map((box) => h('label', {}, box, box.ariaLabel!));
    this.needsAnswer = yesNo('New members accept first', group?.isApprove !== 'N');
    this.withoutDocuments = yesNo('Posts without attachment', group?.isAttachMandatory !== 'Y');
    this.download = yesNo('Download attachments by themselves', group?.isAutoDownload !== 'N');
    this.active = yesNo('Active', group?.groupStatus !== 'Inactive');
    const settings = [this.needsAnswer, this.withoutDocuments, this.download, this.active];
    this.addPage(
      'Settings',
      h('label', { class: 'people-field' }, 'Moderator', this.moderator),
      h('fieldset', { class: 'people-options' }, h('legend', {}, 'Allow post'), ...options),
      ...settings.map(({ row }) => row),
    );
    this.moderator.addEventListener('pointerdown', () => this.offerModerators());
    this.moderator.addEventListener('focus', () => this.offerModerators());
    this.offerModerators(group?.groupModerator);
  }

  /** Opens the editor after the members have been loaded, because unknown members could not be changed. */
  static async edit(group: VeltoCollabDataWrapper | null, onSaved: () => void): Promise<void> {
    const told = group ? await whileBusy(() => askMembers(group.groupId)) : [];
    const members = told.map(({ MEMBER_NAME: name, MEMBER_ID: id, MEMBER_TYPE: kind }): Entity => ({ name, id, kind }));
    const waiting = told.filter(({ RESP_FLAG }) => RESP_FLAG !== 'A').map(({ MEMBER_ID }) => MEMBER_ID);
    const others = members.filter(({ id }) => id !== me().id);
    new VeltoGroupPanel(group, others, new Set(waiting), onSaved).show();
  }

  /** Any member may be the moderator. */
  private offerModerators(chosen = this.moderator.value): void {
    const people = this.people.chosen.filter(({ kind }) => kind === 'U');
    const options = people.map(({ id, name }) => h('option', { value: id }, name));
    this.moderator.replaceChildren(...options);
    this.moderator.value = people.some(({ id }) => id === chosen) ? chosen : me().id;
  }

  protected override async save(): Promise<void> {
    this.people.check();
    this.offerModerators();
    const flag = ({ box }: { box: HTMLInputElement }) => (box.checked ? 'Yes' : 'No');
    const name = this.nameBox.value.trim();
    const columns = {
      group_name: name,
      group_descr: this.descriptionBox.value,
      doc_id: this.picture,
      moderator: this.moderator.value,
      post_allow_to: this.allowed.find(({ checked }) => checked)!.value,
      accept_opt: flag(this.needsAnswer),
      attach_mandatory: this.withoutDocuments.box.checked ? 'No' : 'Yes',
      auto_download: flag(this.download),
      group_stat: this.active.box.checked ? 'Active' : 'Inactive',
    };
    const GROUP_DETAILS = writeGroupDetails(columns, this.people.changesSince([me(), ...this.before]));
    const details = { randomStr: this.reference, GROUP_DETAILS };
    const { groupId } = this.group ?? {};
    if (groupId) {
      const parameters = { GROUP_ID: groupId, GRP_NAME: name, ACCEPT_OPT: flag(this.needsAnswer) };
      await change('UPDATE_GROUP', { ...parameters, ...details });
    } else await change('CREATE_GROUP', details);
    this.onSaved();
  }
}
