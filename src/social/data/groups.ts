import { checkNull, VeltoConstants } from '../../base/index.ts';
import {
  groupServlet,
  writeGroupDetails,
  type Entity,
  type GroupMember,
  type MemberChange,
  type VeltoCollabDataWrapper,
} from '../../contract/index.ts';
import { askList, change } from './ask.ts';

export async function askGroups(): Promise<VeltoCollabDataWrapper[]> {
  const { GROUPS } = await askList<{ GROUPS: VeltoCollabDataWrapper[] }>('COLLAB_GROUPS', groupServlet, {});
  return GROUPS.map((group) => ({ ...group, description: checkNull(group.description) }));
}

export const askMembers = async (groupId: string): Promise<GroupMember[]> => {
  const question = { ACTION: 'GET_GROUP_MEMBERS', GROUP_ID: groupId };
  return (await askList<{ MEMBERS: GroupMember[] }>(`COLLAB_MEMBERS_${groupId}`, groupServlet, question)).MEMBERS;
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
