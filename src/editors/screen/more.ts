import { equalsIgnoreCase } from '../../base/index.ts';
import { VeltoAlertBox, type Choice } from '../../kit/index.ts';
import { choicesOf, performAction } from '../../objects/index.ts';
import type { ActionInfoBean } from '../../contract/index.ts';
import type { EditorScreen } from '../faces/index.ts';
import { ContainerServiceHandler, type OpenTransaction } from '../transaction/index.ts';
import { chooseRows } from './choose-rows.ts';

/** Lets the user choose among rows that the server offers, and sends the chosen ones back. */
async function chooseFrom(transaction: OpenTransaction, action: ActionInfoBean): Promise<void> {
  const handler = new ContainerServiceHandler(transaction, action);
  const offered = await handler.getServiceHandlerData();
  if (!offered.length) return VeltoAlertBox.getInstance().showAlert('There is nothing to choose from.');
  const chosen = await chooseRows(action.title, offered, transaction.details);
  if (chosen.length) await handler.setData(chosen);
}

/** Shows who has changed what. It leaves the record as it is, so it is offered while that is edited, too. */
const isAudit = ({ title }: { title: string }) => equalsIgnoreCase(title.trim(), 'View Audit');

/** Actions and links of the form at hand. Records that are only viewed take the actions that lists offer, too. */
export function findChoices(screen: EditorScreen): Choice[] {
  const { transaction } = screen;
  const { data, details, isReadOnly, key, start, way } = transaction;
  const { formNo, domId } = way.place;
  const isOwnRow = !way.isAtMainForm && domId > 0;
  const own = isReadOnly || isOwnRow ? [] : details.getActions(formNo).filter(({ metName }) => metName);
  const { values = {} } = data.getRow(formNo, domId) ?? {};
  const record = { details, key, values };
  const isRecordViewed = isReadOnly && formNo === 1 && key !== '';
  const choices = choicesOf([record], {
    formNo,
    cameBy: start.cameBy,
    async perform(action, kind) {
      if (!(await performAction(action, record)) || kind === 'download' || isAudit(action)) return;
      if (kind === 'remove') screen.leave();
      else await screen.begin('V', key);
    },
  });
  return [
    ...own.map((action) => ({ title: action.title, run: () => chooseFrom(transaction, action) })),
    ...choices.filter((choice) =>
      choice.kind === 'link'
        ? domId > 0
        : (isRecordViewed && !['begin', 'open', 'view'].includes(choice.kind)) || (isAudit(choice) && key !== ''),
    ),
  ];
}
