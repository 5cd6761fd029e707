/*
 * Gives tests a small plugin whose unsaved state and inner pages they can steer, and which they
 * reach through the static `last`.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import type { PluginConfig } from '../contract/index.ts';
import { compDataOf, type PluginComponent } from './core/plugin-host.ts';

/** A component with a field, and a second page that Back leaves. */
@Component({
  selector: 'test-form',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<p>{{ title() }}</p>
    <input #field aria-label="Note" (input)="note = field.value" />`,
})
export class TestFormComponent implements PluginComponent {
  /** The component that was opened last. */
  static last: TestFormComponent | undefined;
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();
  protected readonly title = computed(() => String(compDataOf(this.pluginMetadata()).title ?? ''));
  note = '';
  pages = 0;
  isUnsaved = (): boolean => this.note !== '';
  /**
   * Compares the count before lowering it: with `pages` at 1, the first call returns true and the
   * second false.
   */
  goBack = (): boolean => this.pages-- > 0;
  /**
   * Recorded here, not in a constructor, so `last` changes only when `init` is called.
   */
  init(): void {
    TestFormComponent.last = this;
  }
}
