import { Events } from '../../base/index.ts';

/** Reports the server's id for a document that waited on this device. */
export const sentFiles = new Events<{ sent: { localId: string; docId: string } }>();
