/**
 * Messages that the server pushes to an open page. The page opens a web socket at
 * `/tarvex/sessionpushnotification/ROOM`, where the room is the code of the signed-in user. The server refuses all
 * other users. Each frame is a JSON object of a `type` and its `data`. The page keeps the line open by "{}" every
 * minute.
 *
 * Settled: the server does not store messages for a page without a socket. When the page is connected again, code that
 * waits for a message asks the server for the news itself.
 *
 * The app itself ignores the types without an explanation; page scripts may use them.
 */
export const pushTypes = [
  'DEFAULT',
  'DATA_MODEL',
  /** A process has ended: see `processes.ts`. */
  'SUMMARY',
  'UPLOAD_UTILITY_STATUS',
  /** News of groups and circles. */
  'GROUP_POST',
  /** A file that another page of the user has sent: its XML answer, file name and attachment type, joined by "~". */
  'UPLOAD_DELEGATE',
] as const;
export type PushType = (typeof pushTypes)[number];

export const pushPath = '/tarvex/sessionpushnotification/';

export const writePush = (type: PushType, data: unknown): string => JSON.stringify({ type, data });
