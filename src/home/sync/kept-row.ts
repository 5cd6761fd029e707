/*
 * Draws a transaction that waits on the device as a row, and opens it again in its editor. The row
 * appears empty at first; its text follows once the kept forms are read and joined. Wizards get
 * lines made from their visit's values, and other objects, or wizards without such values, get a
 * title from the object's stored template.
 */
import { checkNull, equalsIgnoreCase, messageOf, VeltoConstants, VeltoGlobal } from '../../base/index.ts';
import { readTransaction, type RowValues } from '../../contract/index.ts';
import { h, showMarkup, TouchWidget, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { ObjDetails, userMenu } from '../../objects/index.ts';
import {
  joinForms,
  navigateToEditor,
  performOfflineDelete,
  readKeptForms,
  type KeptTransaction,
} from '../../offline/index.ts';
import { rawStore } from '../../storage/index.ts';
import { Resources } from '../../styles/index.ts';

/** Surveys write their values in the percent form. */
function decoded(value: string): string {
  // "North%20Side" becomes "North Side". A value such as "100%" is no valid percent form and makes
  // the decoder throw, so it is returned unchanged.
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}

/** Values by column; the first row that has one counts. */
async function readValues(kept: KeptTransaction): Promise<RowValues> {
  const { rows } = readTransaction(joinForms(await readKeptForms(kept)));
  // `Object.fromEntries` keeps the last entry of a name, so the rows are reversed to let the first
  // row win. If row one has a=1 and row two a=2 and b=3, the result is a=1 and b=3.
  const entries = rows.reverse().flatMap(({ values }) => Object.entries(values));
  return Object.fromEntries(entries.map(([name, value]) => [name, decoded(value)]));
}

/** A wizard's visits are named by whom and what they were for. */
function visitLines(values: RowValues): string[] {
  const { strg_name, locality_descr, speciality_descr, event_date, activity_descr } = values;
  if (strg_name) return [strg_name, [locality_descr, speciality_descr].join(',')];
  return activity_descr ? [`${event_date}-${activity_descr}`, locality_descr ?? ''] : [];
}

/** Goes on with a waiting transaction in its editor. */
export async function openKept(kept: KeptTransaction): Promise<void> {
  const box = VeltoAlertBox.getInstance();
  // An editor must not change a transaction while the sync is working on the kept ones.
  if (VeltoGlobal.getInstance().isSyncRunning())
    return box.showAlert('Sync in progress, transaction can not be edited.');
  await navigateToEditor(kept, userMenu.find(kept.objName)?.title).catch((error) => box.showAlert(messageOf(error)));
}

/** A waiting transaction: what it is, why the server refused it, and what can be done with it. */
export class KeptRow extends Widget {
  private readonly icon = h('span', { class: 'noImgclass imgFeedIcon', 'aria-hidden': true });
  private readonly detail = h('div', { class: 'sync-row-detail' });

  constructor(private readonly kept: KeptTransaction) {
    super(h('div', { id: `syncFeed_${kept.dataKey}`, class: 'sync-row' }));
    const content = new TouchWidget(h('div', { class: 'sync-row-content' }, this.icon, this.detail), () =>
      openKept(kept),
    );
    // The touch widget is not a child that the row disposes by itself, so its end is tied to the
    // row's. The delete button stays outside it, and a tap there does not open the editor.
    this.onDispose(() => content.dispose());
    this.element.append(content.element);
    if (equalsIgnoreCase(VeltoConstants.showOfflineDelete, 'Y'))
      this.element.append(
        h(
          'button',
          { type: 'button', id: 'sync_delete', 'aria-label': 'Delete', onclick: () => performOfflineDelete(kept) },
          h('img', { class: 'deselectSubFormFeed', src: Resources.deleteImage.uri, alt: '' }),
        ),
      );
    void this.draw();
  }

  private async draw(): Promise<void> {
    const { objName, failure } = this.kept;
    // Forms that can't be read count as having no values; the row is still drawn and can be opened
    // or deleted.
    const values = await readValues(this.kept).catch(() => ({}) as RowValues);
    const isWizard = /^[WZ]/i.test(rawStore.get(`${objName}_OFFLINE-OBJTYPE`));
    const template = checkNull(rawStore.get(`${objName}_OFFLINE-DISPMETADATA`));
    const lines = (isWizard ? visitLines(values) : []).filter(Boolean).map((line) => h('span', {}, line));
    if (!lines.length) {
      const title = h('span', { class: 'wrapFeedDetail' }, '-');
      // Without a stored template, or with an empty title, the dash remains as the row's text.
      const text = template && ObjDetails.of(objName).getFeedTitle(values, template);
      if (template.includes('<html>')) await showMarkup(title, text);
      else if (text) title.textContent = text;
      lines.push(title);
    }
    // Comes last, so that the first line stays the title, from which the icon below takes its
    // letter.
    if (failure) lines.push(h('span', { class: 'offlineFailedTrans' }, failure));
    this.detail.replaceChildren(...lines);
    this.icon.textContent = lines[0]!.textContent!.trim().charAt(0).toUpperCase();
  }
}
