/*
 * Edits one group in a popup with a page for members and a page for settings. The static edit
 * method is the only way in: it looks for a draft and loads the member records before the private
 * constructor runs, because the picker and the moderator list are filled from them. The moderators
 * offered follow the people picked, so that list is built again whenever it is used and once more
 * on saving. Saving gathers all the settings into one set of columns, sends it as an update or as
 * a creation, and then tells the caller through onSaved.
 */
import { whileBusy } from '../../base/index.ts';
import { writeGroupDetails, type Entity, type VeltoCollabDataWrapper } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { lookForNew, sendChange } from '../data/ask.ts';
import { askMembers, listGroups, me } from '../data/groups.ts';
import { PeopleEditor, createSwitch, findDraft, type EditorDraft } from '../people/editor.ts';
import { PeoplePicker } from '../people/search.ts';

/** Labels for those who may post, by the code in the group's record. */
const posterLabels = { A: 'Everyone', O: 'The owner', M: 'The moderator' };

/** A popup that creates a group, or changes one that the user owns. */
export class VeltoGroupPanel extends PeopleEditor {
  protected readonly people: PeoplePicker;
  private readonly moderator = h('select', { 'aria-label': 'Moderator' });
  private readonly posterBoxes: HTMLInputElement[];
  private readonly acceptSwitch;
  private readonly noDocumentSwitch;
  private readonly downloadSwitch;
  private readonly activeSwitch;

  private constructor(
    private readonly group: VeltoCollabDataWrapper | null,
    private readonly otherMembers: Entity[],
    pendingIds: Set<string>,
    private readonly onSaved: () => void,
    draft?: EditorDraft,
  ) {
    // For a new group all four fall back: the id stays undefined and the texts are empty.
    const { groupId: id, groupName: name = '', description = '', imageDocId: picture = '' } = group ?? {};
    const members = [me(), ...otherMembers];
    super(group ? name : 'Create New Group', 'Group', { id, name, description, picture, members }, draft);
    // Shown beside a member whose id is in pendingIds, that is, one who has not accepted yet.
    const noteOf = ({ id }: Entity) => (pendingIds.has(id) ? 'Pending for approval' : '');
    const search = { title: 'Add User to your group...', kinds: ['U', 'C'] as const };
    this.people = this.add(new PeoplePicker(search, this.startMembers, [me()], noteOf));
    this.addPage('Members', this.people.element);

    this.posterBoxes = Object.entries(posterLabels).map(([value, label]) => {
      const box = h('input', { type: 'radio', name: 'AllowPost', value, 'aria-label': label });
      // A new group, or a record without a value, starts with "A" for everyone, so that saving
      // finds a checked box.
      box.checked = value === (group?.postAllowTo ?? 'A');
      return box;
    });
    const options = this.posterBoxes.map((box) => h('label', {}, box, box.ariaLabel!));
    // Each switch is compared with the value that turns it off, so a missing value and a new group
    // leave it on. The second switch asks the reverse of its column: "Y" for mandatory attachments
    // shows as off, and save turns it round again.
    this.acceptSwitch = createSwitch('New members must accept first', group?.isApprove !== 'N');
    this.noDocumentSwitch = createSwitch('Allow posts without attachments', group?.isAttachMandatory !== 'Y');
    this.downloadSwitch = createSwitch('Download attachments automatically', group?.isAutoDownload !== 'N');
    this.activeSwitch = createSwitch('Active', group?.groupStatus !== 'Inactive');
    const settings = [this.acceptSwitch, this.noDocumentSwitch, this.downloadSwitch, this.activeSwitch];
    this.addPage(
      'Settings',
      h('label', { class: 'people-field' }, 'Moderator', this.moderator),
      h('fieldset', { class: 'people-options' }, h('legend', {}, 'Allow post'), ...options),
      ...settings.map(({ row }) => row),
    );
    // The members may have changed on the other page. Both events are needed, as the list can be
    // reached by touch or by keyboard.
    this.moderator.addEventListener('pointerdown', () => this.offerModerators());
    this.moderator.addEventListener('focus', () => this.offerModerators());
    this.offerModerators(group?.groupModerator);
  }

  /** Opens the editor, for a new group if there is none. The members are loaded first, so that they can be removed. */
  static async edit(group: VeltoCollabDataWrapper | null, onSaved: () => void): Promise<void> {
    // A new group has no id, so its draft is looked up with undefined.
    const draft = await findDraft('Group', group?.groupId);
    const records = group ? await whileBusy(() => askMembers(group.groupId)) : [];
    const members = records.map(({ MEMBER_NAME: name, MEMBER_ID: id, MEMBER_TYPE: kind }): Entity => ({
      name,
      id,
      kind,
    }));
    // "A": the member has accepted the invitation.
    const pending = records.filter(({ RESP_FLAG }) => RESP_FLAG !== 'A').map(({ MEMBER_ID }) => MEMBER_ID);
    // The constructor puts the user in front of the others, so a record of the user here would
    // appear twice.
    const others = members.filter(({ id }) => id !== me().id);
    new VeltoGroupPanel(group, others, new Set(pending), onSaved, draft).show();
  }

  /** Lists the current members as moderators. If the chosen one is no longer a member, the user becomes moderator. */
  private offerModerators(chosen = this.moderator.value): void {
    // The picker also takes people of kind "C", but only those of kind "U" can be moderators.
    const people = this.people.chosen.filter(({ kind }) => kind === 'U');
    const options = people.map(({ id, name }) => h('option', { value: id }, name));
    this.moderator.replaceChildren(...options);
    this.moderator.value = people.some(({ id }) => id === chosen) ? chosen : me().id;
  }

  /**
   * Order matters: an unpicked entry stops the saving before anything is sent, and the moderators
   * are then listed again, so that someone removed since the last listing is not sent as
   * moderator.
   */
  protected override async save(): Promise<void> {
    this.people.throwIfUnpicked();
    this.offerModerators();
    const flag = ({ box }: { box: HTMLInputElement }) => (box.checked ? 'Yes' : 'No');
    const name = this.nameBox.value.trim();
    const columns = {
      group_name: name,
      group_descr: this.descriptionBox.value,
      doc_id: this.picture,
      moderator: this.moderator.value,
      post_allow_to: this.posterBoxes.find(({ checked }) => checked)!.value,
      accept_opt: flag(this.acceptSwitch),
      attach_mandatory: this.noDocumentSwitch.box.checked ? 'No' : 'Yes',
      auto_download: flag(this.downloadSwitch),
      group_stat: this.activeSwitch.box.checked ? 'Active' : 'Inactive',
    };
    // The change is measured against the members that were loaded on opening, with the user put in
    // front as in the constructor.
    const GROUP_DETAILS = writeGroupDetails(columns, this.findMemberChange([me(), ...this.otherMembers]));
    const details = { randomStr: this.reference, GROUP_DETAILS };
    const { groupId } = this.group ?? {};
    if (groupId) {
      const parameters = { GROUP_ID: groupId, GRP_NAME: name, ACCEPT_OPT: flag(this.acceptSwitch) };
      await sendChange('UPDATE_GROUP', { ...parameters, ...details }, 'repeat');
    } else {
      // A new group has no id to be known by, so it is recognised by its trimmed name. This is
      // prepared before the creation is sent.
      const look = await lookForNew(
        listGroups(),
        (group) => group.groupId,
        (group) => group.groupName === name,
      );
      await sendChange('CREATE_GROUP', details, look);
    }
    // Reached only if the sending succeeded, since a rejection leaves the method earlier.
    this.onSaved();
  }
}
