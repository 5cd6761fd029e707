import { perSession, whileBusy } from '../base/index.ts';
import { flowKey, flowServlet, readRowData, type RowValues } from '../contract/index.ts';
import { askSuite, tellFailure } from '../net/index.ts';
import { loadObjDetails } from '../objects/index.ts';
import { showRecordMenu } from './record-menu.ts';

/**
 * Values that were loaded in advance, by `flowKey`. They are used for one menu only, because the record may change
 * afterwards.
 */
const known = perSession(() => new Map<string, RowValues>());

/** Loads the values on which the actions of a page's records depend. */
export async function loadRowData(transactions: readonly { objName: string; refId: string }[]): Promise<void> {
  const listOf = (name: 'objName' | 'refId') => transactions.map((one) => `${one[name]}~~`).join('');
  const parameters = { ACTION: 'ROW_DATA', OBJNAMES: listOf('objName'), REFIDS: listOf('refId') };
  const question = { servlet: flowServlet, method: 'POST', parameters, quiet: true, isRepeatable: true } as const;
  for (const [key, values] of readRowData(await askSuite(question))) known().set(key, values);
}

/**
 * Opens the menu of a record that shows outside of its list, at a place of the window. `state` holds values that the
 * page itself has of the record, by column.
 */
export async function createObjActions(
  refId: string,
  objName: string,
  { left, top }: { left: number; top: number },
  state: RowValues = {},
): Promise<void> {
  const key = flowKey(objName, refId);
  try {
    const details = await whileBusy(async () => {
      if (!known().has(key)) await loadRowData([{ objName, refId }]);
      return loadObjDetails(objName, '', true);
    });
    const values = { ...known().get(key), ...state };
    known().delete(key);
    showRecordMenu({ details, key: refId, values }, left, top);
  } catch (error) {
    tellFailure(error, 'Error while getting object details: ');
  }
}
