import { VeltoConstants } from '../../base/index.ts';
import {
  postObject,
  socialServlet,
  writeCircleDetails,
  type CircleEntry,
  type MemberChange,
} from '../../contract/index.ts';
import { change, listOf } from './ask.ts';

/** The user's own list of people and circles. */
export const listCircle = () =>
  listOf('MY_CIRCLE', socialServlet, { action: 'GET_CIRCLE' }, ({ CIRCLE }: { CIRCLE: CircleEntry[] }) => CIRCLE);

export interface CircleColumns {
  name: string;
  description: string;
  picture: string;
  acceptance: 'Yes' | 'No';
}

/** Makes a circle, or changes the one with the given id. The reference prevents a second circle if it is sent twice. */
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
  const told = { CIRCLE_DETAILS: details, ACCEPT_OPT: acceptance, randomStr: reference };
  if (circleId) await change('UPDATE_CIRCLE', { ...told, CIRCLE_ID: circleId, CIRCLE_NAME: name });
  else await change('ADD_CIRCLE', { ...told, OBJ_NAME: postObject.objName });
}

/** The user's own list of people and circles is the circle that bears his code. */
export async function changeOwnCircle(members: MemberChange): Promise<void> {
  const { userId } = VeltoConstants;
  await change('UPDATE_CIRCLE', {
    CIRCLE_DETAILS: writeCircleDetails(userId, {}, members),
    ACCEPT_OPT: 'Yes',
    CIRCLE_ID: userId,
  });
}
