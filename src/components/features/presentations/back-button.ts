/*
 * Draws a plain text button by default, or one filled with the primary colour when `isMobile` is
 * set. It declares no output of its own: the native click bubbles from the inner button to the
 * host element, where a parent can bind to it.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { mdiArrowLeft } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';

/** A button with an arrow and the word "Back". The parent listens to its click. */
@Component({
  selector: 'back-button',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    button {
      display: inline-flex;
      align-items: center;
      gap: var(--space-2);
      min-height: 44px;
      padding: 0 var(--space-3);
      border: 0;
      border-radius: 8px;
      color: var(--primary, var(--mat-sys-primary));
      background: none;
      font-weight: 500;
      cursor: pointer;
    }
    .qv-back-mobile {
      color: #fff;
      background: var(--mat-sys-primary);
    }
  `,
  template: ` <button type="button" [class.qv-back-mobile]="isMobile()"><qv-icon [path]="arrow" />Back</button> `,
})
export class BackButtonComponent {
  readonly isMobile = input(false);
  protected readonly arrow = mdiArrowLeft;
}
