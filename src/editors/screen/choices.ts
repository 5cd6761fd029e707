import { equalsIgnoreCase } from '../../base/index.ts';
import { VeltoAlertBox, type Choice } from '../../kit/index.ts';
import { choicesOf, performAction } from '../../objects/index.ts';
import type { ActionInfoBean } from '../../contract/index.ts';
import type { EditorScreen } from '../interfaces/index.ts';
import { ContainerServiceHandler, type OpenTransaction } from '../transaction/index.ts';
import { chooseRows } from './choose-rows.ts';

/** Lets the user choose among rows that the server offers, and sends the chosen ones back. */
async function chooseOfferedRows(transaction: OpenTransaction, action: ActionInfoBean): Promise<void> {
  const handler = new ContainerServiceHandler(transaction, action);
  const offered = await handler.getServiceHandlerData();
  if (!offered.length) return VeltoAlertBox.getInstance().showAlert('There is nothing to choose from.');
  const chosen = await chooseRows(action.title, offered, transaction.details);
  if (chosen.length) await handler.setData(chosen);
}

/** Whether an action shows who has changed the record. It changes nothing, so it is also offered during editing. */
const isAudit = ({ title }: { title: string }) => equalsIgnoreCase(title.trim(), 'View Audit');

/** Actions and links of the form at hand. A record that is only viewed also has the actions that lists offer. */
export function findChoices(screen: EditorScreen): Choice[] {
  const { transaction } = screen;
  const { data, details, isReadOnly, key, start, pages } = transaction;
  const { formNo, domId } = pages.current;
  const isRowOfList = !pages.isAtMainForm && domId > 0;
  // Actions with a method offer rows from which the user fills the form.
  const formActions = isReadOnly || isRowOfList ? [] : details.getActions(formNo).filter(({ metName }) => metName);
  const { values = {} } = data.getRow(formNo, domId) ?? {};
  const record = { details, key, values };
  const isRecordViewed = isReadOnly && formNo === 1 && key !== '';
  const choices = choicesOf([record], {
    formNo,
    sourceLinkId: start.sourceLinkId,
    async perform(action, kind) {
      if (!(await performAction(action, record)) || kind === 'download' || isAudit(action)) return;
      if (kind === 'remove') screen.leave();
      else await screen.begin('V', key);
    },
  });
  return [
    ...formActions.map((action) => ({ title: action.title, run: () => chooseOfferedRows(transaction, action) })),
    ...choices.filter((choice) =>
      choice.kind === 'link'
        ? domId > 0
        : (isRecordViewed && !['begin', 'open', 'view'].includes(choice.kind)) || (isAudit(choice) && key !== ''),
    ),
  ];
}
