/*
 * Serves the library of documents: its contents, pinning and deactivating, the transactions that a
 * document can be associated with, and the files that can be added. `libraryConversation` puts a
 * name behind the common path and turns whatever its function returns into JSON. `changeDocument`
 * wraps the functions that change a document, so that they run only for one that is still in the
 * library. An association is saved through `answerOnce` instead.
 */
import {
  contentLibraryPath,
  contentLibrarySource,
  documentServlet,
  type AssociationChange,
  type ContentAnswer,
  type ContentResult,
  type LinkAnswer,
  type TransactionDetail,
} from '../../src/contract/index.ts';
import {
  associate,
  deactivate,
  findInLibrary,
  findTransaction,
  listContents,
  listAddable,
  listObjects,
  listTransactions,
  pin,
  searchTransactions,
} from '../company/content-library.ts';
import { findObject, may } from '../company/index.ts';
import { libraryFiles } from '../company/library-files.ts';
import { answerOnce } from '../once.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

const libraryConversation = (name: string, answer: (call: SessionCall) => unknown): Conversation => ({
  path: contentLibraryPath + name,
  // Waiting here lets the functions return either a plain value or a promise.
  answer: async (call) => json(await answer(call)),
});

const gone: ContentResult = { status: 'failure', error: 'This document is no longer in the library.' };

/** Answers a request that changes a document of the library, or refuses it if the document is gone. */
const changeDocument =
  (change: (docId: string, call: SessionCall, body: Record<string, unknown>) => void) => (call: SessionCall) => {
    // The parsed body is passed on, so that a change can read further fields from it, as pinning
    // does with `pinned`.
    const body = JSON.parse(call.body) as Record<string, unknown>;
    // An id sent as the number 7 is looked up as the text `7`.
    const docId = String(body.docId);
    if (!findInLibrary(call.suite.company, docId)) return gone;
    // What `change` returns is ignored: unless it throws, the request is answered with success.
    change(docId, call, body);
    return { status: 'success' } satisfies ContentResult;
  };

/** Link to a new record of an object, for instance an order that is entered from a document. */
function findLink({ suite, session, get }: SessionCall): LinkAnswer {
  const object = findObject(suite.company, get('objName'));
  // An unknown object is refused in the same way as a missing right `A`. Its title can't be named
  // then, so the message says `this`.
  if (!object || !may(object, session.user, 'A'))
    return { result: 'failure', error: `You may not add ${object?.title.toLowerCase() ?? 'this'}.` };
  return { result: 'success', link: { LinkType: '4', LinkTitle: `New: ${object.title}`, TargetObject: object.name } };
}

export const conversations: Conversation[] = [
  {
    path: contentLibrarySource,
    async answer({ suite, session }) {
      const userDocContents = await listContents(suite.company, session.user);
      return json({
        result: { status: 'success' },
        data: { userDocContents },
        user_rights: 'ADI',
      } satisfies ContentAnswer);
    },
  },
  libraryConversation(
    'pin',
    changeDocument((docId, { suite, session }, { pinned }) => pin(suite.company, session.user, docId, pinned === 'Y')),
  ),
  libraryConversation(
    'deactivate',
    changeDocument((docId, { suite }) => deactivate(suite.company, docId)),
  ),
  libraryConversation('objects', ({ suite, session, get }) => {
    // A missing document gives an empty list here and for `transactions`, not the failure in
    // `gone` that a change would get.
    const document = findInLibrary(suite.company, get('docId'));
    return document ? listObjects(suite.company, session.user, document) : [];
  }),
  libraryConversation('transactions', ({ suite, get }) => {
    const document = findInLibrary(suite.company, get('docId'));
    return document ? listTransactions(suite.company, document, get('refSer')) : [];
  }),
  libraryConversation('search', ({ suite, get }) => searchTransactions(suite.company, get('refSer'), get('text'))),
  libraryConversation('link', findLink),
  libraryConversation('transaction', ({ suite, get }): TransactionDetail => {
    const detail = findTransaction(suite.company, get('refSer'), get('tranId'));
    return detail ? { result: 'success', detail } : { result: 'failure', error: 'The transaction is not there.' };
  }),
  {
    path: `${contentLibraryPath}association`,
    answer: (call) =>
      answerOnce(call, () => {
        // `associate` reports a problem by returning its text, and an empty result means success.
        const error = associate(call.suite.company, JSON.parse(call.body) as AssociationChange);
        return json(error ? { status: 'failure', error } : { status: 'success' });
      }),
  },
  {
    path: documentServlet,
    action: 'LIBRARY_DOCUMENTS',
    async answer({ suite, get }) {
      const types = get('FILE_TYPES').toUpperCase();
      // The requested types carry quotation marks, so they are added here for the comparison:
      // `Offer.pdf` becomes `'PDF'`, which is found in `'PDF','DOCX'`. Without a dot `lastIndexOf`
      // gives -1, and the whole name counts as the type.
      const typeOf = (name: string) => `'${name.slice(name.lastIndexOf('.') + 1).toUpperCase()}'`;
      const documents = await listAddable(suite.company);
      // An empty FILE_TYPES lets each document through. The list is split at commas alone, so a
      // space after a comma would keep the type behind it from matching.
      return json(documents.filter(({ name }) => !types || types.split(',').includes(typeOf(name))));
    },
  },
  // Extracted values of each document.
  ...libraryFiles.map(({ id, extracted = {} }): Conversation => ({
    path: `extractedFiles/${id}/${id}.json`,
    // A document without extracted values is answered with an empty object.
    answer: () => json(extracted),
  })),
];
