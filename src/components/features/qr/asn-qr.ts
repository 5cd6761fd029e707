import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
  type OnInit,
} from '@angular/core';
import { MatButtonModule } from '@angular/material/button';
import { getRandomNumber } from '../../../base/index.ts';
import type { DashboardRow, PluginConfig, ShippingCode, ShippingCodes } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { throwIfRefused } from '../../core/server.ts';
import { textIn } from '../../dashboards/engine/rows.ts';
import { canPrint, printArea } from './print.ts';
import { QrCodeComponent } from './qr-code.ts';
import { WMSService } from './wms-service.ts';

/** QR codes of a shipping notice (ASN), one for each line. Opened from a row, it shows the notice of that row. */
@Component({
  selector: 'asn-qr',
  imports: [MatButtonModule, MessageComponent, QrCodeComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './asn-qr.css',
  template: `
    @if (generateAsn()) {
      <form class="qv-asn-form" (submit)="$event.preventDefault(); generate(number.value)">
        <label>
          Shipping notice
          <input #number class="qv-field" required [value]="asnNo()" />
        </label>
        <button type="submit" class="qv-main-button" [disabled]="loading.isRunning()">Show codes</button>
      </form>
    }
    @if (reGenerateAsn()) {
      <form class="qv-asn-form" (submit)="$event.preventDefault(); makeNew(line.value)">
        <label>
          New codes for
          <select #line class="qv-field">
            <option value="ALL">All lines</option>
            @for (code of jsonData(); track code.line) {
              <option [value]="code.line">{{ code.line }}: {{ code.descr }}</option>
            }
          </select>
        </label>
        <p>Codes that were printed before will no longer be valid.</p>
        <button type="submit" class="qv-main-button" [disabled]="loading.isRunning()">Make new codes</button>
        <button matButton type="button" (click)="leaveNew()">Cancel</button>
      </form>
    }
    <qv-message [loading]="loading.isRunning()" [failure]="loading.failure()" />
    @if (showQrCode()) {
      <div #area id="area-to-print" class="qv-asn-codes">
        @for (code of jsonData(); track code.line) {
          <figure>
            <qv-qr-code
              [data]="code.data"
              [size]="160"
              [name]="'QR code of line ' + code.line"
              (failed)="loading.failure.set($event)"
            />
            <figcaption>
              <b>{{ asnNo() }} / {{ code.line }}</b>
              <div>{{ code.descr }}</div>
              <div>Quantity {{ code.qty }}</div>
            </figcaption>
          </figure>
        }
      </div>
    }
    @if (generateAsn()) {
      <div class="qv-asn-buttons">
        <button
          type="button"
          class="qv-main-button"
          [disabled]="!showQrCode() || loading.isRunning()"
          (click)="regenerate()"
        >
          Regenerate
        </button>
        @if (canPrint && showQrCode()) {
          <button matButton type="button" [disabled]="areUncertain()" (click)="print()">Print</button>
        }
      </div>
    }
  `,
})
export class AsnQrComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  /** Whether the form shows that asks for a notice, and the one that asks for the lines that need new codes. */
  protected readonly generateAsn = signal(true);
  protected readonly reGenerateAsn = signal(false);
  protected readonly jsonData = signal<ShippingCode[]>([]);
  protected readonly showQrCode = computed(() => this.jsonData().length > 0);
  /** True while the server may have made other codes than those on screen, because its answer is missing. */
  protected readonly areUncertain = signal(false);
  protected readonly asnNo = signal('');
  protected readonly loading = new Attempt();
  protected readonly canPrint = canPrint();
  private readonly area = viewChild<ElementRef<HTMLElement>>('area');
  private readonly line = viewChild<ElementRef<HTMLElement>>('line');
  private readonly service = inject(WMSService);
  /** References of requests for new codes, by the chosen lines. They stay until the server has made the codes. */
  private references: Record<string, string> = {};

  constructor() {
    // The form appears above the codes, and may be out of sight. The focus brings it into view.
    effect(() => this.line()?.nativeElement.focus());
  }
  ngOnInit(): void {
    const row = (compDataOf(this.pluginMetadata()).feedData as DashboardRow | undefined) ?? {};
    this.asnNo.set(textIn(row, 'ASN_NO'));
    if (this.asnNo()) void this.generate(this.asnNo());
  }

  /** Loads and shows the codes of a notice. */
  protected async generate(asnNo: string): Promise<void> {
    const enteredNo = asnNo.trim();
    if (!enteredNo) return;
    this.reGenerateAsn.set(false);
    // While the new codes load, those of the other notice must not show under its number.
    if (enteredNo !== this.asnNo()) this.jsonData.set([]);
    this.asnNo.set(enteredNo);
    await this.loadCodes(() => this.service.getQRData(enteredNo));
  }

  /** Opens the form that asks for the lines that need new codes. */
  protected regenerate(): void {
    this.references = {};
    this.reGenerateAsn.set(true);
  }

  /** Closes the form. Codes that may no longer be valid are loaded again. */
  protected leaveNew(): void {
    this.reGenerateAsn.set(false);
    if (this.areUncertain()) void this.generate(this.asnNo());
  }

  protected async makeNew(line: string): Promise<void> {
    this.areUncertain.set(true);
    const reference = (this.references[line] ??= String(getRandomNumber()));
    const isDone = await this.loadCodes(() => this.service.regenrateQrData(this.asnNo(), line, reference));
    if (isDone) this.reGenerateAsn.set(false);
  }

  private async loadCodes(ask: () => Promise<ShippingCodes>): Promise<boolean> {
    const isDone = await this.loading.run(async () => {
      const answer = await ask();
      throwIfRefused(answer);
      if (!answer.codes) throw new Error('The server has sent no codes. Please try again.');
      this.jsonData.set(answer.codes);
      this.areUncertain.set(false);
    });
    if (isDone && !this.jsonData().length) this.loading.failure.set('This shipping notice has no lines.');
    return isDone;
  }

  protected print(): void {
    void printArea(this.area()!.nativeElement);
  }
}
