import { VeltoConstants } from '../../base/index.ts';
import {
  postObject,
  socialServlet,
  writeCircleDetails,
  type CircleEntry,
  type MemberChange,
} from '../../contract/index.ts';
import { sendChange, cachedList, listOf, lookForNew } from './ask.ts';
import { newReference } from './discussion.ts';

/** The user's own list of people and circles. People come without members. */
export const listCircle = () =>
  cachedList('MY_CIRCLE', socialServlet, { action: 'GET_CIRCLE' }, ({ CIRCLE }: { CIRCLE?: CircleEntry[] }) =>
    listOf(CIRCLE).map((entry) => ({ ...entry, MEMBERS: listOf(entry.MEMBERS) })),
  );

export interface CircleColumns {
  name: string;
  description: string;
  picture: string;
  acceptance: 'Yes' | 'No';
}

/**
 * Changes a circle, or creates one if the id is empty. The reference prevents a second circle when the request is sent
 * again.
 */
export async function saveCircle(
  circleId: string,
  { name, description, picture, acceptance }: CircleColumns,
  members: MemberChange,
  reference: string,
): Promise<void> {
  const columns = {
    circle_name: name,
    circle_descr: description,
    doc_id: picture,
    circle_type: 'C',
    accept_opt: acceptance.slice(0, 1),
  };
  const details = writeCircleDetails(circleId, columns, members);
  const parameters = { CIRCLE_DETAILS: details, ACCEPT_OPT: acceptance, randomStr: reference };
  if (circleId) {
    await sendChange('UPDATE_CIRCLE', { ...parameters, CIRCLE_ID: circleId, CIRCLE_NAME: name }, 'repeat');
    return;
  }
  const look = await lookForNew(
    listCircle(),
    ({ CIRCLE_ID }) => CIRCLE_ID,
    ({ CIRCLE_NAME }) => CIRCLE_NAME === name,
  );
  await sendChange('ADD_CIRCLE', { ...parameters, OBJ_NAME: postObject.objName }, look);
}

/** Changes the user's own list of people and circles. The server keeps it as a circle whose id is the user's code. */
export async function changeOwnCircle(members: MemberChange): Promise<void> {
  const { userId } = VeltoConstants;
  const parameters = {
    CIRCLE_DETAILS: writeCircleDetails(userId, {}, members),
    ACCEPT_OPT: 'Yes',
    CIRCLE_ID: userId,
    CIRCLE_NAME: '',
    randomStr: newReference(),
  };
  await sendChange('UPDATE_CIRCLE', parameters, 'repeat');
}
