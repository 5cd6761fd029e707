import {
  buildQueryString,
  checkNull,
  debugLog,
  dummyInt,
  DynamicHashMap,
  messageOf,
  VeltoConstants,
  VeltoGlobal,
} from '../../base/index.ts';
import { writeFieldParameters, writeRow, type FieldId, type TransactionRow } from '../../contract/index.ts';
import {
  getHostUrl,
  isNetworkPoor,
  plainRequest,
  textOf,
  VeltoRequestBuilder,
  type Answer,
  type TakeError,
} from '../../net/index.ts';
import { wizardServlet, type EditorKind, type FormDataMap, type ObjDetails } from '../../objects/index.ts';
import { connectionPrefix, isOffline, offlineStates, type MVeltoOffline } from '../../offline/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** A request of an open editor; `contract/editors.ts` tells what each action brings and answers. */
export interface Step {
  action: string;
  /** Form that the answer is for. */
  formNo: number;
  parameters?: Record<string, string>;
  /** Rows that go along as the fields of their form, or as one XML. */
  fields?: TransactionRow[];
  detail?: TransactionRow[];
  /** Rows that the device keeps of this step, where they are others. */
  kept?: TransactionRow[];
}

/** Who asks. */
export interface Asker {
  objName: string;
  editorId: string;
  details: ObjDetails;
  /** What the device holds of the transaction; null for one that is worked on with the server alone. */
  offline: MVeltoOffline | null;
  takeError: TakeError;
}

/** The editor's operations, as the offline road knows them. */
const operations: Record<string, string> = {
  FIRST_CALL: 'setRequestDom_FirstCall',
  DESELECT: 'removeRequestDom',
  finish: 'endTransaction',
};

/**
 * Key under which the answer for a form is kept on the device: the form names the parameters that tell answers apart.
 * Empty when it names none.
 */
function getRequestCacheKey(details: ObjDetails, formNo: number, parameters: URLSearchParams): string {
  const names = checkNull(details.getForm(formNo)?.storageKeyMetadata).split(',').map((name) => name.trim()).filter(Boolean); // prettier-ignore
  const values = names.filter((name) => parameters.has(name)).map((name) => `${parameters.get(name)}_`);
  return names.length ? `${details.objName}_${formNo}_${values.join('')}` : '';
}

