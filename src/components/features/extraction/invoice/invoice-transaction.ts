import { BreakpointObserver } from '@angular/cdk/layout';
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
import { toSignal } from '@angular/core/rxjs-interop';
import { map } from 'rxjs';
import { messageOf, plainAlert } from '../../../../base/index.ts';
import {
  readExtractedData,
  rowsOfDocument,
  writeDetails,
  type ExtractedData,
  type PluginConfig,
} from '../../../../contract/index.ts';
import { Attempt } from '../../../core/attempt.ts';
import { StoredWork } from '../../../core/stored-work.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';
import { textScale } from '../../../core/text-size.ts';
import { DocumentDeskComponent } from '../documents/document-desk.ts';
import { DocumentViewComponent } from '../documents/document-view.ts';
import { moveFocus } from '../documents/line-keys.ts';
import { SelectionRules } from '../documents/selection-rules.ts';
import { kindOfAttachment, typeOfName, type ShownDocument } from '../documents/shown-document.ts';
import { titleOf } from '../titles.ts';
import { addDocument, chooseDocument } from './choose-document.ts';
import { InvoiceTransactionService } from './invoice-transaction-service.ts';

/** A document that was chosen before the component opened. */
interface ContentData {
  docId: string;
  fileType?: string;
  docName: string;
  /** Values that were extracted from it earlier, as JSON. */
  extractedData?: string;
}

/** An unsent invoice, as the device keeps it. */
interface InvoiceWork {
  document: ShownDocument;
  data: ExtractedData;
  reference: string;
}

