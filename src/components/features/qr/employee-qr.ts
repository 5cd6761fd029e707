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

/** Seconds for which a code is valid. */
const validFor = 600;

/**
 * Shows the signed-in employee's QR code with a countdown. The age of the code is measured by the clock, as the timer
 * stops while a phone sleeps: an expired code is replaced at once.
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
  private createdAt = 0;

  constructor() {
    // Checks the code as soon as the page shows again, without waiting for the timer.
    const checkAge = () => this.tick();
    document.addEventListener('visibilitychange', checkAge);
    const subscription = setInterval(checkAge, 1000);
    inject(DestroyRef).onDestroy(() => {
      clearInterval(subscription);
      document.removeEventListener('visibilitychange', checkAge);
    });
  }
  ngOnInit(): void {
    this.show();
  }

  /** Shows a new code, whose text comes from the page. */
  protected show(): void {
    this.createdAt = Date.now();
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
    const seconds = Math.floor((Date.now() - this.createdAt) / 1000);
    // After the clock was set back, the age of the code is not known.
    if (seconds < 0 || seconds >= validFor) this.show();
    else this.secondsLeft.set(validFor - 1 - seconds);
  }
}
