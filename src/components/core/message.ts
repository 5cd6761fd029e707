import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { outputFromObservable } from '@angular/core/rxjs-interop';
import { Subject } from 'rxjs';

/**
 * Shows in place of a content that it is loading, has failed or is empty: the first that holds, and nothing when none
 * does. A failure can be tried again where `retry` is listened to.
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
  /** Text for an empty content. It is set only while the content is empty. */
  readonly empty = input('');
  protected readonly retries = new Subject<void>();
  readonly retry = outputFromObservable(this.retries);
}
