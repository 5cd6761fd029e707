import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { outputFromObservable } from '@angular/core/rxjs-interop';
import { Subject } from 'rxjs';

/**
 * Shows that something has failed, is loading or is empty: the first of these that is true, or nothing. A failure has a
 * button to try again if the parent listens to `retry`.
 */
@Component({
  selector: 'qv-message',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: ':host { display: block }',
  template: `
    @if (failure()) {
      <div class="qv-message" role="alert">
        {{ failure() }}
        @if (retries.observed) {
          <button type="button" (click)="retries.next()">Try again</button>
        }
      </div>
    } @else if (loading()) {
      <div class="qv-message" role="status" aria-label="Loading"><span class="qv-loader"></span></div>
    } @else if (empty()) {
      <p class="qv-message">{{ empty() }}</p>
    }
  `,
})
export class MessageComponent {
  readonly loading = input(false);
  readonly failure = input('');
  /** Says that there is nothing to show, for instance "No visits today". Set only while that is so. */
  readonly empty = input('');
  protected readonly retries = new Subject<void>();
  readonly retry = outputFromObservable(this.retries);
}
