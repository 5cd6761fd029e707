import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { mdiChevronDown, mdiChevronRight, mdiDelete, mdiDotsVertical, mdiPlus } from '@mdi/js';
import { filter, firstValueFrom } from 'rxjs';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import {
  documentServlet,
  type DocumentLink,
  type FormEvent,
  type FormField,
  type PluginConfig,
  type TransactionRow,
} from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';
import { AlertDialogService } from '../../../kit/alert-dialog.ts';
import { AttachmentsViewerComponent } from '../documents/attachments-viewer.ts';
import { DocumentDeskComponent } from '../documents/document-desk.ts';
import { DocumentViewComponent } from '../documents/document-view.ts';
import { SelectionRules } from '../documents/selection-rules.ts';
import { kindOfAttachment, type ShownDocument } from '../documents/shown-document.ts';
import { addDocument, chooseDocument } from '../invoice/choose-document.ts';
import { InvoiceTransactionService } from '../invoice/invoice-transaction-service.ts';
import { KeptWork } from '../kept-work.ts';
import { EditorPophelpService, type EditorData } from './editor-pophelp-service.ts';
import { EditorRequestService, Refusal } from './editor-request-service.ts';
import { isLookupDisabled } from './lookup-rights.ts';
import { OpenOrder, rowKeyOf, type KeptOrder } from './open-order.ts';
import { OrderFieldComponent } from './order-field.ts';

interface Work {
  order: KeptOrder;
  editorId: string;
  document: ShownDocument | null;
}

interface GroupBox {
  name: string;
  title: string;
  fields: FormField[];
}

/** Document type of an order's documents. */
const documentType = 'Orders';

