import { checkNull, isWebPage, VeltoConstants, VeltoGlobal, type DynamicHashMap } from '../base/index.ts';
import { nativeShell } from '../bridges/index.ts';
import {
  readFieldParameters,
  readTransaction,
  splitKey,
  writeTransaction,
  type TransactionRow,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { isNetworkPoor, RequestStopped, type Answer, type OfflineRequest } from '../net/index.ts';
import { VeltoStorage } from '../storage/index.ts';
import { connectionPrefix } from './kept.ts';
import { findForm, findObject } from './object-details.ts';
import { findKept, writeOfflineDataToFile } from './save.ts';
import { joinForms, offlineStates, type MVeltoOffline } from './state.ts';

/** What the envelope of an editor's request tells of its step. */
interface Step {
  /** The editor's operation and the button that led to it, in small letters. */
  operation: string;
  action: string;
  /** Form that the answer is for. */
  formNo: number;
  /** Rows of the form that the user leaves; they are taken out when he has removed or deselected them. */
  rows: TransactionRow[];
  removes: boolean;
  storageKey: string;
  parentKey: string;
}

function readStep(envelope: DynamicHashMap): Step {
  const told = (name: string) => checkNull(envelope.get(name));
  const detailXml = told('DETAIL_XML');
  const request = new URLSearchParams(told('REQUEST_DATA'));
  const operation = told('METHOD_NAME').toLowerCase();
  return {
    operation,
    action: told('ACTION').toLowerCase(),
    formNo: Number(told('FORM_NO')),
    rows: detailXml ? readTransaction(`<Root>${detailXml}</Root>`).rows : readFieldParameters(request),
    removes: operation === 'removerequestdom' || request.get('ACTION') === 'DESELECT',
    storageKey: told('LOCAL_STORAGE_KEY'),
    parentKey: told('PK_COL_VAL'),
  };
}

const answerOf = (text: string): Answer => ({ status: 200, text });
const success = answerOf(
  '<Root><message>Success</message><statusCode></statusCode><descr></descr><trace></trace></Root>',
);

/** By choice of the user or for want of a network. */
export const isOffline = (): boolean => VeltoGlobal.getInstance().offline || nativeShell.connectionType() === 'none';

/** The server's answer; null when it cannot be reached, which the user need not hear, as the device answers too. */
async function askServer({ envelope }: OfflineRequest, send: () => Promise<Answer>): Promise<Answer | null> {
  if (isOffline() || (await isNetworkPoor())) return null;
  envelope.set('OFFLINE_ENABLED', 'false').set('IS_BACKGROUND_SYNC', 'true');
  try {
    const answer = await send();
    return answer.status === 200 && !isWebPage(answer.text) ? answer : null;
  } catch (error) {
    if (error instanceof RequestStopped && error.reason === 'network') return null;
    throw error;
  } finally {
    envelope.set('OFFLINE_ENABLED', 'true').delete('IS_BACKGROUND_SYNC');
  }
}

const isOf = (row: TransactionRow, columns: string, key: string): boolean => {
  const values = splitKey(key);
  return splitKey(columns).every((column, index) => row.values[column]?.trim() === values[index]?.trim());
};

/** What the server would have sent for a form: its last answer, with the rows that the editor has put in since. */
export function getFormDataOffline(state: MVeltoOffline, { formNo, parentKey }: Step, cached: string): string {
  const form = findForm(state.objName, formNo);
  const columns = parentKey ? (form?.parentKeyCol ?? '') : '';
  const kept = state.getRows(formNo).filter((row) => isOf(row, columns, parentKey));
  const { editFlag, rows: given } = cached ? readTransaction(cached) : { editFlag: '', rows: [] };
  const find = (rows: TransactionRow[], wanted: TransactionRow) =>
    rows.find((row) => row.formNo === wanted.formNo && row.domId === wanted.domId);

  const filled = kept.map((row) => {
    const blank = Object.keys(find(given, row)?.values ?? {}).map((name) => [name, '']);
    return { ...row, values: { ...Object.fromEntries(blank), ...row.values } };
  });
  // What the user has removed does not come back; what may still be selected stays on the list.
  const isNew = state.visit(`${formNo} ${parentKey}`);
  const others = given.filter((row) => (isNew || row.selected === 'N') && !find(kept, row));

  // A group "2:MP:6" shows the sub-forms 4 and 5 on the page of its first form.
  const [first = 0, , last = 0] = form?.formType.includes(':MP:') ? form.formType.split(':').map(Number) : [];
  for (let inner = first + 2; inner < last; inner++) others.push(...state.getRows(inner));

  const text = writeTransaction({ editFlag, rows: [...filled, ...others] });
  return findObject(state.objName)?.addDefaultData?.(text, formNo, joinForms(state.forms)) || text;
}

/** Rows that an editor shows are part of its transaction, but for those that wait to be selected. */
function takeIn(state: MVeltoOffline, answer: Answer): Answer {
  const isXml = answer.text.trimStart().startsWith('<');
  if (isXml) state.putRows(readTransaction(answer.text).rows.filter(({ selected }) => selected !== 'N'));
  return answer;
}

/**
 * Whether the transaction must go on with the server: leaving its first form, when another one of the same date waits.
 */
export async function checkOfflineIdExist(state: MVeltoOffline, { action, formNo, rows }: Step): Promise<boolean> {
  const date = rows[0]?.values.event_date;
  if (action !== 'next' || formNo !== 2 || !date) return false;
  const kept = await findKept(state.objName, date);
  return kept !== undefined && kept.offlineId !== state.offlineId;
}

async function readCached(storageKey: string): Promise<string> {
  if (!storageKey) return '';
  return (await VeltoStorage.getItem(connectionPrefix() + storageKey)) || VeltoStorage.getItem(storageKey);
}

/**
 * Carries the requests of an offline-enabled editor. The server answers while it can be reached, and the device keeps
 * the rows either way, so that the editor can go on without it at any step. A transaction always ends on the device: the
 * sync run sends it from there, under an id that the server takes only once.
 */
export async function offlineRoad(request: OfflineRequest, send: () => Promise<Answer>): Promise<Answer> {
  const step = readStep(request.envelope);
  const { operation, rows, removes, storageKey } = step;
  if (!operation) {
    const cached = isOffline() && (await readCached(storageKey));
    return cached ? answerOf(cached) : send();
  }
  const objName = VeltoConstants.currentObjName;
  const { current } = offlineStates;
  const state = current?.objName === objName ? current : offlineStates.open(objName);
  if (operation === 'endtransaction') {
    state.putRows(rows);
    await writeOfflineDataToFile(state).catch((error) => {
      // A new one that the device has no room for can still be sent at once.
      if (state.isKept || isOffline()) throw error;
    });
    return success;
  }

  const answer = state.hasLeftServer ? null : await askServer(request, send);
  if (!answer && (await checkOfflineIdExist(state, step))) {
    const question = 'Unable to establish connection with the server. Would you like to try again ?';
    if (await VeltoAlertBox.getInstance().showConfirm(question, 'Warning')) return offlineRoad(request, send);
    throw new RequestStopped('network');
  }
  // What the server has refused never gets here.
  if (removes) state.removeRows(rows);
  else state.putRows(rows);
  if (answer) return takeIn(state, answer);
  state.hasLeftServer = true;
  if (operation === 'removerequestdom') return success;
  return takeIn(state, answerOf(getFormDataOffline(state, step, await readCached(storageKey))));
}
