import { readAnsweredTransaction, writeRow, type ActionInfoBean, type TransactionRow } from '../../contract/index.ts';
import { askSuite, SuiteFailure } from '../../net/index.ts';
import { writeServiceHeader } from '../../objects/index.ts';
import type { OpenTransaction } from './open-transaction.ts';

/** Runs an action of an open form on the server: first it offers rows, then it adds the chosen ones to the form. */
export class ContainerServiceHandler {
  constructor(
    private readonly transaction: OpenTransaction,
    private readonly action: ActionInfoBean,
  ) {}

  /** Rows to choose from; none when the server has nothing to offer. */
  async getServiceHandlerData(): Promise<TransactionRow[]> {
    const { data, mode, pages } = this.transaction;
    const { formNo } = pages.current;
    const parameters = { UPDATE_FLAG: mode === 'A' ? 'A' : 'E', FORM_NO: formNo };
    // The server may offer what suits the entries that it has not got yet.
    const text = await this.ask('USER_ACTION', data.getOwnRows(formNo), parameters);
    return text.trim() === 'false' ? [] : readAnsweredTransaction(text).rows;
  }

  /** Sends the chosen rows. The server answers with the rows of the whole form, which replace those at hand. */
  async setData(rows: TransactionRow[]): Promise<void> {
    const changedRows = await this.addRows(rows).catch((error) => {
      // The server may have added the rows. Another try would add them twice.
      if (!(error instanceof SuiteFailure) || error.reason !== 'errors') this.transaction.server.abandonRequest();
      throw error;
    });
    // An answer without rows says that nothing has changed. It does not empty the form.
    if (changedRows.length) this.transaction.rows.replace(changedRows);
  }

  private async addRows(rows: readonly TransactionRow[]): Promise<TransactionRow[]> {
    const text = await this.ask('USER_ACTION_SET_DATA', rows);
    return text.trim() === 'false' ? [] : readAnsweredTransaction(text).rows;
  }

  private async ask(
    ACTION: string,
    rows: readonly TransactionRow[],
    more: Record<string, string | number> = {},
  ): Promise<string> {
    const { action, transaction } = this;
    const { objName, key, mode, server, pages } = transaction;
    await server.ensureUpToDate();
    const header = writeServiceHeader(objName, action, pages.current.domId || 1, mode === 'A' ? 'ADD' : 'EDIT');
    const details = rows.map((row) => writeRow(row)).join('');
    return askSuite({
      servlet: 'WebQXTRequestHandlerServlet',
      method: 'POST',
      parameters: {
        ACTION,
        ...more,
        PAGE_CONTEXT: 1,
        OBJ_NAME: objName,
        SERVICE_HANDLER: action.serviceHandler,
        EVENT_CODE: action.serviceCodeCData,
        COMP_TYPE: action.cmpType,
        COMP_NAME: action.cmpName,
        METHOD_NAME: action.metName,
        REF_ID: key,
        EDITOR_ID: server.editorId,
        CHG_STR: `<?xml version='1.0' encoding='utf-8'?><Root>${header}${details}</Root>`,
        INTERFACE: 'MOBILE',
      },
    });
  }
}
