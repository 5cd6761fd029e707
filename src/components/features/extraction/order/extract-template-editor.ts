import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { MatMenuModule } from '@angular/material/menu';
import { mdiChevronDown, mdiChevronRight, mdiDotsVertical, mdiPlus, mdiTrashCanOutline } from '@mdi/js';
import { filter, firstValueFrom } from 'rxjs';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import { type FormEvent, type FormField, type PluginConfig, type TransactionRow } from '../../../../contract/index.ts';
import { missingAnswersQuestion } from '../../../../transactions/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { StoredWork } from '../../../core/stored-work.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';
import { AlertDialogService } from '../../../kit/alert-dialog.ts';
import { AttachmentsViewerComponent } from '../documents/attachments-viewer.ts';
import { DocumentDeskComponent } from '../documents/document-desk.ts';
import { DocumentViewComponent } from '../documents/document-view.ts';
import { moveFocus } from '../documents/line-keys.ts';
import { SelectionRules } from '../documents/selection-rules.ts';
import type { ShownDocument } from '../documents/shown-document.ts';
import { InvoiceTransactionService } from '../invoice/invoice-transaction-service.ts';
import { withPlainFigures } from './document-figures.ts';
import { EditorPophelpService, type EditorData } from './editor-pophelp-service.ts';
import { EditorRequestService } from './editor-request-service.ts';
import { OpenOrder, rowKeyOf, type OrderWork, type SavedOrder } from './open-order.ts';
import { OrderDocuments } from './order-documents.ts';
import { OrderFieldComponent } from './order-field.ts';
import { OrderSteps } from './order-steps.ts';
import { ShownFields } from './shown-fields.ts';

/** An unsaved order, as the device keeps it. */
interface EditorWork {
  order: OrderWork;
  editorId: string;
  document: ShownDocument | null;
}

