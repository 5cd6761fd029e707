/*
 * Shows two assistants in one page, each with a required configuration of its own, so that a test
 * can tell whether answers land in the right conversation.
 */
import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import type { PluginConfig } from '../../../contract/index.ts';
import { VXQAssistantComponent } from './assistant.ts';

/** Two open assistants. */
@Component({
  selector: 'vxq-assistant-pair',
  imports: [VXQAssistantComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<vxq-assistant [pluginMetadata]="first()" /><vxq-assistant [pluginMetadata]="second()" />`,
})
export class AssistantPairComponent {
  readonly first = input.required<PluginConfig>();
  readonly second = input.required<PluginConfig>();
}
