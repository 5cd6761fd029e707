import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  input,
  inputBinding,
  output,
  outputBinding,
  signal,
  viewChild,
  ViewContainerRef,
} from '@angular/core';
import { mdiDotsVertical } from '@mdi/js';
import { plainAlert } from '../../../base/index.ts';
import type { DashboardLink } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';

/** A button with the links of a tile, or of the whole dashboard. The menu's code loads when it is first pressed. */
@Component({
  selector: 'qv-links-menu',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (state() !== 'loaded') {
      <button
        type="button"
        class="qv-icon-button"
        aria-haspopup="menu"
        [attr.aria-label]="label()"
        (click)="load($event)"
      >
        @if (state() === 'loading') {
          <span class="qv-loader"></span>
        } @else {
          <qv-icon [path]="more" />
        }
      </button>
    }
    <ng-container #container />
  `,
})
export class LinksMenuComponent {
  readonly links = input.required<DashboardLink[]>();
  /** Name of the button for screen readers. */
  readonly label = input('Links');
  readonly choose = output<DashboardLink>();
  protected readonly more = mdiDotsVertical;
  protected readonly state = signal<'' | 'loading' | 'loaded'>('');
  private readonly destroyRef = inject(DestroyRef);
  private readonly container = viewChild.required('container', { read: ViewContainerRef });

  /** Loads the menu, which comes with a button of its own, and shows it in place of this button. */
  protected async load({ detail }: MouseEvent): Promise<void> {
    if (this.state()) return;
    this.state.set('loading');
    try {
      const { LoadedLinksMenuComponent } = await import('./loaded-links-menu.ts');
      // The user has left the screen.
      if (this.destroyRef.destroyed) return;
      const bindings = [
        inputBinding('links', this.links),
        inputBinding('label', this.label),
        inputBinding('openedBy', () => (detail ? 'mouse' : 'keyboard')),
        outputBinding<DashboardLink>('choose', (link) => this.choose.emit(link)),
      ];
      this.container().createComponent(LoadedLinksMenuComponent, { bindings });
      this.state.set('loaded');
    } catch {
      this.state.set('');
      plainAlert('The links could not be loaded. Please check the network.');
    }
  }
}