/** An order with a header and lines, beside the document that it comes from. */
@Component({
  selector: 'extract-template',
  imports: [
    AttachmentsViewerComponent,
    DocumentDeskComponent,
    DocumentViewComponent,
    IconComponent,
    MatMenuModule,
    MessageComponent,
    OrderFieldComponent,
  ],
  providers: [EditorPophelpService, EditorRequestService, OpenOrder, SelectionRules],
  host: { class: 'extract-template-content' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['../documents/fields.css', '../documents/row-cards.css', './extract-template-editor.css'],
  templateUrl: './extract-template-editor.html',
})
export class ExtractTemplateEditorComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<FormEvent>();

  protected readonly icons = {
    open: mdiChevronDown,
    closed: mdiChevronRight,
    remove: mdiDelete,
    add: mdiPlus,
    more: mdiDotsVertical,
  };
  protected readonly rowKeyOf = rowKeyOf;
  private readonly service = inject(InvoiceTransactionService);
  private readonly popHelp = inject(EditorPophelpService);
  private readonly requests = inject(EditorRequestService);
  private readonly rules = inject(SelectionRules);
  private readonly confirmBox = inject(AlertDialogService);
  protected readonly order = inject(OpenOrder);
  private kept!: KeptWork<Work>;
  private editorData!: EditorData;

  protected readonly editFlag = signal('V');
  protected readonly isReadOnly = computed(() => this.editFlag() === 'V');
  protected readonly isOpen = signal(false);
  protected readonly fault = signal('');
  /** The error message of the last step. */
  protected readonly notice = signal('');
  protected readonly isBusy = signal(false);
  protected readonly document = signal<ShownDocument | null>(null);
  /** The saved order, whose documents show where no new one does. */
  protected readonly transaction = signal<
    { OBJ_NAME: string; REF_ID: string; REF_SER: string; MODULE: string } | undefined
  >(undefined);
  protected readonly hasAttachments = signal(false);
  protected readonly isPdf = computed(() => kindOfAttachment(this.document()?.type ?? '') === 'pdf');
  /** Key of the line that the user works on: it is checked when he leaves it. */
  protected readonly cuurentValidationRow = signal('');
  private readonly closedGroups = signal<ReadonlySet<string>>(new Set(['schemes']));
  private readonly desk = viewChild(DocumentDeskComponent);
  private isChanged = false;
  private readonly running = new Set<Promise<void>>();

  protected readonly groups = computed((): GroupBox[] => {
    const [{ fields, groupBoxes }] = this.order.layouts();
    const values = this.order.header()?.values ?? {};
    // A field that only the suite fills shows once it has a value.
    const shown = fields.filter((field) => field.visible && (!this.isFieldReadOnly(1, field) || values[field.name]));
    return [{ name: '', title: 'Order' }, ...groupBoxes]
      .map(({ name, title }) => ({ name, title, fields: shown.filter(({ groupBox }) => groupBox === name) }))
      .filter((group) => group.fields.length);
  });
  protected readonly columns = computed(() => this.order.layouts()[1].fields.filter(({ visible }) => visible));

  constructor() {
    inject(DestroyRef).onDestroy(() => this.kept.end());
  }

  ngOnInit(): void {
    const about = compDataOf(this.pluginMetadata()) as Partial<EditorData>;
    const text = (name: keyof EditorData) => String(about[name] ?? '');
    this.editorData = {
      OBJ_NAME: text('OBJ_NAME'),
      STARTFORM: text('STARTFORM') || '1',
      EDITOR_ID: text('EDITOR_ID'),
      EDIT_FLAG: text('EDIT_FLAG') || 'A',
      PK_VALUES: text('PK_VALUES').replace(/:$/, ''),
      NO_OF_FORMS: text('NO_OF_FORMS') || '2',
      REF_SER: text('REF_SER'),
    };
    const { OBJ_NAME, EDIT_FLAG, PK_VALUES, REF_SER } = this.editorData;
    this.editFlag.set(EDIT_FLAG);
    this.kept = new KeptWork(`${OBJ_NAME}/${EDIT_FLAG}/${PK_VALUES}`);
    if (EDIT_FLAG !== 'A') this.transaction.set({ OBJ_NAME, REF_ID: PK_VALUES, REF_SER, MODULE: '' });
    void this.open();
  }

  isUnsaved(): boolean {
    return this.isChanged;
  }
  goBack(): boolean {
    return this.desk()?.goBack() ?? false;
  }

  protected async open(): Promise<void> {
    this.fault.set('');
    try {
      await this.order.open(this.editorData);
      if (!this.isReadOnly()) await this.resume();
      this.isOpen.set(true);
    } catch (error) {
      this.fault.set(messageOf(error));
    }
  }

  /** Offers to go on with the order that was entered before the app was closed. */
  private async resume(): Promise<void> {
    const work = await this.kept.find();
    if (!work) return;
    const question = 'You have begun this order earlier. Go on with it? "Cancel" gives up what you had entered.';
    const isWanted = await this.ask('Unfinished order', question);
    if (isWanted === false) return this.kept.drop();
    if (!isWanted) return;
    // Documents were added under this id.
    this.editorData.EDITOR_ID = work.editorId;
    await this.order.resume(work.order);
    if (work.document) this.show(work.document);
    this.isChanged = true;
  }

  /** Asks the user for a yes or no. Undefined when the question was taken away, as by a new sign-in. */
  private async ask(title: string, question: string): Promise<boolean | undefined> {
    const answers = this.confirmBox.confirm(title, question).pipe(filter((answer) => answer !== ''));
    const answer = await firstValueFrom(answers, { defaultValue: undefined });
    return answer && answer === 'YES';
  }

  private noteChange(): void {
    this.isChanged = true;
    this.kept.keep({ order: this.order.work, editorId: this.editorData.EDITOR_ID, document: this.document() });
  }

  /** Runs a step, and shows its error beside the buttons. */
  private run(step: () => Promise<void>): Promise<void> {
    const running = step()
      .catch((error: unknown) => {
        if (!(error instanceof Refusal && error.isKnown)) this.notice.set(messageOf(error));
      })
      .finally(() => this.running.delete(running));
    this.running.add(running);
    return running;
  }
  /** Runs one step at a time, after the steps that earlier entries have started. */
  private async runAlone(step: () => Promise<void>): Promise<void> {
    if (this.isBusy() || this.isReadOnly()) return;
    this.isBusy.set(true);
    this.notice.set('');
    await Promise.all(this.running);
    await this.run(step);
    this.isBusy.set(false);
  }

  // Fields

  protected isFieldReadOnly(formNo: number, { name, readOnly }: FormField): boolean {
    const isLocked = this.hasLookup(name) && isLookupDisabled(formNo, name, this.editFlag());
    return this.isReadOnly() || readOnly || isLocked;
  }
  protected hasLookup(name: string): boolean {
    return this.popHelp.findDefinition(name) !== undefined;
  }
  /** The error of a field in a row; without a name, the error of the whole row. */
  protected findFault(row: TransactionRow, name?: string): string {
    const errors = this.requests.allValidationResponse().get(rowKeyOf(row)) ?? [];
    const isOwn = (column: string | undefined) => (name ? column === name : !column || column === 'null');
    return errors.find(({ column }) => isOwn(column))?.message ?? '';
  }
  protected hasFaults(row: TransactionRow): boolean {
    return this.requests.allValidationResponse().has(rowKeyOf(row));
  }

  protected type(row: TransactionRow, name: string, value: string): void {
    this.order.setValues(row, { [name]: value });
    this.noteChange();
  }

  /** Takes an entered value, and has the values worked out that depend on it. */
  protected callLocalItemChange(row: TransactionRow, field: FormField, value: string): Promise<void> {
    const { name, label } = field;
    this.type(row, name, value);
    this.notice.set('');
    return this.run(async () => {
      if (value && this.hasLookup(name)) {
        const key = await this.popHelp.findTyped(name, value, label, row.values);
        if (key !== null && key !== value) this.type(row, name, key);
      }
      await this.changeItem(row, name);
    });
  }
  private async changeItem(row: TransactionRow, name: string): Promise<void> {
    const now = () => this.order.rowsOf(row.formNo).find((one) => one.domId === row.domId);
    const value = now()?.values[name];
    if (!value || !this.order.hasItemChange(row.formNo, name)) return;
    await this.order.changeLocally(now()!, name, value);
    await this.order.onItemChange(row, name);
    this.noteChange();
  }

  protected openPopHelp(row: TransactionRow, { name, label }: FormField): Promise<void> {
    return this.run(async () => {
      const key = await this.popHelp.openSuggest(name, row.values[name] ?? '', label, row.values);
      if (key === null) return;
      this.type(row, name, key);
      await this.changeItem(row, name);
    });
  }

  // Group boxes

  protected readonly isExpanded = (name: string): boolean => !this.closedGroups().has(name);
  protected hideShowGroupBtn(name: string): void {
    this.closedGroups.update((closed) => {
      const next = new Set(closed);
      if (!next.delete(name)) next.add(name);
      return next;
    });
  }
  protected showGroups(areOpen: boolean): void {
    this.closedGroups.set(new Set(areOpen ? [] : this.groups().map(({ name }) => name)));
  }

  // Lines

  /**
   * Makes another line the current one, and checks the line that the user leaves, or the header before the first line.
   */
  protected rowSelected(row: TransactionRow): void {
    if (this.isReadOnly() || this.cuurentValidationRow() === rowKeyOf(row)) return;
    const left = this.cuurentValidationRow();
    this.cuurentValidationRow.set(rowKeyOf(row));
    void this.run(async () => {
      await this.leave(left);
      await this.order.onItemChange(row, 'itm_defaultedit');
    });
  }
  /** Makes the header current again. */
  protected headerSelected(): void {
    const left = this.cuurentValidationRow();
    if (!left) return;
    this.cuurentValidationRow.set('');
    void this.run(async () => void (await this.leave(left)));
  }
  private async leave(key: string): Promise<boolean> {
    const rows = key ? this.order.lines().filter((row) => rowKeyOf(row) === key) : [this.order.header()!];
    return this.order.validate(rows);
  }

  protected addDetail(): Promise<void> {
    return this.runAlone(async () => {
      const left = this.cuurentValidationRow();
      if (!(await this.leave(left))) return this.focusFault();
      const row = await this.order.addNewDetailRow();
      this.cuurentValidationRow.set(rowKeyOf(row));
      this.noteChange();
      this.focusField(`Detail2.${this.order.lines().length}.`);
    });
  }
  protected removeDetail(row: TransactionRow): Promise<void> {
    return this.runAlone(async () => {
      await this.order.removeRows([row]);
      if (this.cuurentValidationRow() === rowKeyOf(row)) this.cuurentValidationRow.set('');
      this.noteChange();
    });
  }

  /** Moves the focus to the first field whose id has this beginning, once it shows. */
  private focusField(beginning: string): void {
    setTimeout(() => {
      const fields = document.querySelectorAll<HTMLElement>(`[id^="${beginning}"]`);
      [...fields].find((field) => field.matches('input, select, textarea'))?.focus();
    });
  }
  private findFirstFault(): HTMLElement | null {
    return document.querySelector('.extract-template-content .errorField');
  }
  private focusFault(): void {
    setTimeout(() => this.findFirstFault()?.focus());
  }

  protected upArrowPressed(event: Event): void {
    this.moveFocus(event, -1);
  }
  protected downArrowPressed(event: Event): void {
    this.moveFocus(event, 1);
  }
  /** Moves the focus to the same field of the next line that has it. */
  private moveFocus(event: Event, step: number): void {
    const field = event.target as Element;
    const [, line, name] = /^Detail2\.(\d+)\.(.+)$/.exec(field.id) ?? [];
    if (!line || field.matches('select, textarea')) return;
    for (let at = Number(line) + step; at >= 1 && at <= this.order.lines().length; at += step) {
      const next = document.getElementById(`Detail2.${at}.${name}`);
      if (!next?.matches('input') || !next.checkVisibility()) continue;
      event.preventDefault();
      return next.focus();
    }
  }

  // Documents

  private show(document: ShownDocument): void {
    this.rules.begin(document.name);
    this.document.set(document);
  }

  /** Takes a document of the library. It belongs to the order as soon as the order is saved. */
  protected chooseDocument(): Promise<void> {
    return this.runAlone(async () => {
      const document = await chooseDocument();
      if (!document) return;
      await this.link(document);
      await this.attachedCallback(document);
    });
  }
  private get refId(): string {
    const { EDIT_FLAG, PK_VALUES, EDITOR_ID } = this.editorData;
    return EDIT_FLAG === 'E' ? PK_VALUES : EDITOR_ID;
  }
  private async link({ id, name, type }: ShownDocument): Promise<void> {
    const { OBJ_NAME, REF_SER } = this.editorData;
    const link: DocumentLink = {
      docId: id,
      refSer: REF_SER,
      refId: this.refId,
      documentType,
      fileType: type,
      fileName: name,
      refDescr: name,
    };
    const parameters = { ACTION: 'SAVE_TRAN_LIKN', OBJ_NAME, data: JSON.stringify(link) };
    await page.askSuite({ servlet: documentServlet, method: 'POST', parameters, isRepeatable: true, quiet: true });
  }

  /** Files a new document in the content library, under this order. */
  protected addContent(): Promise<void> {
    const { OBJ_NAME, REF_SER } = this.editorData;
    const place = { objName: OBJ_NAME, title: documentType, refId: this.refId, refSer: REF_SER, docLinkOpt: 'BOTH' };
    return addDocument((document) => void this.runAlone(() => this.attachedCallback(document)), place);
  }

  /** Shows a document, and fills in the values that can be read in it. */
  private async attachedCallback(document: ShownDocument): Promise<void> {
    this.show(document);
    const header = this.order.header()!;
    // The saved order finds its documents by this.
    if ('documents' in header.values)
      this.order.setValues(header, { documents: header.values.documents || this.refId });
    this.noteChange();
    const data = await this.service.extract(document, this.editorData.OBJ_NAME);
    const isEmpty = (name: string) => name in header.values && !this.order.header()!.values[name];
    const found = Object.entries(data.header).filter(([name, value]) => value && isEmpty(name));
    if (found.length) this.order.setValues(header, Object.fromEntries(found));
    for (const [name] of found) await this.changeItem(header, name);
    if (data.lines?.length) await this.setDataExtractedFromPdf(data.lines);
    this.noteChange();
    if (!this.order.lines().some((row) => this.hasFaults(row))) return;
    this.notice.set('Some lines need to be corrected. They are marked.');
    setTimeout(() => this.findFirstFault()?.scrollIntoView({ block: 'center' }));
  }

  private async setDataExtractedFromPdf(lines: readonly Record<string, string>[]): Promise<void> {
    const { length } = this.order.lines();
    const question = `The document has ${lines.length} lines. Put them in place of the ${length} that are there?`;
    if (length && !(await this.ask('Lines', question))) return;
    await this.order.replaceLines(lines);
    this.cuurentValidationRow.set('');
  }

  /** Saves the order, or shows what is wrong with it. */
  protected save(): Promise<void> {
    return this.runAlone(async () => {
      const isHeaderRight = await this.order.validate([this.order.header()!]);
      const areLinesRight = await this.order.validate(this.order.lines());
      if (!isHeaderRight || !areLinesRight) {
        this.notice.set('The order is not saved yet. Please correct what is marked.');
        if (!isHeaderRight) this.showGroups(true);
        return this.focusFault();
      }
      const key = await this.order.finish();
      await this.rules.storeChanges();
      this.isChanged = false;
      await this.kept.drop();
      this.selected.emit({ id: 'saved', value: key });
      plainAlert(`The order ${key} is saved.`);
      this.selected.emit({ id: 'close' });
    });
  }
}
