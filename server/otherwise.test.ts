/*
 * Checks that the contract's readers take the same meaning from an answer and from its form by
 * `writeOtherwise`. The first table asks a suite directly, rewrites its answer and compares what
 * the reader makes of both texts. The later tests pass single bodies through `rewritten`, to cover
 * documents inside plain texts, column values and errors. `textOf` decodes both forms, so that
 * encoding and byte order mark do not count as differences.
 */
import { expect, test } from 'vitest';
import {
  calendarServlet,
  documentServlet,
  errorAnswer,
  notificationServlet,
  parseRecords,
  passwordDigest,
  readAnsweredTransaction,
  readApplicationGroups,
  readCalendar,
  readCalendarActions,
  readCalendarDefinition,
  readDashboardPages,
  readDataModelDetails,
  readDataModelLog,
  readDocuments,
  readEntities,
  readErrors,
  readFavourites,
  readFeedRows,
  readFeedSettings,
  readFinishAnswer,
  readFlow,
  readFormLayout,
  readInbox,
  readItemChangeFields,
  readMenu,
  readMenuInfo,
  readNotifications,
  readObjectDetails,
  readPophelpAnswer,
  readPophelpInfo,
  readRecordTags,
  readReportArguments,
  readServerInfo,
  readSignInAnswer,
  readSites,
  readTopSearches,
  readTransaction,
  readVerifiedUser,
  readVisitMap,
  readWeighingSettings,
  socialServlet,
  tellsSessionEnd,
  visitMapServlet,
  writeProcessEnd,
  writeVerifiedUser,
} from '../src/contract/index.ts';
import { createSuite, type SuiteAnswer } from './index.ts';
import { writeOtherwise } from './otherwise.ts';

const general = 'WEBQXTRIARequestHandlerServlet';
const wizard = 'RIAWizardHandlerServlet';

/** Text of an answer as the page reads it: without a byte order mark. */
const textOf = ({ body, type }: SuiteAnswer) =>
  new TextDecoder(type.includes('8859') ? 'latin1' : 'utf-8').decode(
    typeof body === 'string' ? new TextEncoder().encode(body) : body,
  );

const orders = 'OBJ_NAME=sales_order';

// A row's request must succeed for MAYA in a newly created company, since an error document fails
// the test.
test.each<[servlet: string, parameters: string, read: (text: string) => unknown]>([
  ['WelcomeMsgServlet', 'action=GET_SERVER_INFO', readServerInfo],
  ['AuthenticateServlet', `action=MVLOGIN&USER=MAYA&PASSWORD=${passwordDigest('welcome')}`, readSignInAnswer],
  ['WebQXTAuthenticateServlet', 'ACTION=GET_SITES&userId=MAYA', readSites],
  ['MVeltoFavouriteServlet', 'ACTION=FAVOURITE&APPL_NAME=SFA', readFavourites],
  [wizard, 'ACTION=EXPLORER&APPL_NAME=SFA', readMenu],
  [general, 'ACTION=GET_APPL_MST_INFO', readApplicationGroups],
  [general, `ACTION=OBJ_QXT2MENU_DETAILS&${orders}`, (text) => readMenuInfo(text, 'sales_order')],
  [general, `ACTION=OBJ_DETAILS&${orders}`, readObjectDetails],
  [general, `ACTION=XML_DATA_HDR_LIST&${orders}`, readFeedRows],
  [general, `ACTION=SEARCH_TOP&${orders}`, readTopSearches],
  [general, `ACTION=GET_TAG_DTL&USER_ID=MAYA&${orders}`, readFeedSettings],
  [general, 'ACTION=GET_ALL_TAG_DTL&USER_ID=MAYA', readRecordTags],
  [wizard, `ACTION=OBJ_POPHELPINFO_ALL&${orders}`, readPophelpInfo],
  [wizard, `ACTION=OBJ_ITEMCHANGE_DET&${orders}`, readItemChangeFields],
  [wizard, `ACTION=OBJ_METADATA&FORM_NO=2&${orders}`, readFormLayout],
  [wizard, `ACTION=AUTO_SEARCH_POPHELP&FIELD_NAME=CUST_CODE&FORM_NO=1&${orders}`, readPophelpAnswer],
  [wizard, `ACTION=FIRST_CALL&FORM_NO=1&EDITOR_ID=1&EDIT_FLAG=E&PKVLAUE=SO-1001:&${orders}`, readTransaction],
  [wizard, 'ACTION=GET_WEIGH_METADATA&mc_code=W1', readWeighingSettings],
  ['WebQXTSignAjaxDataServlet', 'ACTION=TABLE&ROLES=&SIGNSTATUS=U', readInbox],
  ['TransLinkDataServlet', 'OBJNAME=sales_order&REFSER=&REFID=SO-1001', readFlow],
  [
    'RIADataSyncServlet',
    'ACTION=DATAMODEL_LOG&APPL_NAME=SFA',
    (text) => readDataModelDetails(readDataModelLog(text)!.xml),
  ],
  [documentServlet, `ACTION=DOCUMENT_GET_DATA&REF_SER=S-ORD&REF_ID=SO-1001&${orders}`, readDocuments],
  [socialServlet, 'action=SEARCH_IN_UCG&filter=U,C,G', readEntities],
  [notificationServlet, 'action=GET_NOTIFICATION_LOG&OBJ_TYPE=N', readNotifications],
  ['StaticDashboardServlet', '', readDashboardPages],
  ['WebQXTRequestHandlerServlet', 'ACTION=XSD_METADATA&OBJ_NAME=customer_statement', readReportArguments],
  [calendarServlet, 'ACTION=GET_ACTIONS&calObjName=visit_calendar', readCalendarActions],
  [calendarServlet, 'ACTION=GET_BROW_DATA_DEF&calObjName=visit_calendar', readCalendarDefinition],
  [calendarServlet, 'ACTION=GET_DATA&calObjName=visit_calendar', (text) => readCalendar(text, 'dd/MM/yyyy')],
  [visitMapServlet, 'ACTION=GET_DATA&obj_name=visit_calendar', readVisitMap],
])('both handwritings of %s?%s mean the same', async (servlet, parameters, read) => {
  const suite = createSuite();
  // Skips `findFault`, which could answer a shortened query with status 400 and a plain text in
  // place of the document.
  suite.isStrict = false;
  const { id } = suite.startSession(
    suite.company.users.find(({ code }) => code === 'MAYA')!,
    'SFA',
    '',
  );
  // No trial is set, so the answer comes in its first form. Both texts derive from this one
  // answer, so values that change between requests cannot make them differ.
  const answer = await suite.answer({ method: 'GET', url: `/tarvex/${servlet}?${parameters}`, sessionId: id });
  const plain = textOf(answer);
  const other = textOf(writeOtherwise(answer));
  // An error document could also read the same in both forms, and the row would then pass without
  // testing its reader.
  expect(readErrors(plain)).toEqual([]);
  // `writeOtherwise` returns some answers unchanged, and comparing such a text with itself would
  // prove nothing.
  expect(other).not.toBe(plain);
  // The name of a look-up's field counts in any letter case.
  const written = (text: string) =>
    JSON.stringify(read(text)).replace(/(?<="fieldName":)"\w+"/g, (name) => name.toLowerCase());
  // `attributesOf` writes `FIELD_NAME` values in capitals, so both readings are put in small
  // letters before they are compared.
  expect(JSON.parse(written(other))).toEqual(JSON.parse(written(plain)));
});

