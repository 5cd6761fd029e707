import { perSession, whileBusy } from '../base/index.ts';
import { flowKey, flowServlet, readRowData, type RowValues } from '../contract/index.ts';
import { askSuite, tellFailure } from '../net/index.ts';
import { loadObjDetails } from '../objects/index.ts';
import { showRecordMenu } from './record-menu.ts';

/**
 * Values that were loaded in advance, by `flowKey`. They are used for one menu only, because the record may change
 * afterwards.
 */
const preloadedValues = perSession(() => new Map<string, RowValues>());

/**
 * Loads in advance the values on which the actions of records depend, for all transactions of a flow page at once. Such
 * a page of the suite shows how transactions are linked: an order with its delivery and invoice.
 */
export async function loadRowData(transactions: readonly { objName: string; refId: string }[]): Promise<void> {
  // The server expects "~~" behind each value, also behind the last one.
  const listOf = (name: 'objName' | 'refId') => transactions.map((record) => `${record[name]}~~`).join('');
  const parameters = { ACTION: 'ROW_DATA', OBJNAMES: listOf('objName'), REFIDS: listOf('refId') };
  const question = { servlet: flowServlet, method: 'POST', parameters, quiet: true, isRepeatable: true } as const;
  for (const [key, values] of readRowData(await askSuite(question))) preloadedValues().set(key, values);
}

/**
 * Opens the menu of a record on a flow page or a chart, at a point of the window. `valuesOnPage` holds values of the
 * record by column, as the page shows them. They replace those of the server.
 */
export async function createObjActions(
  refId: string,
  objName: string,
  { left, top }: { left: number; top: number },
  valuesOnPage: RowValues = {},
): Promise<void> {
  const key = flowKey(objName, refId);
  try {
    const details = await whileBusy(async () => {
      if (!preloadedValues().has(key)) await loadRowData([{ objName, refId }]);
      return loadObjDetails(objName, { quiet: true });
    });
    const values = { ...preloadedValues().get(key), ...valuesOnPage };
    preloadedValues().delete(key);
    showRecordMenu({ details, key: refId, values }, left, top);
  } catch (error) {
    tellFailure(error, 'Error while getting object details: ');
  }
}
