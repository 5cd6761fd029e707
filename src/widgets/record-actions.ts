import { perSession, whileBusy } from '../base/index.ts';
import { flowKey, flowServlet, readRowData, type RowValues } from '../contract/index.ts';
import { askSuite, tellFailure } from '../net/index.ts';
import { loadObjDetails, objectNews } from '../objects/index.ts';
import { showRecordMenu } from './record-menu.ts';

/** Values of records that pages show outside of their lists, by `flowKey`. */
const known = perSession(() => {
  const rows = new Map<string, RowValues>();
  objectNews.on('saved', ({ objName, key }) => rows.delete(flowKey(objName, key)));
  return rows;
});

/** Gets the values that decide what can be done with a page's records. */
export async function loadRowData(transactions: readonly { objName: string; refId: string }[]): Promise<void> {
  const listOf = (name: 'objName' | 'refId') => transactions.map((one) => `${one[name]}~~`).join('');
  const parameters = { ACTION: 'ROW_DATA', OBJNAMES: listOf('objName'), REFIDS: listOf('refId') };
  const question = { servlet: flowServlet, method: 'POST', parameters, quiet: true, isRepeatable: true } as const;
  for (const [key, values] of readRowData(await askSuite(question))) known().set(key, values);
}

/**
 * Opens the menu of a record that shows outside of its list, at a place of the window. `state` holds what the page
 * itself tells of it, by column.
 */
export async function createObjActions(
  refId: string,
  objName: string,
  { left, top }: { left: number; top: number },
  state: RowValues = {},
): Promise<void> {
  try {
    const details = await whileBusy(async () => {
      if (!known().has(flowKey(objName, refId))) await loadRowData([{ objName, refId }]);
      return loadObjDetails(objName, '', true);
    });
    const values = { ...known().get(flowKey(objName, refId)), ...state };
    showRecordMenu({ details, key: refId, values }, left, top);
  } catch (error) {
    tellFailure(error, 'Error while getting object details: ');
  }
}
