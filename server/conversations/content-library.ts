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
  listLibrary,
  listObjects,
  listTransactions,
  pin,
  searchTransactions,
} from '../company/content-library.ts';
import { findObject, may } from '../company/index.ts';
import { libraryFiles } from '../company/library-files.ts';
import { answerOnce } from '../once.ts';
import type { Call, Conversation, Reply, Session } from '../suite.ts';

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

type Asked = Call & { session: Session };
const at = (name: string, answer: (call: Asked) => unknown): Conversation => ({
  path: contentLibraryPath + name,
  answer: async (call) => json(await answer(call)),
});

const gone: ContentResult = { status: 'failure', error: 'This document is no longer in the library.' };

/** Changes a document that is still there. */
const changing = (change: (docId: string, call: Asked, body: Record<string, unknown>) => void) => (call: Asked) => {
  const body = JSON.parse(call.body) as Record<string, unknown>;
  const docId = String(body.docId);
  if (!findInLibrary(call.suite.company, docId)) return gone;
  change(docId, call, body);
  return { status: 'success' } satisfies ContentResult;
};

function findLink({ suite, session, get }: Asked): LinkAnswer {
  const object = findObject(suite.company, get('objName'));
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
  at(
    'pin',
    changing((docId, { suite, session }, { pinned }) => pin(suite.company, session.user, docId, pinned === 'Y')),
  ),
  at(
    'deactivate',
    changing((docId, { suite }) => deactivate(suite.company, docId)),
  ),
  at('objects', ({ suite, session, get }) => {
    const document = findInLibrary(suite.company, get('docId'));
    return document ? listObjects(suite.company, session.user, document) : [];
  }),
  at('transactions', ({ suite, get }) => {
    const document = findInLibrary(suite.company, get('docId'));
    return document ? listTransactions(suite.company, document, get('refSer')) : [];
  }),
  at('search', ({ suite, get }) => searchTransactions(suite.company, get('refSer'), get('text'))),
  at('link', findLink),
  at('transaction', ({ suite, get }): TransactionDetail => {
    const detail = findTransaction(suite.company, get('refSer'), get('tranId'));
    return detail ? { result: 'success', detail } : { result: 'failure', error: 'The transaction is not there.' };
  }),
  {
    path: `${contentLibraryPath}association`,
    answer: (call) =>
      answerOnce(call, () => {
        const error = associate(call.suite.company, JSON.parse(call.body) as AssociationChange);
        return json(error ? { status: 'failure', error } : { status: 'success' });
      }),
  },
  {
    path: documentServlet,
    action: 'LIBRARY_DOCUMENTS',
    async answer({ suite, get }) {
      const types = get('FILE_TYPES').toUpperCase();
      const typeOf = (name: string) => `'${name.slice(name.lastIndexOf('.') + 1).toUpperCase()}'`;
      const documents = await listLibrary(suite.company);
      return json(documents.filter(({ name }) => !types || types.split(',').includes(typeOf(name))));
    },
  },
  // The values that were extracted from each document.
  ...libraryFiles.map(({ id, extracted = {} }): Conversation => ({
    path: `extractedFiles/${id}/${id}.json`,
    answer: () => json(extracted),
  })),
];