/** The editor of an order with a header and lines, beside the document from which it is filled. */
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
  providers: [
    EditorPophelpService,
    EditorRequestService,
    OpenOrder,
    OrderDocuments,
    OrderSteps,
    SelectionRules,
    ShownFields,
  ],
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
    remove: mdiTrashCanOutline,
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
  protected readonly documents = inject(OrderDocuments);
  protected readonly steps = inject(OrderSteps);
  protected readonly fields = inject(ShownFields);
  private storedWork!: StoredWork<EditorWork>;
  private editorData!: EditorData;

  protected readonly isReadOnly = this.fields.isReadOnly;
  /** True once the order is loaded. */
  protected readonly isOpen = signal(false);
  protected readonly fault = signal('');
  /**
   * True while the whole order is checked. Its fields cannot be changed meanwhile, so that all saved values are
   * checked.
   */
  protected readonly isChecking = signal(false);
  /** The saved order. Its documents are shown until the user chooses a new one. */
  protected readonly transaction = signal<
    { OBJ_NAME: string; REF_ID: string; REF_SER: string; MODULE: string } | undefined
  >(undefined);
  /** True if the saved order has documents. */
  protected readonly hasAttachments = signal(false);
  /** Key of the line with the focus, or empty for the header. The line is checked when the focus leaves it. */
  protected readonly cuurentValidationRow = signal('');
  private readonly desk = viewChild(DocumentDeskComponent);
  private isChanged = false;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.storedWork.end());
  }

  ngOnInit(): void {
    const settings = compDataOf(this.pluginMetadata()) as Partial<EditorData>;
    const text = (name: keyof EditorData) => String(settings[name] ?? '');
    this.editorData = this.documents.editorData = {
      OBJ_NAME: text('OBJ_NAME'),
      STARTFORM: text('STARTFORM') || '1',
      EDITOR_ID: text('EDITOR_ID'),
      EDIT_FLAG: text('EDIT_FLAG') || 'A',
      PK_VALUES: text('PK_VALUES').replace(/:$/, ''),
      NO_OF_FORMS: text('NO_OF_FORMS') || '2',
      REF_SER: text('REF_SER'),
    };
    const { OBJ_NAME, EDIT_FLAG, PK_VALUES, REF_SER } = this.editorData;
    this.fields.editFlag.set(EDIT_FLAG);
    this.storedWork = new StoredWork(`${OBJ_NAME}/${EDIT_FLAG}/${PK_VALUES}`);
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
      await this.lockConfirmed();
      if (!this.isReadOnly()) await this.resume();
      this.isOpen.set(true);
    } catch (error) {
      this.fault.set(messageOf(error));
    }
  }

  /** Shows a confirmed, cancelled or closed record without letting it be changed. */
  private async lockConfirmed(): Promise<void> {
    const { EDIT_FLAG, OBJ_NAME } = this.editorData;
    const message = EDIT_FLAG === 'E' ? await page.findLockMessage(OBJ_NAME, this.order.header()!.values) : '';
    if (!message) return;
    this.editorData.EDIT_FLAG = 'V';
    this.fields.editFlag.set('V');
    plainAlert(message);
  }

  /** Offers to continue with an order that was not saved before the app was closed. */
  private async resume(): Promise<void> {
    const work = await this.storedWork.find();
    if (!work) return;
    const question = 'You started this order earlier. Continue with it? "Cancel" discards what you had entered.';
    const shouldResume = await this.ask('Unfinished order', question);
    if (shouldResume === false) return this.storedWork.drop();
    if (!shouldResume) return;
    // The documents of the order were stored under this id.
    this.editorData.EDITOR_ID = work.editorId;
    await this.order.resume(work.order);
    if (work.document) this.documents.show(work.document);
    this.isChanged = true;
  }

  /**
   * Asks the user a yes-or-no question. Undefined if it was closed without an answer, for instance by a new sign-in.
   */
  private async ask(title: string, question: string): Promise<boolean | undefined> {
    const answers = this.confirmBox.confirm(title, question).pipe(filter((answer) => answer !== ''));
    const answer = await firstValueFrom(answers, { defaultValue: undefined });
    return answer && answer === 'YES';
  }

  private noteChange(): void {
    this.isChanged = true;
    this.storedWork.keep({
      order: this.order.work,
      editorId: this.editorData.EDITOR_ID,
      document: this.documents.shown(),
    });
  }

  // Fields

  protected setValue(row: TransactionRow, name: string, value: string): void {
    this.steps.notice.set('');
    this.requests.removeError(rowKeyOf(row), name);
    this.order.enterValue(row, name, value);
    this.noteChange();
  }

  /** Sets an entered value, and asks for the values that depend on it. A typed name is replaced by its key. */
  protected callLocalItemChange(row: TransactionRow, field: FormField, value: string): Promise<void> {
    const { name, label } = field;
    this.setValue(row, name, value);
    const find = async () => {
      const key = await this.popHelp.findTyped(name, value, label, row.values);
      if (key !== null && key !== value) this.setValue(row, name, key);
    };
    return this.steps.run(() => this.changeItem(row, name, value && this.fields.hasLookup(name) ? find : undefined));
  }
  private async changeItem(row: TransactionRow, name: string, find?: () => Promise<void>): Promise<void> {
    await this.order.changeItem(row, name, find);
    this.noteChange();
  }

  protected openPopHelp(row: TransactionRow, { name, label }: FormField): Promise<void> {
    return this.steps.run(async () => {
      const key = await this.popHelp.openSuggest(name, row.values[name] ?? '', label, row.values);
      if (key === null) return;
      this.setValue(row, name, key);
      await this.changeItem(row, name);
    });
  }

  // Lines

  /**
   * Makes a line the current one, and checks the line that was current before, or the header if there was none.
   */
  protected rowSelected(row: TransactionRow): void {
    if (this.isReadOnly() || this.cuurentValidationRow() === rowKeyOf(row)) return;
    const leftRowKey = this.cuurentValidationRow();
    this.cuurentValidationRow.set(rowKeyOf(row));
    void this.steps.run(async () => {
      await this.validateRow(leftRowKey);
      await this.order.onItemChange(row, 'itm_defaultedit');
    });
  }
  /** Makes the header current again, and checks the line that was current before. */
  protected headerSelected(): void {
    const leftRowKey = this.cuurentValidationRow();
    if (!leftRowKey) return;
    this.cuurentValidationRow.set('');
    void this.steps.run(async () => void (await this.validateRow(leftRowKey)));
  }
  /** Checks the line with this key, or the header if the key is empty. */
  private async validateRow(key: string): Promise<boolean> {
    const rows = key ? this.order.lines().filter((row) => rowKeyOf(row) === key) : [this.order.header()!];
    await this.order.askMissing();
    return this.order.validate(rows);
  }

  protected addDetail(): Promise<void> {
    return this.steps.runAlone(async () => {
      const leftRowKey = this.cuurentValidationRow();
      if (!(await this.validateRow(leftRowKey))) return this.focusFault();
      const row = await this.order.addNewDetailRow();
      this.cuurentValidationRow.set(rowKeyOf(row));
      this.noteChange();
      this.focusField(`Detail2.${this.order.lines().length}.`);
    });
  }
  protected removeDetail(row: TransactionRow): Promise<void> {
    return this.steps.runAlone(async () => {
      await this.order.removeRows([row]);
      if (this.cuurentValidationRow() === rowKeyOf(row)) this.cuurentValidationRow.set('');
      this.noteChange();
    });
  }

  /** After the next drawing, moves the focus to the first field whose id begins so. */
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
    moveFocus(event, -1);
  }
  protected downArrowPressed(event: Event): void {
    moveFocus(event, 1);
  }

  // Documents

  protected chooseDocument(): Promise<void> {
    return this.steps.runAlone(async () => {
      const document = await this.documents.choose();
      if (document) await this.attachedCallback(document);
    });
  }
  protected addContent(): Promise<void> {
    return this.documents.add((document) => void this.steps.runAlone(() => this.attachedCallback(document)));
  }

  /** Shows a document, and fills empty fields with its values. */
  private async attachedCallback(document: ShownDocument): Promise<void> {
    this.documents.show(document);
    const header = this.order.header()!;
    // The saved order finds its documents by this id.
    if ('documents' in header.values)
      this.order.setValues(header, { documents: header.values.documents || this.documents.refId });
    this.noteChange();
    const extracted = await this.requests.untilStopped((signal) =>
      this.service.extract(document, this.editorData.OBJ_NAME, signal),
    );
    const data = withPlainFigures(extracted, this.order.layouts());
    const isEmpty = (name: string) => name in header.values && !this.order.header()!.values[name];
    const newValues = Object.entries(data.header).filter(([name, value]) => value && isEmpty(name));
    if (newValues.length) this.order.setValues(header, Object.fromEntries(newValues));
    for (const [name] of newValues) await this.changeItem(header, name);
    if (data.lines?.length) await this.setDataExtractedFromPdf(data.lines);
    this.noteChange();
    if (!this.order.lines().some((row) => this.fields.hasFaults(row))) return;
    this.steps.notice.set('Some lines need to be corrected. They are marked.');
    setTimeout(() => this.findFirstFault()?.scrollIntoView({ block: 'center' }));
  }

  /** Replaces the lines by those of a document, if the user agrees. */
  private async setDataExtractedFromPdf(lines: readonly Record<string, string>[]): Promise<void> {
    const { length } = this.order.lines();
    const question = `The document has ${lines.length} lines. Put them in place of the ${length} that are there?`;
    if (length && !(await this.ask('Lines', question))) return;
    await this.order.replaceLines(lines);
    this.cuurentValidationRow.set('');
  }

  private async checkAll(): Promise<boolean> {
    this.isChecking.set(true);
    try {
      const isHeaderValid = await this.order.validate([this.order.header()!]);
      if (!isHeaderValid) this.fields.showGroups(true);
      return (await this.order.validate(this.order.lines())) && isHeaderValid;
    } finally {
      this.isChecking.set(false);
    }
  }

  /** Saves the order. Null if it has errors. */
  private async checkAndFinish(): Promise<SavedOrder | null> {
    this.requests.isSaving = true;
    try {
      await this.order.askMissing();
      if (!(await this.checkAll())) return null;
      if (this.order.lacksAnswers && !(await this.requests.askUser('Warning', missingAnswersQuestion))) return null;
      return await this.order.finish();
    } finally {
      this.requests.isSaving = false;
    }
  }

  /** Saves the order. If it has errors, the first one is shown instead. */
  protected save(): Promise<void> {
    return this.steps.runAlone(async () => {
      const saved = await this.checkAndFinish();
      if (!saved) {
        this.steps.notice.set(`The order is not saved yet. ${this.fields.firstFault()}`);
        return this.focusFault();
      }
      // The order is saved, whether or not the rules can be stored.
      void this.rules.storeChanges();
      this.isChanged = false;
      await this.storedWork.drop();
      const { key, warnings } = saved;
      this.selected.emit({ id: 'saved', value: key });
      plainAlert(`${key ? `The order ${key}` : 'The order'} is saved.\n${warnings}`.trim());
      this.selected.emit({ id: 'close' });
    });
  }
}
