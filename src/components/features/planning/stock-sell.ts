/*
 * Lets the user choose a territory, a month, a party and two dates, then loads the matching
 * figures into a grid and saves what is typed there. Criteria begin with the server's defaults and
 * change through look-ups. `nextCall` checks them and has the server validate them, while
 * `openUnsaved` takes given criteria without that validation; both go on to
 * `drawStockSellDetailForm`, which writes the loaded criteria back into the fields and opens the
 * sheet. The two dates are kept beside the criteria as display texts, and `dates` turns them into
 * the server's form.
 */
import { ChangeDetectionStrategy, Component, computed, DestroyRef, inject, signal, viewChildren } from '@angular/core';
import { formatDate, messageOf, parseDate, writeLog } from '../../../base/index.ts';
import { stockObject, type StockDefaults, type StockSheet } from '../../../contract/index.ts';
import { QVTableComponent } from '../../dashboards/tiles/table/table.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { QVCommonFooterComponent } from './common-footer.ts';
import { FigureCriteriaComponent, type LookupId } from './criteria.ts';
import { FigureForm } from './figure-form.ts';
import { stockDates, writtenDay } from './stock-dates.ts';

/** The criteria of a sheet: `pos_code` and `stan_code` name a territory, `prd_code` a month. */
const noCriteria = {
  pos_code: '',
  stan_code: '',
  pos_code_descr: '',
  prd_code: '',
  prd_code_descr: '',
  /** Name and code of the party. */
  sp_name: '',
  sc_code: '',
};
type Criteria = typeof noCriteria;

