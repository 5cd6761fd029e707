import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output } from '@angular/core';
import { pictureAddress } from './page.ts';

/**
 * A picture of the server, in the size of its element. Where there is none, or it cannot be loaded, its content shows:
 * `<qv-picture class="photo" [src]="row.PHOTO"><qv-icon [path]="person" /></qv-picture>`
 */
@Component({
  selector: 'qv-picture',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: inline-flex;
      align-items: center;
      justify-content: center;
    }
    .qv-picture {
      width: 100%;
      height: 100%;
      margin: 0;
      padding: 0;
      object-fit: contain;
    }
  `,
  template: `
    @if (address() && !isBroken()) {
      <img class="qv-picture" [alt]="alt()" [src]="address()" (error)="replace()" />
    } @else {
      <ng-content />
    }
  `,
})
export class PictureComponent {
  readonly src = input<string | null | undefined>('');
  readonly alt = input('');
  protected readonly address = computed(() => pictureAddress(this.src() ?? ''));
  protected readonly isBroken = linkedSignal({ source: this.address, computation: () => false });
  readonly failed = output<void>();

  protected replace(): void {
    this.isBroken.set(true);
    this.failed.emit();
  }
}
