import { Events } from '../../base/index.ts';

/** Tells under which id the server has a document that waited on the device. */
export const sentFiles = new Events<{ sent: { localId: string; docId: string } }>();
