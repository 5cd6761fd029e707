import { openScreen } from '../../base/index.ts';
import { PopupOptions, VeltoAlertBox } from '../../kit/index.ts';
import {
  findActions,
  findLinks,
  getActionKind,
  performAction,
  performLinkAction,
  recordActionsOf,
} from '../../objects/index.ts';
import type { ActionInfoBean } from '../../contract/index.ts';
import type { EditorScreen } from '../faces/index.ts';
import { ContainerServiceHandler, type EditorSession } from '../session/index.ts';
import { chooseRows } from './choose-rows.ts';

/** What can be done from a page beside filling it in, by its title. */
export type Choices = Map<string, () => Promise<unknown>>;

/** The server offers rows, and takes in those that the user chooses. */
async function chooseFrom(session: EditorSession, action: ActionInfoBean): Promise<void> {
  const handler = new ContainerServiceHandler(session, action);
  const offered = await handler.getServiceHandlerData();
  if (!offered.length) return VeltoAlertBox.getInstance().showAlert('There is nothing to choose from.');
  const chosen = await chooseRows(action.title, offered, session.details);
  if (chosen.length) await handler.setData(chosen);
}

/** Actions and links of the form at hand. Records that are only viewed take the actions that lists offer, too. */
export function findChoices(screen: EditorScreen): Choices {
  const { session } = screen;
  const { data, details, isReadOnly, key, start, way } = session;
  const { formNo, domId } = way.place;
  const choices: Choices = new Map();
  const isOwnRow = !way.isAtMainForm && domId > 0;
  if (!isReadOnly && !isOwnRow)
    for (const action of details.getActions(formNo))
      if (action.metName) choices.set(action.title, () => chooseFrom(session, action));

  const { values = {} } = data.getRow(formNo, domId) ?? {};
  const record = { details, key, values };
  if (isReadOnly && formNo === 1 && key)
    for (const action of findActions(details, [values])) {
      const kind = getActionKind(action)!;
      if (!['download', 'call', 'remove'].includes(kind)) continue;
      choices.set(action.title, async () => {
        if (!(await performAction(action, record)) || kind === 'download') return;
        if (kind === 'remove') screen.leave();
        else await screen.begin('V', key);
      });
    }
  if (isReadOnly && formNo === 1 && key)
    for (const { title, run } of recordActionsOf(details))
      choices.set(title, async () => run({ objName: session.objName, key }));
  if (isReadOnly && formNo === 1 && key && details.object?.refSeries)
    choices.set('Linked transactions', () => openScreen('transactionFlow', details.objName, key));
  if (domId)
    for (const link of findLinks(details, values, formNo, start.cameBy))
      choices.set(link.title, () => performLinkAction(link, record));
  return choices;
}

export function offerChoices(choices: Choices, anchor: Element, run: (choice: () => Promise<unknown>) => void): void {
  const popup = new PopupOptions((title) => {
    popup.hide();
    run(choices.get(title)!);
  });
  popup.options = [...choices.keys()];
  popup.updateCont();
  popup.events.on('hide', () => popup.dispose());
  popup.showAt(anchor);
}