const rewritten = (body: string) => textOf(writeOtherwise({ status: 200, type: 'text/plain; charset=utf-8', body }));

// In the first row, `slice(3)` cuts off the editor's id and its separator, `E1~`, which `rewrite`
// keeps in front of the document.
test.each([
  [
    writeProcessEnd('E1', '<Root><prv_tran_id>J-1</prv_tran_id></Root>'),
    (text: string) => readFinishAnswer(text.slice(3)).tranId,
  ],
  [
    writeVerifiedUser({ answer: '<Root><USER_CODE>MAYA</USER_CODE></Root>', userId: 'MAYA', digest: 'a1' }),
    (text: string) => readSignInAnswer(readVerifiedUser(text)!.answer),
  ],
])('both handwritings of %s mean the same', (answer, read) => {
  expect(rewritten(answer)).not.toBe(answer);
  expect(read(rewritten(answer))).toEqual(read(answer));
});

test('values and columns stay as they are', () => {
  // `0071` stays a text, because `String(Number('0071'))` is `71`. The number 7 becomes the text
  // `7`, the empty note becomes null, and a `~` inside a JSON document separates nothing.
  const json = '{"data":[{"CODE":"0071","NAME":" A~B ","AMOUNT":7,"NOTE":""}]}';
  // The outer object also gains the member `a_state`, so an exact comparison would fail.
  expect(JSON.parse(rewritten(json).trim())).toMatchObject({
    data: [{ CODE: '0071', NAME: ' A~B ', AMOUNT: '7', NOTE: null }],
  });
  expect(parseRecords(rewritten(json), ['AMOUNT'])).toMatchObject(JSON.parse(json) as object);
  // The rewritten form escapes the other kind of quote in `dbID` and has an escaped text in place
  // of the CDATA section. The empty column `c` gets the word `null`, since its letter code, 99, is
  // odd and `takesSecondForm` therefore holds.
  const xml = `<Root><Detail1 dbID="it's &quot;1&quot;"><a><![CDATA[ <b> & ]]></a><c></c></Detail1></Root>`;
  expect(readAnsweredTransaction(rewritten(xml)).rows).toEqual(readAnsweredTransaction(xml).rows);
});

test('errors are written otherwise, too', () => {
  const error = { message: 'No stock', description: 'Of pens', column: 'qty', type: 'X' };
  const text = rewritten(errorAnswer({ ...error, id: 'STOCK' }));
  expect(text).toContain("<error column_name='qty' type='X'>");
  // `STOCK` is not among `sessionCodes`, so `attributesOf` drops it and the reader gives an empty
  // `id`.
  expect(readErrors(text)).toMatchObject([{ ...error, id: '' }]);
  // The code of an ended session must survive the rewriting, since the page recognises the end by
  // it.
  expect(tellsSessionEnd(rewritten(errorAnswer({ id: 'SESSIONEXP' })))).toBe(true);
});