/** What was chosen in one transaction is not chosen in the next. */
const withoutChoices = (answer: string) =>
  answer.replace(/selected\s*=\s*(["'])Y\1/g, "selected='N'").replace(/<selectbox>[^]*?<\/selectbox>/g, '');

const writeRows = (rows: TransactionRow[]) => `<Root>${rows.map((row) => writeRow(row)).join('')}</Root>`;

/** Device and page scripts know one editor: the one that is at hand. */
export function takeTheFloor({ objName, editorId, offline }: Asker): void {
  VeltoConstants.currentObjName = objName;
  VeltoGlobal.getInstance().editorIds.set(objName, editorId);
  if (offline) offlineStates.resume(offline);
}

/** The server's answer, or the device's. Rejects when there is none that can be read. */
export async function ask(asker: Asker, step: Step): Promise<string> {
  const { objName, editorId, details, offline } = asker;
  const { action, formNo, parameters = {}, fields = [], detail = [], kept = [...fields, ...detail] } = step;
  takeTheFloor(asker);
  const told = { OBJ_NAME: objName, FORM_NO: String(formNo), ACTION: action, EDITOR_ID: editorId, ...parameters };
  const data = buildQueryString([
    ...Object.entries({ ...told, ...(detail.length && { DETAIL_XML: writeRows(detail) }) }),
    ...fields.flatMap(writeFieldParameters),
  ]);
  const storageKey = offline && getRequestCacheKey(details, formNo, new URLSearchParams(data));
  const request = new VeltoRequestBuilder('POST', `${getHostUrl()}/tarvex/${wizardServlet}`);
  request.takeError = asker.takeError;
  // A finish may set off long work.
  request.isRepeatable = action !== 'finish';
  const answer = await request.sendMapRequest(
    DynamicHashMap.of<string | null>({
      REQUEST_DATA: data,
      LOCAL_STORAGE_KEY: storageKey,
      METHOD_NAME: operations[action] ?? 'snipAndSetRequestDom',
      ACTION: action,
      FORM_NO: String(formNo),
      PK_COL_VAL: parameters.PK_COL_VAL ?? null,
      // Rows that are only offered are no part of the transaction.
      DETAIL_XML: writeRows(kept.filter(({ selected }) => selected !== 'N')),
      OFFLINE_ENABLED: String(offline !== null),
    }),
  );
  const text = textOf(answer);
  if (!checkNull(text) || text.trim() === 'false') throw new Error('The server has refused this step.');
  if (storageKey && !offline.hasLeftServer)
    await VeltoStorage.setItem(connectionPrefix() + storageKey, withoutChoices(text));
  return text;
}

/** Asks the suite without telling that the app is busy: the user goes on meanwhile, or is told by who asks. */
export const post = (servlet: string, parameters: Record<string, string>, signal?: AbortSignal): Promise<Answer> =>
  plainRequest('POST', `${getHostUrl()}/tarvex/${servlet}`, {
    body: buildQueryString(Object.entries({ ...parameters, dummyInt: dummyInt() })),
    signal,
  });

/** Who asks with the rows as they stand. */
type Questioner = Asker & { kind: EditorKind; data: FormDataMap };

/** Tells the server of a changed field, with its row as `xml`. */
export function askItemChange(
  { objName, editorId, data, kind }: Questioner,
  { formNo, domId, name }: FieldId,
  xml: string,
  signal: AbortSignal,
): Promise<Answer> {
  const common = { OBJ_NAME: objName, FORM_NO: String(formNo), FIELD_NAME: name };
  const ofWizard = { ACTION: 'ITEM_CHANGE', EDITOR_ID: editorId, DETAIL_XML: xml, DOM_ID: String(domId) };
  if (kind !== 'process') return post(wizardServlet, { ...common, ...ofWizard }, signal);
  const ofProcess = { ACTION: 'post_item_change', EDITORID: editorId, DETAIL_DOM: xml, isGWTProcess: 'Y' };
  return post('WebQXTProcessServlet', { ...common, ...ofProcess, TRANS_DOM: data.getProcessXml(objName) }, signal);
}

/** Has the server get a record's attachments ready for the editor, so that they stay with it. Nobody waits for that. */
export async function populateAttachmentData({ objName, editorId, data }: Questioner, formNo: number): Promise<void> {
  await post('VeltoEditorHandlerServlet', {
    OBJ_NAME: objName,
    EDIT_FLAG: 'E',
    ACTION: 'POPULATE_ATTACHMENT_DATA',
    FORM_NO: String(formNo),
    XML_DATA: data.getFormXml(formNo),
    EDITOR_ID: editorId,
    CORE_MDL_ID: editorId,
  }).catch((error) => debugLog(`populateAttachment_Data: ${messageOf(error)}`));
}

/**
 * After work without it the server goes on from the rows that the device has. False when it cannot be reached yet; a
 * transaction that waits on the device stays there until it is finished.
 */
export async function createWizardStatefulObject(asker: Asker, rows: TransactionRow[]): Promise<boolean> {
  const { objName, editorId, details, offline } = asker;
  if (offline?.isInOfflineEdit || isOffline() || (await isNetworkPoor())) return false;
  try {
    const { status, text } = await post(wizardServlet, {
      OBJ_NAME: objName,
      FORM_NO: '1',
      EDITOR_ID: editorId,
      ACTION: 'CREATE_WIZARD_BEAN',
      ALL_FORM_XML: writeRows(rows),
      NO_OF_FORMS: String(details.forms.length),
    });
    return status === 200 && text.trim() === 'Success';
  } catch (error) {
    debugLog(`Exception inside VeltoWizardEditor createWizardStatefulObject ${messageOf(error)}`);
    return false;
  }
}