/** A supplier's invoice beside the values that were extracted from it. The user corrects and sends them. */
@Component({
  selector: 'invoice-transaction',
  imports: [DocumentDeskComponent, DocumentViewComponent, MessageComponent],
  providers: [SelectionRules],
  host: { class: 'invoice-transaction-content' },
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['../documents/fields.css', '../documents/row-cards.css', './invoice-transaction.css'],
  templateUrl: './invoice-transaction.html',
})
export class InvoiceTransactionComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly titleOf = titleOf;
  /** True if the screen is too narrow for a table, or the text too large: the edge would cut amounts. */
  protected readonly isNarrow = toSignal(
    inject(BreakpointObserver)
      .observe('(max-width: 599px)')
      .pipe(map(({ matches }) => matches || textScale() > 1.3)),
    { initialValue: false },
  );
  protected readonly docDetails = signal<ShownDocument | null>(null);
  /** True until a document is open. Then the user may choose one, or add one to the library. */
  protected readonly showAdd = computed(() => !this.docDetails());
  protected readonly isPdf = computed(() => kindOfAttachment(this.docDetails()?.type ?? '') === 'pdf');
  protected readonly data = signal<ExtractedData | null>(null);
  protected readonly reading = new Attempt();
  protected readonly isSending = signal(false);
  protected readonly headerNames = computed(() => Object.keys(this.data()?.header ?? {}));
  /**
   * Columns of the lines. Their widths, in percent, depend on the longest text in each. `digits` is the length of the
   * longest figure, which must never be cut.
   */
  protected readonly columns = computed(() => {
    const lines = this.data()?.lines ?? [];
    const names = [...new Set(lines.flatMap((line) => Object.keys(line)))];
    const longest = (texts: string[], least: number) =>
      Math.min(24, Math.max(least, ...texts.map(({ length }) => length)));
    const columns = names.map((name) => {
      const texts = lines.map((line) => line[name] ?? '');
      const figures = texts.filter((text) => /^[\d\s.,+-]+$/.test(text));
      return { name, length: longest(texts, 8), digits: longest(figures, 5) };
    });
    const totalLength = columns.reduce((sum, { length }) => sum + length, 0);
    return columns.map(({ name, length, digits }) => ({ name, width: (100 * length) / totalLength, digits }));
  });
  protected readonly canSend = computed(
    () => Boolean(this.data()?.lines?.length) && !this.reading.isRunning() && !this.isSending(),
  );

  private readonly service = inject(InvoiceTransactionService);
  private readonly rules = inject(SelectionRules);
  private readonly storedWork = new StoredWork<InvoiceWork>('invoice-transaction');
  private readonly desk = viewChild(DocumentDeskComponent);
  private isChanged = false;
  /** Reference of the request that sends the rows. It stays the same for each attempt, so that the rows count once. */
  private reference = '';

  constructor() {
    inject(DestroyRef).onDestroy(() => this.storedWork.end());
  }

  ngOnInit(): void {
    const contentData = compDataOf(this.pluginMetadata()).contentData as ContentData | undefined;
    if (!contentData) return void this.resume();
    const { docId, docName, fileType = typeOfName(docName), extractedData } = contentData;
    this.attachedCallback({ id: docId, name: docName, type: fileType }, extractedData);
  }

  isUnsaved(): boolean {
    return this.isChanged;
  }
  goBack(): boolean {
    return this.desk()?.goBack() ?? false;
  }

  /** Continues with an invoice that was not sent before the app was closed. */
  private async resume(): Promise<void> {
    const work = await this.storedWork.find();
    if (!work || this.docDetails()) return;
    this.showDocument(work.document);
    this.data.set(work.data);
    this.reference = work.reference;
    this.isChanged = true;
  }

  protected async choose(): Promise<void> {
    const document = await chooseDocument();
    if (document) this.attachedCallback(document);
  }
  protected async add(): Promise<void> {
    await addDocument((document) => this.showAdd() && this.attachedCallback(document));
  }

  private showDocument(document: ShownDocument): void {
    this.rules.begin(document.name);
    this.docDetails.set(document);
    this.data.set(null);
    this.reading.dropLoad();
    this.isChanged = false;
    this.reference = this.service.referenceOf(document);
  }

  /** Shows a document and its values. They are extracted now, unless `extractedData` has them. */
  private attachedCallback(document: ShownDocument, extractedData?: string): void {
    this.showDocument(document);
    try {
      const extracted = extractedData ? readExtractedData(extractedData) : null;
      if (extracted?.lines) return this.data.set(extracted);
    } catch {
      // If the values cannot be parsed, the service extracts them again.
    }
    void this.extractValues();
  }

  protected async extractValues(): Promise<void> {
    const document = this.docDetails();
    if (!document) return;
    await this.reading.load(
      () => this.service.extract(document),
      (data) => this.data.set(data),
    );
  }

  private updateData(data: ExtractedData): void {
    this.data.set(data);
    this.isChanged = true;
    this.storedWork.keep({ document: this.docDetails()!, data, reference: this.reference });
  }
  protected setHeader(name: string, value: string): void {
    const data = this.data()!;
    this.updateData({ ...data, header: { ...data.header, [name]: value } });
  }
  protected setLine(index: number, name: string, value: string): void {
    const data = this.data()!;
    const lines = data.lines!.map((line, at) => (at === index ? { ...line, [name]: value } : line));
    this.updateData({ ...data, lines });
  }

  /** Sends the rows. They stay on the screen until the server has accepted them. */
  protected save(): Promise<void> {
    return this.send(async (details, document) => {
      plainAlert(await this.service.uplodedDocumentsDetails(details, document, this.reference));
      return true;
    });
  }

  protected downloadExcelFile(): Promise<void> {
    return this.send(async (details, document) => {
      const file = await this.service.downloadExcelFile(details, document);
      const filename = `${document.name.replace(/\.[^.]*$/, '')}.xlsx`;
      const isDone = await page.exportToFile({ data: file, filename });
      if (isDone) plainAlert('Excel file downloaded successfully.');
      return isDone;
    });
  }

  /** Calls `deliver` with the rows, and closes the document if `deliver` returns true. */
  private async send(deliver: (details: string, document: ShownDocument) => Promise<boolean>): Promise<void> {
    const [data, document] = [this.data(), this.docDetails()];
    if (!data?.lines?.length || !document || this.isSending()) return;
    this.isSending.set(true);
    try {
      if (await deliver(writeDetails(rowsOfDocument(data)), document)) {
        await this.rules.storeChanges();
        this.clear();
      }
    } catch (error) {
      plainAlert(messageOf(error));
    }
    this.isSending.set(false);
  }

  protected async cancel(): Promise<void> {
    if (await page.mayCloseComponent(this)) this.clear();
  }
  private clear(): void {
    this.docDetails.set(null);
    this.data.set(null);
    this.reading.dropLoad();
    this.isChanged = false;
    void this.storedWork.drop();
  }

  protected upArrowPressed(event: Event): void {
    moveFocus(event, -1);
  }
  protected downArrowPressed(event: Event): void {
    moveFocus(event, 1);
  }
}
