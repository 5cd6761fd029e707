import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** A tile that shows a text. */
@Component({
  selector: 'test-tile',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<p>{{ text() }}</p>`,
})
export class TestTileComponent {
  readonly text = input('');
}
