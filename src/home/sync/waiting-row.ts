import { checkNull, debugLog, equalsIgnoreCase, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { decodeAnswer, readTransaction, type RowValues } from '../../contract/index.ts';
import { h, TouchWidget, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { loadLayout, loadObjDetails, ObjDetails, userMenu } from '../../objects/index.ts';
import {
  isFilesOnly,
  joinForms,
  navigateToEditor,
  objTypeOf,
  performOfflineDelete,
  readWaitingForms,
  type WaitingTransaction,
} from '../../offline/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';
import { compileRowTitle } from '../../widgets/index.ts';

/** Number of the form with a transaction's head. */
const mainForm = 1;
/** Reads a transaction's values by column, from all its forms. If several rows have a column, the first one counts. */
async function readValues(transaction: WaitingTransaction): Promise<RowValues> {
  const { rows } = readTransaction(joinForms(await readWaitingForms(transaction)));
  const entries = rows.reverse().flatMap(({ values }) => Object.entries(values));
  // Surveys encode their values.
  const isSurvey = objTypeOf(transaction) === 'S';
  return Object.fromEntries(entries.map(([name, value]) => [name, isSurvey ? decodeAnswer(value) : value]));
}

/** Lines that describe a wizard's visit: the visited person with place and speciality, or the dated activity. */
function visitLines(values: RowValues): string[] {
  const { strg_name, locality_descr, speciality_descr, event_date, activity_descr } = values;
  if (strg_name) return [strg_name, [locality_descr, speciality_descr].join(',')];
  return activity_descr ? [`${event_date}-${activity_descr}`, locality_descr ?? ''] : [];
}

/** Opens a waiting transaction in its editor. */
export async function openWaiting(transaction: WaitingTransaction): Promise<void> {
  const box = VeltoAlertBox.getInstance();
  if (VeltoGlobal.getInstance().isSyncRunning() && !isFilesOnly(transaction))
    return box.showAlert('Sync in progress, transaction can not be edited.');
  await navigateToEditor(transaction, userMenu.find(transaction.objName)?.title).catch((error) =>
    box.showAlert(messageOf(error)),
  );
}

/** Row of a waiting transaction: its description and, if the server has refused it, the reason. */
export class WaitingRow extends Widget {
  private readonly icon = h('span', { class: 'noImgclass imgFeedIcon', 'aria-hidden': true });
  /** Two lines, which are empty until the transaction is read, because a long list measures its rows at once. */
  private readonly detail = h('div', { class: 'sync-row-detail' }, h('span', {}, '\u00a0'), h('span', {}, '\u00a0'));

  constructor(private readonly transaction: WaitingTransaction) {
    super(h('div', { id: `syncFeed_${transaction.dataKey}`, class: 'sync-row' }));
    // A customer may have an order and a visit on the same day, and both rows would read alike.
    const kind = isFilesOnly(transaction) ? 'Files waiting' : userMenu.find(transaction.objName)?.title;
    const mark = kind ? [h('span', { class: 'sync-files' }, kind)] : [];
    const content = new TouchWidget(h('div', { class: 'sync-row-content' }, this.icon, this.detail, ...mark), () =>
      openWaiting(transaction),
    );
    this.onDispose(() => content.dispose());
    this.element.append(content.element);
    if (equalsIgnoreCase(VeltoConstants.showOfflineDelete, 'Y'))
      this.element.append(
        h(
          'button',
          {
            type: 'button',
            id: 'sync_delete',
            'aria-label': 'Delete',
            onclick: () => performOfflineDelete(transaction),
          },
          h('img', { class: 'deselectSubFormFeed', src: Resources.deleteImage.uri, alt: '' }),
        ),
      );
    void this.draw();
  }

  private async draw(): Promise<void> {
    const { objName } = this.transaction;
    const values = await readValues(this.transaction).catch(() => ({}) as RowValues);
    const isWizard = /^[WZ]/.test(objTypeOf(this.transaction));
    this.show(values, isWizard);
    if (ObjDetails.of(objName).getLayout(mainForm)) return;
    // Until the layout is loaded, list fields show their codes instead of texts.
    try {
      const quiet = true;
      await loadObjDetails(objName, { quiet });
      await loadLayout(objName, mainForm, isWizard ? 'wizard' : 'trans', { quiet });
      this.show(values, isWizard);
    } catch (error) {
      debugLog(`${objName} shows as it was saved: ${messageOf(error)}`);
    }
  }

  private show(values: RowValues, isWizard: boolean): void {
    const { objName, failure } = this.transaction;
    const template = checkNull(deviceValue(`${objName}_OFFLINE-DISPMETADATA`).text) || undefined;
    const lines = (isWizard ? visitLines(values) : []).filter(Boolean).map((line) => h('span', {}, line));
    if (!lines.length)
      lines.push(compileRowTitle(ObjDetails.of(objName), mainForm, undefined, template)(values).element);
    if (failure) lines.push(h('span', { class: 'offlineFailedTrans' }, failure));
    this.detail.replaceChildren(...lines);
    this.icon.textContent = lines[0]!.textContent!.trim().charAt(0).toUpperCase();
  }
}
