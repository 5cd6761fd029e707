import { checkNull, VeltoConstants } from '../../base/index.ts';
import {
  groupServlet,
  writeGroupDetails,
  type Entity,
  type GroupMember,
  type MemberChange,
  type VeltoCollabDataWrapper,
} from '../../contract/index.ts';
import { change, listOf } from './ask.ts';

/** The groups that the user belongs to. */
export const listGroups = () =>
  listOf('COLLAB_GROUPS', groupServlet, {}, ({ GROUPS }: { GROUPS: VeltoCollabDataWrapper[] }) =>
    GROUPS.map((group) => ({ ...group, description: checkNull(group.description) })),
  );

export const askMembers = (groupId: string): Promise<readonly GroupMember[]> => {
  const question = { ACTION: 'GET_GROUP_MEMBERS', GROUP_ID: groupId };
  const read = ({ MEMBERS }: { MEMBERS: GroupMember[] }) => MEMBERS;
  return listOf(`COLLAB_MEMBERS_${groupId}`, groupServlet, question, read).get();
};

/** The suite names people by their user code or by their employee code. */
export const isMe = (code: string): boolean =>
  checkNull(code) !== '' && [VeltoConstants.userId, VeltoConstants.employeeCode].includes(checkNull(code));

export const me = (): Entity => ({
  name: VeltoConstants.userName || VeltoConstants.userId,
  id: VeltoConstants.userId,
  kind: 'U',
});

/** Whether the signed-in user may post in a group. */
export function mayPost({ postAllowTo, groupOwner, groupModerator, groupStatus }: VeltoCollabDataWrapper): boolean {
  if (groupStatus === 'Inactive') return false;
  return postAllowTo === 'A' || isMe({ O: groupOwner, M: groupModerator }[postAllowTo] ?? '');
}

const onlyMembers = (members: MemberChange) => ({ GROUP_DETAILS: writeGroupDetails({}, members) });

export const leaveGroup = (groupId: string): Promise<string> =>
  change('UPDATE_GROUP', { GROUP_ID: groupId, ...onlyMembers({ added: [], removed: [me()] }) });
