/*
 * Gives tests a component that reports a number on a click, and a content that closes its own
 * overlay.
 */
import { Component, inject, input, output } from '@angular/core';
import { OpenOverlay } from './open-overlay.ts';

/** A component that a template holds. */
@Component({
  selector: 'qty-input',
  template: `{{ argKey() }} <button (click)="changed.emit(start() + 1)">{{ start() }}</button>`,
})
export class QuantityInput {
  readonly argKey = input('');
  /**
   * A click emits one more but leaves this as it is: 4 emits 5.
   */
  readonly start = input(0);
  readonly changed = output<number>();
}

/** The content of an overlay. */
@Component({
  selector: 'qv-content-for-tests',
  template: `
    <div class="qv-root" style="height: 200px; overflow: auto">
      <p style="height: 900px">{{ text() }}</p>
      <button type="button" (click)="overlay.close('done')">Done</button>
    </div>
  `,
})
export class OverlayContent {
  readonly text = input('');
  /**
   * Provided by the element injector that each `OpenOverlay` creates for its frame.
   */
  protected readonly overlay = inject(OpenOverlay);
}
