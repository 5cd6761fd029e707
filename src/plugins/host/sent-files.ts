import { Events } from '../../base/index.ts';

/** Reports that a waiting file was sent, with the id that the server has given it. */
export const sentFiles = new Events<{ sent: { localId: string; docId: string } }>();
