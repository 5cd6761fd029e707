import { formatDate, openScreen, parseDate, VeltoGlobal } from '../../base/index.ts';
import { openInAppBrowser } from '../../bridges/index.ts';
import { MenuEntry } from '../../contract/index.ts';
import { suiteAddress } from '../../net/index.ts';
import { findEntry, loadObjDetails, type RecordReference } from '../../objects/index.ts';

/** Writes a value of a record's key for the suite's pages, where dates read "2027-01-01". */
function writeKeyValue(value: string): string {
  const text = value.trim();
  try {
    return /^\d{1,2}-[a-z]{3}-\d{4}$/i.test(text) ? formatDate(parseDate(text, 'dd-MMM-yyyy'), 'yyyy-MM-dd') : text;
  } catch {
    return text;
  }
}

/** Id by which the suite's pages know a transaction: "SO-1140~2027-01-01" for the key "SO-1140:01-Jan-2027:". */
export const transactionId = (key: string): string => key.replace(/:$/, '').split(':').map(writeKeyValue).join('~');

/** Opens the suite's own page with the comments on a transaction. */
export async function openRecordComments({ objName, key }: RecordReference): Promise<void> {
  const { refSeries = '' } = (await loadObjDetails(objName, { quiet: true })).object ?? {};
  const parameters = { OBJ_NAME: objName, TRAN_ID: transactionId(key), REF_SER: refSeries };
  const address = suiteAddress('webqxt/jsp/VeltoTransComments.jsp', parameters);
  if (VeltoGlobal.getInstance().deviceOS === 'iOS') return void openInAppBrowser(address, '');
  const { title } = await findEntry(objName);
  await openScreen('page', MenuEntry.of({ title, objName: address }));
}
