/*
 * Reads the user's groups and their members, tells whether the user may post in a group, and lets
 * the user leave one. Both lists come from `cachedList`, and each call builds a new answer, so
 * callers share no loaded list.
 */
import { checkNull, VeltoConstants } from '../../base/index.ts';
import {
  completeRecord,
  groupServlet,
  writeGroupDetails,
  type Entity,
  type GroupMember,
  type VeltoCollabDataWrapper,
} from '../../contract/index.ts';
import { sendChange, cachedList, hasRecord, listOf } from './ask.ts';
import { newReference } from './discussion.ts';
import { isMe } from './user.ts';

/**
 * The empty `postAllowTo` lets nobody post, because `mayPost` then ends at `isMe('')`, which is
 * false.
 */
const blankGroup: VeltoCollabDataWrapper = {
  groupId: '',
  groupName: '',
  description: '',
  imageDocId: '',
  groupOwner: '',
  groupModerator: '',
  isAttachMandatory: 'N',
  isAutoDownload: 'N',
  postAllowTo: '',
  isApprove: 'N',
  groupStatus: 'Active',
};

/** The groups that the user belongs to. */
export const listGroups = () =>
  cachedList('COLLAB_GROUPS', groupServlet, {}, ({ GROUPS }: { GROUPS?: VeltoCollabDataWrapper[] }) =>
    completeRecord([blankGroup], GROUPS),
  );

export const askMembers = (groupId: string): Promise<readonly GroupMember[]> => {
  const question = { ACTION: 'GET_GROUP_MEMBERS', GROUP_ID: groupId };
  const read = ({ MEMBERS }: { MEMBERS?: GroupMember[] }) =>
    listOf(MEMBERS).map((member) => ({ ...member, MEMBER_ID: checkNull(member.MEMBER_ID) }));
  // The group's id is part of the name, which keeps the device's copies of different groups apart.
  return cachedList(`COLLAB_MEMBERS_${groupId}`, groupServlet, question, read).get();
};

/** The signed-in user. Entities are users ("U"), groups ("G") and circles ("C"). */
export const me = (): Entity => ({
  name: VeltoConstants.userName || VeltoConstants.userId,
  id: VeltoConstants.userId,
  kind: 'U',
});

/** Whether the signed-in user may post in a group. "A" lets everyone post, "O" its owner, "M" its moderator. */
export function mayPost({ postAllowTo, groupOwner, groupModerator, groupStatus }: VeltoCollabDataWrapper): boolean {
  // Comes first, so that not even the owner can post in an inactive group.
  if (groupStatus === 'Inactive') return false;
  return postAllowTo === 'A' || isMe({ O: groupOwner, M: groupModerator }[postAllowTo] ?? '');
}

export function leaveGroup({ groupId, groupName, isApprove }: VeltoCollabDataWrapper): Promise<string> {
  const parameters = {
    GROUP_ID: groupId,
    GRP_NAME: groupName,
    ACCEPT_OPT: isApprove === 'N' ? 'No' : 'Yes',
    randomStr: newReference(),
    GROUP_DETAILS: writeGroupDetails({}, { added: [], removed: [me()] }),
  };
  // After a lost answer, the user has left if the reloaded list lacks the group. `hasRecord`
  // throws if that list cannot be loaded, so a silent server does not count as success.
  return sendChange(
    'UPDATE_GROUP',
    parameters,
    async () => !(await hasRecord(listGroups(), (group) => group.groupId === groupId)),
  );
}