/** Stock, sell-in and sell-out of a party, product by product. */
@Component({
  selector: 'stock-sell',
  imports: [FigureCriteriaComponent, QVCommonFooterComponent, QVDateInputComponent, QVTableComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './planning.css',
  templateUrl: './stock-sell.html',
})
export class StockSellComponent extends FigureForm<StockSheet, Criteria> {
  /**
   * Inherited fields are set before these initialisers run, so `service` can be used here. The
   * constructor needs this format for its first dates.
   */
  protected readonly dateFormat = this.service.getDateFormat();
  private readonly dateInputs = viewChildren(QVDateInputComponent);

  protected readonly fromDateStr = signal('');
  protected readonly toDateStr = signal('');
  /** Text for the last change of the figures: time, user and device. */
  protected readonly chgDate = signal('');
  /**
   * Also names the party in the message of `nextCall`; stays as it is when the defaults bring no
   * label.
   */
  private readonly custTitle = signal('Customer');
  protected readonly titles = computed(() => ({
    POS_CODE_DESCR: 'Territory',
    PRD_CODE_DESCR: 'Period',
    SP_NAME: this.custTitle(),
  }));

  /** The criteria that the open grid was loaded with. */
  private openCriteria: Record<string, string> = {};

  constructor() {
    super(stockObject, noCriteria);
    // The range ends with this week or with the month, whichever is earlier. On Wednesday 30
    // September 2026 the week's Sunday is 4 October, so the range is 1 to 30 September.
    const { date1, toDate } = stockDates(new Date());
    this.fromDateStr.set(formatDate(date1, this.dateFormat));
    this.toDateStr.set(formatDate(toDate, this.dateFormat));
    // The form's title needs the room of the user's picture in the page's header, which is hidden meanwhile.
    const pictures = document.querySelectorAll('#userImageHbId_initVeltouserInfo');
    const corner = [...pictures].findLast((one) => one.checkVisibility())?.closest<HTMLElement>('button');
    if (!corner) return;
    corner.style.visibility = 'hidden';
    // `inject` works only while the constructor runs, so this can't move behind an `await`. The
    // empty text removes the inline style, and the style sheets decide again.
    inject(DestroyRef).onDestroy(() => (corner.style.visibility = ''));
  }

  protected async itmDefault(): Promise<void> {
    const defaults = await this.service.itemDefault();
    const { prd_code, prd_code_descr, pos_code, stan_code, pos_code_descr, cust_name_label } = defaults;
    this.change({ prd_code, prd_code_descr, pos_code, stan_code, pos_code_descr });
    this.showLastChange(defaults);
    if (cust_name_label) this.custTitle.set(cust_name_label);
  }

  private showLastChange({ chg_date, chg_user, chg_term }: StockDefaults): void {
    // An empty `chg_date` is passed on as it is, so that no bare dashes show.
    this.chgDate.set(chg_date && [chg_date, chg_user, chg_term].join(' - '));
  }

  /** Dates as the server reads them; null for a text that is none. */
  private dates(): { from_date: string; to_date: string } | null {
    if (this.dateInputs().some((field) => field.invalidText())) return null;
    try {
      const [from, to] = [this.fromDateStr(), this.toDateStr()].map((text) => parseDate(text, this.dateFormat));
      // Equal dates pass, so a range can be a single day. `String` writes the form that
      // `writtenDay` reads back.
      return from! <= to! ? { from_date: String(from), to_date: String(to) } : null;
    } catch {
      return null;
    }
  }

  async openSuggest(fieldId: LookupId): Promise<void> {
    const { pos_code, stan_code, prd_code, pos_code_descr, sp_name, sc_code: party } = this.criteria();
    // A look-up works without valid dates too; it then sends both as empty texts.
    const { from_date = '', to_date = '' } = this.dates() ?? {};
    const values = { pos_code, stan_code, prd_code, pos_code_descr, from_date, to_date, sp_name, sc_code: party };
    const chosen = await this.lookUp(fieldId, values);
    if (!chosen) return;
    const { value, keys } = chosen;
    // For a territory the keys are `stan_code` and `pos_code`, in this order. Choosing the present
    // territory again changes nothing, so its party is kept.
    const [first = '', second = ''] = keys;
    if (fieldId === 'PRD_CODE_DESCR') {
      this.change({ prd_code: first, prd_code_descr: value });
      await this.onItemChange('prd_code_descr', value);
    } else if (fieldId === 'SP_NAME') {
      // A choice can have several keys: "A1" and "B2" become "A1,B2".
      const sc_code = keys.join(',');
      this.change({ sc_code, sp_name: value });
      await this.onItemChange('sc_code', sc_code);
    } else if (second !== pos_code)
      // A party belongs to one territory.
      this.change({ pos_code_descr: value, stan_code: first, pos_code: second, sp_name: '', sc_code: '' });
  }

  protected async nextCall(): Promise<void> {
    const criteria = this.criteria();
    const missing = {
      POS_CODE_DESCR: criteria.pos_code ? '' : 'Please choose a territory.',
      PRD_CODE_DESCR: criteria.prd_code ? '' : 'Please choose a period.',
      SP_NAME: criteria.sc_code ? '' : `Please choose a ${this.custTitle().toLowerCase()}.`,
    };
    this.missing.set(missing);
    this.failure.set('');
    if (Object.values(missing).some(Boolean)) return;
    const dates = this.dates();
    if (!dates) return this.failure.set('Please enter two dates, the earlier one first.');
    // The validation expects both dates within `to_date`.
    const data = JSON.stringify({ ...criteria, to_date: dates });
    await this.drawStockSellDetailForm({ ...criteria, ...dates }, () =>
      this.service.validate(stockObject, 'all_form_validation', data),
    );
  }

  async openUnsaved(criteria: Record<string, string>): Promise<void> {
    await this.drawStockSellDetailForm({ ...noCriteria, from_date: '', to_date: '', ...criteria });
  }

  private async drawStockSellDetailForm(
    gridCriteria: Criteria & { from_date: string; to_date: string },
    validate: () => Promise<void> = async () => {},
  ): Promise<void> {
    // A refused validation rejects here, before the grid is asked for.
    const loadGrid = async () => {
      await validate();
      return this.service.getSellsStockData(gridCriteria);
    };
    await this.openGrid(loadGrid, (stock) => {
      const { from_date, to_date, ...criteria } = gridCriteria;
      // "Tue Sep 01 2026 00:00:00 GMT+0200" is cut to "Tue Sep 01 2026" and then written in the
      // display format.
      const days = [from_date, to_date].map((date) => formatDate(writtenDay(date), this.dateFormat));
      this.criteria.set(criteria);
      this.fromDateStr.set(days[0]!);
      this.toDateStr.set(days[1]!);
      const title = `${criteria.sp_name}, ${days.join(' to ')}`;
      // The days are part of the key, so the same party and month with other dates make another
      // sheet.
      const key = [criteria.pos_code, criteria.prd_code, criteria.sc_code, ...days].join('/');
      this.sheet.open(key, { title, criteria: gridCriteria }, stock, false);
      this.openCriteria = gridCriteria;
    });
  }

  override onCancel(): void {
    super.onCancel();
    // The last change may be the user's own by now, so it is loaded again. Without an answer none shows.
    this.chgDate.set('');
    this.service.itemDefault().then(
      (defaults) => this.showLastChange(defaults),
      (error: unknown) => writeLog(`The last change is not known: ${messageOf(error)}`),
    );
  }

  protected save(): void {
    // Sends the criteria of the load, dates included, rather than what the fields hold now, so the
    // figures go to the sheet they were typed in.
    void this.saveFigures(this.openCriteria, 'save', 'The figures are saved.');
  }
}
