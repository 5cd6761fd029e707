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
import { messageOf } from '../../../base/index.ts';
import type { PluginConfig } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { canPrint, printArea } from './print.ts';
import { QrCodeComponent } from './qr-code.ts';

/** Seconds for which a payload holds. */
const validFor = 600;

/**
 * Shows the signed-in employee's QR code with a countdown. The clock tells its age, not the number of ticks: a phone
 * that has slept never shows an expired one.
 */
@Component({
  selector: 'employee-qr',
  imports: [MessageComponent, QrCodeComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: grid;
      align-content: start;
      justify-items: center;
      gap: var(--space-3);
      padding: var(--space-5) var(--space-3);
      text-align: center;
    }
    .qv-qr-area {
      height: 1.2in;
    }
    p {
      margin: 0;
      font-size: var(--text-field);
      font-variant-numeric: tabular-nums;
    }
  `,
  template: `
    <qv-message [failure]="fault()" (retry)="show()" />
    @if (showQrCode()) {
      <div #area class="qv-qr-area" id="area-to-print">
        <qv-qr-code name="Your QR code" level="M" [size]="110" [data]="empCode()" (failed)="fault.set($event)" />
      </div>
      <p>
        QR will expire in <b>{{ minLeft() }}:{{ secLeft() }}</b> sec.
      </p>
      @if (canPrint) {
        <button type="button" class="qv-main-button" (click)="print(area)">Print</button>
      }
    }
  `,
})
export class EmployeeQrComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly showQrCode = signal(false);
  /** Text of the code. */
  protected readonly empCode = signal('');
  protected readonly fault = signal('');
  private readonly secondsLeft = signal(validFor - 1);
  protected readonly minLeft = computed(() => Math.floor(this.secondsLeft() / 60));
  protected readonly secLeft = computed(() => this.secondsLeft() % 60);
  protected readonly canPrint = canPrint();
  protected readonly print = printArea;
  private takenAt = 0;

  constructor() {
    // Checks the code as soon as the page shows again, without waiting for the timer.
    const look = () => this.tick();
    document.addEventListener('visibilitychange', look);
    const subscription = setInterval(look, 1000);
    inject(DestroyRef).onDestroy(() => {
      clearInterval(subscription);
      document.removeEventListener('visibilitychange', look);
    });
  }
  ngOnInit(): void {
    this.show();
  }

  /** Takes a new payload from the page. */
  protected show(): void {
    this.takenAt = Date.now();
    this.secondsLeft.set(validFor - 1);
    try {
      const { getEncodedQr } = window as { getEncodedQr?: () => string };
      if (!getEncodedQr) throw new Error('This page makes no QR codes.');
      this.empCode.set(getEncodedQr());
      this.showQrCode.set(true);
      this.fault.set('');
    } catch (error) {
      this.showQrCode.set(false);
      this.fault.set(messageOf(error));
    }
  }

  private tick(): void {
    if (!this.showQrCode()) return;
    const seconds = Math.floor((Date.now() - this.takenAt) / 1000);
    // A clock that was set back tells nothing of the code's age.
    if (seconds < 0 || seconds >= validFor) this.show();
    else this.secondsLeft.set(validFor - 1 - seconds);
  }
}
