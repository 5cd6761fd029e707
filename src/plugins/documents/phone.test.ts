/*
 * Feeds a made-up phone message to the class under test, and checks how its text is split into id,
 * name and types.
 */
import { expect, test } from 'vitest';
import type { DocumentEntry } from '../../contract/index.ts';
import { Phone } from './phone.ts';
import type { RecordDocuments } from './record-documents.ts';

test.each([
  ['holds the separator', 'PHOTO~1.PNG', 'PNG'],
  ['only looks like a file type', 'pdf', ''],
])('a document whose name %s keeps its name and has the right types', async (_, name, fileType) => {
  // For PHOTO~1.PNG the text after the XML holds three separators; the first and the last enclose
  // the name.
  const news = `<Document><ID Document_Id="D7"><Name>x</Name></ID></Document>~${name}~Delivery note`;
  // The message arrives while the listener is still being registered.
  const surroundings = { listenToPhone: (receive: (text: string) => void) => (receive(news), () => {}) };
  const documents = { surroundings, ask: async () => 'sent' } as unknown as RecordDocuments;
  const received: DocumentEntry[] = [];
  await new Phone(documents, 'Delivery note').requestPicture((document) => received.push(document));
  expect(received).toMatchObject([{ id: 'D7', name, fileType, docType: 'Delivery note' }]);
});
