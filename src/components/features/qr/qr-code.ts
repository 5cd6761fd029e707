import { ChangeDetectionStrategy, Component, effect, input, linkedSignal, output } from '@angular/core';
import type { QRCodeErrorCorrectionLevel } from 'qrcode';
import { messageOf } from '../../../base/index.ts';

/** Dots of the picture for each pixel of its size, so that it is sharp on every screen and on paper. */
const sharpness = 4;

/** Draws a text as a QR code. When the text changes, the earlier code disappears at once. */
@Component({
  selector: 'qv-qr-code',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { style: 'display: block; background: #fff', '[style.width.px]': 'size()', '[style.height.px]': 'size()' },
  template: `
    @if (picture()) {
      <img
        style="display: block; margin: 0; padding: 0"
        [alt]="name()"
        [src]="picture()"
        [width]="size()"
        [height]="size()"
      />
    }
  `,
})
export class QrCodeComponent {
  readonly data = input.required<string>();
  readonly level = input<QRCodeErrorCorrectionLevel>('M');
  /** Width and height in pixels. */
  readonly size = input(110);
  /** Name of the code for screen readers. */
  readonly name = input('QR code');
  readonly failed = output<string>();
  protected readonly picture = linkedSignal({ source: this.data, computation: () => '' });

  constructor() {
    effect((onCleanup) => {
      const [data, width, errorCorrectionLevel] = [this.data(), this.size() * sharpness, this.level()];
      let isCurrent = true;
      onCleanup(() => (isCurrent = false));
      import('qrcode')
        .then(({ default: generator }) => generator.toDataURL(data, { width, errorCorrectionLevel, margin: 2 }))
        .then(
          (picture) => isCurrent && this.picture.set(picture),
          (error) => isCurrent && this.failed.emit(messageOf(error)),
        );
    });
  }
}
