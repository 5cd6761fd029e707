import { buildQueryString, dummyInt } from '../../base/index.ts';
import { readTransaction, writeRow, type ActionInfoBean, type TransactionRow } from '../../contract/index.ts';
import { h, VeltoPopupPanel } from '../../kit/index.ts';
import { textOf, VeltoRequestBuilder } from '../../net/index.ts';
import { writeServiceHeader, type ObjDetails } from '../../objects/index.ts';
import { drawRowTitle } from '../lines/row-title.ts';
import type { EditorSession } from './session.ts';

/** Runs an action of an open form on the server, in two steps: it offers rows, and takes in those that were chosen. */
export class ContainerServiceHandler {
  constructor(
    private readonly session: EditorSession,
    private readonly action: ActionInfoBean,
  ) {}

  /** Rows to choose from; none when the server has nothing to offer. */
  async getServiceHandlerData(): Promise<TransactionRow[]> {
    const { mode, place } = this.session;
    const text = await this.ask('USER_ACTION', '', {
      UPDATE_FLAG: mode === 'A' ? 'A' : 'E',
      FORM_NO: String(place.formNo),
    });
    return text.trim() === 'false' ? [] : readTransaction(text).rows;
  }

  /** The form with the chosen rows in it takes the place of the one at hand. */
  async setData(rows: TransactionRow[]): Promise<void> {
    const text = await this.ask('USER_ACTION_SET_DATA', rows.map((row) => writeRow(row)).join(''));
    if (text.trim() !== 'false') this.session.replaceForm(text);
  }

  private async ask(ACTION: string, rows: string, more: Record<string, string> = {}): Promise<string> {
    const { action, session } = this;
    const { objName, editorId, key, place } = session;
    const header = writeServiceHeader(objName, action, place.domId || 1);
    const data = buildQueryString(
      Object.entries({
        ACTION,
        ...more,
        PAGE_CONTEXT: '1',
        OBJ_NAME: objName,
        SERVICE_HANDLER: action.serviceHandler,
        EVENT_CODE: action.serviceCodeCData,
        COMP_TYPE: action.cmpType,
        COMP_NAME: action.cmpName,
        METHOD_NAME: action.metName,
        REF_ID: key,
        EDITOR_ID: editorId,
        CHG_STR: `<?xml version='1.0' encoding='utf-8'?><Root>${header}${rows}</Root>`,
        INTERFACE: 'MOBILE',
        dummyInt: dummyInt(),
      }),
    );
    return textOf(await new VeltoRequestBuilder('POST', '/tarvex/WebQXTRequestHandlerServlet').sendDataRequest(data));
  }
}

/** Lets the user choose among rows. Resolves to none when he chooses none. */
export function chooseRows(title: string, rows: TransactionRow[], details: ObjDetails): Promise<TransactionRow[]> {
  return new Promise((resolve) => {
    const popup = new VeltoPopupPanel(true, false, '', true);
    popup.container.classList.add('editor-offer');
    const boxes = rows.map(() => h('input', { type: 'checkbox', checked: true }));
    let chosen: TransactionRow[] = [];
    const done = () => {
      chosen = rows.filter((_, index) => boxes[index]!.checked);
      popup.hide();
    };
    popup.setContent(
      h(
        'div',
        {},
        h('h2', {}, title),
        ...rows.map((row, index) => h('label', {}, boxes[index]!, drawRowTitle(details, row).element)),
        h('button', { type: 'button', class: 'doneButtonIcon icon-tick', 'aria-label': 'Done', onclick: done }, 'Done'),
      ),
    );
    popup.events.on('hide', () => resolve(chosen));
    popup.show();
  });
}
