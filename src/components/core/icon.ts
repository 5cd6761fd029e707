import { ChangeDetectionStrategy, Component, input } from '@angular/core';

/** A picture in the text's colour: `<qv-icon [path]="mdiRefresh" />`, with a path of `@mdi/js`. */
@Component({
  selector: 'qv-icon',
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { style: 'display: inline-flex' },
  template: `<svg class="qv-icon" viewBox="0 0 24 24" aria-hidden="true"><path [attr.d]="path()" /></svg>`,
})
export class IconComponent {
  readonly path = input.required<string>();
}
