/*
 * Shows rows in a modal popup as ticked boxes and returns the rows still ticked when Done is
 * pressed. The promise settles on the popup's hide event, so Done and a plain close share one way
 * out.
 */
import type { TransactionRow } from '../../contract/index.ts';
import { h, VeltoPopupPanel } from '../../kit/index.ts';
import type { ObjDetails } from '../../objects/index.ts';
import { compileRowTitle } from '../../widgets/index.ts';

/** Lets the user choose among rows. Resolves to none when he chooses none. */
export function chooseRows(title: string, rows: TransactionRow[], details: ObjDetails): Promise<TransactionRow[]> {
  return new Promise((resolve) => {
    // With a close button, and modal.
    const popup = new VeltoPopupPanel(true, false, '', true);
    popup.container.classList.add('editor-offer');
    // The first row's form decides how the rows' titles are drawn; an empty list falls back to
    // form 1.
    const drawTitle = compileRowTitle(details, rows[0]?.formNo ?? 1);
    const boxes = rows.map(() => h('input', { type: 'checkbox', checked: true }));
    let chosen: TransactionRow[] = [];
    const done = () => {
      // Must be set before hide(), because the hide listener resolves with what chosen holds then.
      chosen = rows.filter((_, index) => boxes[index]!.checked);
      popup.hide();
    };
    popup.setContent(
      h(
        'div',
        {},
        h('h2', {}, title),
        ...rows.map((row, index) => h('label', {}, boxes[index]!, drawTitle(row.values).element)),
        h('button', { type: 'button', class: 'doneButtonIcon icon-tick', 'aria-label': 'Done', onclick: done }, 'Done'),
      ),
    );
    popup.events.on('hide', () => resolve(chosen));
    popup.show();
  });
}
