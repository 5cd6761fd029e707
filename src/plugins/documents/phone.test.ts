import { expect, test } from 'vitest';
import type { DocumentEntry } from '../../contract/index.ts';
import { Phone } from './phone.ts';
import type { RecordDocuments } from './record-documents.ts';

test('a picture whose name holds the separator keeps its name and its document type', async () => {
  const news = '<Document><ID Document_Id="D7"><Name>x</Name></ID></Document>~PHOTO~1.PNG~Delivery note';
  const surroundings = { listenToPhone: (receive: (text: string) => void) => (receive(news), () => {}) };
  const documents = { surroundings, ask: async () => 'sent' } as unknown as RecordDocuments;
  const received: DocumentEntry[] = [];
  await new Phone(documents, 'Delivery note').requestPicture((document) => received.push(document));
  expect(received).toMatchObject([{ id: 'D7', name: 'PHOTO~1.PNG', fileType: 'PNG', docType: 'Delivery note' }]);
});
