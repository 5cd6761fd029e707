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
import { getRandomNumber, messageOf, plainAlert } from '../../../../base/index.ts';
import {
  readExtractedData,
  rowsOfDocument,
  writeDetails,
  type ExtractedData,
  type PluginConfig,
} from '../../../../contract/index.ts';
import { MessageComponent } from '../../../core/message.ts';
import { page } from '../../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../../core/plugin-host.ts';
import { DocumentDeskComponent } from '../documents/document-desk.ts';
import { DocumentViewComponent } from '../documents/document-view.ts';
import { SelectionRules } from '../documents/selection-rules.ts';
import { kindOfAttachment, typeOfName, type ShownDocument } from '../documents/shown-document.ts';
import { KeptWork } from '../kept-work.ts';
import { titleOf } from '../titles.ts';
import { addDocument, chooseDocument } from './choose-document.ts';
import { InvoiceTransactionService } from './invoice-transaction-service.ts';

/** A document that was chosen before the component opened. */
interface ContentData {
  docId: string;
  fileType?: string;
  docName: string;
  /** JSON text of its values. */
  extractedData?: string;
}

interface Work {
  document: ShownDocument;
  data: ExtractedData;
  reference: string;
}

/** A supplier's invoice beside the values that were read out of it. */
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
  /** True when there is no room for a table. */
  protected readonly isNarrow = toSignal(
    inject(BreakpointObserver)
      .observe('(max-width: 599px)')
      .pipe(map(({ matches }) => matches)),
    { initialValue: false },
  );
  protected readonly docDetails = signal<ShownDocument | null>(null);
  protected readonly showAdd = computed(() => !this.docDetails());
  protected readonly isPdf = computed(() => kindOfAttachment(this.docDetails()?.type ?? '') === 'pdf');
  protected readonly data = signal<ExtractedData | null>(null);
  protected readonly isReading = signal(false);
  protected readonly isSending = signal(false);
  protected readonly fault = signal('');
  protected readonly headerNames = computed(() => Object.keys(this.data()?.header ?? {}));
  /** Columns of the lines, each with its share of the width: a long text gets more. */
  protected readonly columns = computed(() => {
    const lines = this.data()?.lines ?? [];
    const names = [...new Set(lines.flatMap((line) => Object.keys(line)))];
    const lengths = names.map((name) => Math.min(24, Math.max(8, ...lines.map((line) => line[name]?.length ?? 0))));
    const whole = lengths.reduce((sum, length) => sum + length, 0);
    return names.map((name, index) => ({ name, width: (100 * lengths[index]!) / whole }));
  });
  protected readonly canSend = computed(
    () => Boolean(this.data()?.lines?.length) && !this.isReading() && !this.isSending(),
  );

  private readonly service = inject(InvoiceTransactionService);
  private readonly rules = inject(SelectionRules);
  private readonly kept = new KeptWork<Work>('invoice-transaction');
  private readonly desk = viewChild(DocumentDeskComponent);
  private isChanged = false;
  /** Reference of the request that sends this document. It stays until the server has taken the rows. */
  private reference = '';

  constructor() {
    inject(DestroyRef).onDestroy(() => this.kept.end());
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

  /** Goes on with what was entered before the app was closed. */
  private async resume(): Promise<void> {
    const work = await this.kept.find();
    if (!work || this.docDetails()) return;
    this.begin(work.document);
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

  private begin(document: ShownDocument): void {
    this.rules.begin(document.name);
    this.docDetails.set(document);
    this.data.set(null);
    this.fault.set('');
    this.isChanged = false;
    this.reference = String(getRandomNumber());
  }

  /** Shows a document, with its values where they are known already. */
  private attachedCallback(document: ShownDocument, extractedData?: string): void {
    this.begin(document);
    try {
      const known = extractedData ? readExtractedData(extractedData) : null;
      if (known?.lines) return this.data.set(known);
    } catch {
      // Values that cannot be parsed are read anew by the service.
    }
    void this.read();
  }

  protected async read(): Promise<void> {
    const document = this.docDetails();
    if (!document) return;
    this.isReading.set(true);
    this.fault.set('');
    try {
      const data = await this.service.extract(document);
      if (document === this.docDetails()) this.data.set(data);
    } catch (error) {
      if (document === this.docDetails()) this.fault.set(messageOf(error));
    }
    if (document === this.docDetails()) this.isReading.set(false);
  }

  private change(data: ExtractedData): void {
    this.data.set(data);
    this.isChanged = true;
    this.kept.keep({ document: this.docDetails()!, data, reference: this.reference });
  }
  protected setHeader(name: string, value: string): void {
    const data = this.data()!;
    this.change({ ...data, header: { ...data.header, [name]: value } });
  }
  protected setLine(index: number, name: string, value: string): void {
    const data = this.data()!;
    const lines = data.lines!.map((line, at) => (at === index ? { ...line, [name]: value } : line));
    this.change({ ...data, lines });
  }

  /** Sends the rows. They stay until the server has taken them. */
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

  /** Hands the rows to `carry`, and ends the work on the document when `carry` resolves to true. */
  private async send(carry: (details: string, document: ShownDocument) => Promise<boolean>): Promise<void> {
    const [data, document] = [this.data(), this.docDetails()];
    if (!data?.lines?.length || !document || this.isSending()) return;
    this.isSending.set(true);
    try {
      if (await carry(writeDetails(rowsOfDocument(data)), document)) {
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
    this.isReading.set(false);
    this.isChanged = false;
    void this.kept.drop();
  }

  protected upArrowPressed(event: Event): void {
    this.moveFocus(event, -1);
  }
  protected downArrowPressed(event: Event): void {
    this.moveFocus(event, 1);
  }
  /** Moves the focus to the same field of another line. */
  private moveFocus(event: Event, step: number): void {
    const [, line, name] = /^detail\.2\.(\d+)\.(.+)$/.exec((event.target as Element).id) ?? [];
    const next = line && document.getElementById(`detail.2.${Number(line) + step}.${name}`);
    if (!next) return;
    event.preventDefault();
    next.focus();
  }
}
