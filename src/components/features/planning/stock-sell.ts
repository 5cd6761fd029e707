import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { formatDate, messageOf, parseDate, whileBusy } from '../../../base/index.ts';
import { stockObject, type PluginConfig, type StockSheet } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { QVTableComponent } from '../../dashboards/tiles/table/table.ts';
import { QVDateInputComponent } from '../../kit/date-input.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { keysOf } from '../../lookup/pophelp-service.ts';
import { FigureFooterComponent } from './figure-footer.ts';
import { FigureSheet } from './figure-sheet.ts';
import { LookupFieldComponent } from './lookup-field.ts';
import { stockDates } from './stock-dates.ts';
import { StockSellService } from './stock-sell-service.ts';
import { UnsavedSheetsComponent } from './unsaved-sheets.ts';
import { followWindow } from './window-size.ts';

type LookupId = 'POS_CODE_DESCR' | 'PRD_CODE_DESCR' | 'SP_NAME';

const noCriteria = {
  pos_code: '',
  stan_code: '',
  pos_code_descr: '',
  prd_code: '',
  prd_code_descr: '',
  /** The party and its code. */
  sp_name: '',
  sc_code: '',
};
type Criteria = typeof noCriteria;

/** Stock, sell-in and sell-out of a party, product by product. */
@Component({
  selector: 'stock-sell',
  imports: [
    FigureFooterComponent,
    LookupFieldComponent,
    MessageComponent,
    QVDateInputComponent,
    QVTableComponent,
    UnsavedSheetsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './planning.css',
  templateUrl: './stock-sell.html',
})
export class StockSellComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  private readonly service = inject(StockSellService);
  protected readonly size = followWindow();
  protected readonly dateFormat = this.service.getDateFormat();

  protected readonly criteria = signal(noCriteria);
  protected readonly fromDateStr = signal('');
  protected readonly toDateStr = signal('');
  /** When, by whom and where the figures were changed last. */
  protected readonly chgDate = signal('');
  private readonly custTitle = signal('Customer');
  protected readonly titles = computed(() => ({
    POS_CODE_DESCR: 'Territory',
    PRD_CODE_DESCR: 'Period',
    SP_NAME: this.custTitle(),
  }));

  /** The criteria show; otherwise the grid does. */
  protected readonly process = signal(true);
  protected readonly isLoading = signal(true);
  protected readonly loadFailure = signal('');
  protected readonly failure = signal('');
  protected readonly missing = signal<Partial<Record<LookupId, string>>>({});
  protected readonly saved = signal('');
  protected readonly sheet = new FigureSheet<StockSheet>(stockObject);
  private isSaving = false;

  constructor() {
    // The title takes the place of the user's picture, which leads to his panel.
    const pictures = document.querySelectorAll('#userImageHbId_initVeltouserInfo');
    const corner = [...pictures].findLast((one) => one.checkVisibility())?.closest<HTMLElement>('button');
    if (!corner) return;
    corner.style.visibility = 'hidden';
    inject(DestroyRef).onDestroy(() => (corner.style.visibility = ''));
  }

  ngOnInit(): void {
    const { date1, toDate } = stockDates(new Date());
    this.fromDateStr.set(formatDate(date1, this.dateFormat));
    this.toDateStr.set(formatDate(toDate, this.dateFormat));
    void this.sheet.load();
    void this.itmDefault();
  }

  /** Typed figures are on the device; only where it has no room for them they would be lost. */
  isUnsaved = (): boolean => this.sheet.hasUnsaved() && !this.sheet.isKept();

  goBack(): boolean {
    if (this.process()) return false;
    this.onCancel();
    return true;
  }

  protected async itmDefault(): Promise<void> {
    this.isLoading.set(true);
    this.loadFailure.set('');
    try {
      const { chg_date, chg_user, chg_term, cust_name_label, ...values } = await this.service.itemDefault();
      this.criteria.update((criteria) => ({ ...criteria, ...values }));
      this.chgDate.set(chg_date && [chg_date, chg_user, chg_term].join(' - '));
      if (cust_name_label) this.custTitle.set(cust_name_label);
    } catch (error) {
      this.loadFailure.set(messageOf(error));
    }
    this.isLoading.set(false);
  }

  /** Dates as the server reads them; null for a text that is none. */
  private dates(): { from_date: string; to_date: string } | null {
    try {
      const [from, to] = [this.fromDateStr(), this.toDateStr()].map((text) => parseDate(text, this.dateFormat));
      return from! <= to! ? { from_date: String(from), to_date: String(to) } : null;
    } catch {
      return null;
    }
  }

  protected async openSuggest(fieldId: LookupId): Promise<void> {
    const { pos_code, stan_code, prd_code, pos_code_descr, sp_name, sc_code } = this.criteria();
    const { from_date = '', to_date = '' } = this.dates() ?? {};
    const answer = await openLookup({
      object: stockObject,
      field: fieldId,
      title: this.titles()[fieldId],
      values: { pos_code, stan_code, prd_code, pos_code_descr, from_date, to_date, sp_name, sc_code },
      request: { EDITOR_ID: '', FORM_NO: '', PKVLAUE: '', EDIT_FLAG: '' },
    });
    const row = answer?.rows[0];
    if (!answer || !row) return;
    this.missing.update((missing) => ({ ...missing, [fieldId]: '' }));
    const { value } = answer;
    const [first = '', second = ''] = keysOf(row.id);
    if (fieldId === 'PRD_CODE_DESCR') {
      this.change({ prd_code: first, prd_code_descr: value });
      await this.onItemChange('prd_code_descr', value);
    } else if (fieldId === 'SP_NAME') {
      this.change({ sc_code: first, sp_name: value });
      await this.onItemChange('sc_code', first);
    } else if (second !== pos_code)
      // A party belongs to one territory.
      this.change({ pos_code_descr: value, stan_code: first, pos_code: second, sp_name: '', sc_code: '' });
  }

  private change(values: Partial<Criteria>): void {
    this.criteria.update((criteria) => ({ ...criteria, ...values }));
  }

  /** Fills in what follows from a chosen value, unless that has been changed meanwhile. */
  private async onItemChange(field: 'prd_code_descr' | 'sc_code', value: string): Promise<void> {
    this.failure.set('');
    try {
      const name = field === 'sc_code' ? 'sp_name' : field;
      const values = await this.service.itemChange(stockObject, name, value, 'null');
      if (this.criteria()[field] === value) this.change(values);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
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
    const data = JSON.stringify({ ...criteria, to_date: dates });
    await this.drawStockSellDetailForm({ ...criteria, ...dates }, () =>
      this.service.validate(stockObject, 'all_form_validation', data),
    );
  }

  protected async openUnsaved(kept: Record<string, string>): Promise<void> {
    await this.drawStockSellDetailForm({ ...noCriteria, from_date: '', to_date: '', ...kept });
  }

  private async drawStockSellDetailForm(
    asked: Criteria & { from_date: string; to_date: string },
    validate: () => Promise<void> = async () => {},
  ): Promise<void> {
    if (this.isLoading()) return;
    this.isLoading.set(true);
    this.failure.set('');
    this.saved.set('');
    try {
      const stock = await whileBusy(async () => {
        await validate();
        return this.service.getSellsStockData({ ...asked, force_save: 'N' });
      });
      const { from_date, to_date, ...criteria } = asked;
      const days = [from_date, to_date].map((date) => formatDate(new Date(date), this.dateFormat));
      this.criteria.set(criteria);
      this.fromDateStr.set(days[0]!);
      this.toDateStr.set(days[1]!);
      const title = `${criteria.sp_name}, ${days.join(' to ')}`;
      const key = [criteria.pos_code, criteria.prd_code, criteria.sc_code, ...days].join('/');
      this.sheet.open(key, { title, criteria: asked }, stock, false);
      this.openCriteria = asked;
      this.process.set(false);
    } catch (error) {
      this.failure.set(messageOf(error));
    }
    this.isLoading.set(false);
  }
  /** What the shown grid was asked for by. */
  private openCriteria: Record<string, string> = {};

  protected onCancel(): void {
    this.process.set(true);
    this.failure.set('');
  }

  protected async save(): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    this.failure.set('');
    this.saved.set('');
    const criteria = this.openCriteria;
    try {
      await whileBusy(
        () =>
          this.sheet.save((figures, reference) =>
            this.service.save(stockObject, { criteria, action: 'save', figures, force_save: 'N' }, reference),
          ),
        'Saving',
      );
      this.saved.set('The figures are saved.');
    } catch (error) {
      this.failure.set(messageOf(error));
    }
    this.isSaving = false;
  }
}
