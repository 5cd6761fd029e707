import {
  ApplicationRef,
  ChangeDetectionStrategy,
  Component,
  computed,
  inject,
  input,
  output,
  type OnInit,
} from '@angular/core';
import { VeltoGlobal } from '../../../base/index.ts';
import type { PluginConfig } from '../../../contract/index.ts';
import { isBrowserPage } from '../../core/page.ts';
import { compDataOf, type PluginComponent } from '../../core/plugin-host.ts';
import { VXQIntentService } from './intent-service.ts';
import { InteractionComponent } from './interaction.ts';
import { MessagesComponent } from './messages.ts';

/** The frame of an assistant: a header, the conversation, and below it the place to type. */
@Component({
  selector: 'vxq-container',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      position: relative;
      flex-direction: column;
      height: 100%;
      background: var(--ground);
    }
  `,
  template:
    '<ng-content select="vxq-header" /><ng-content select="vxq-content" /><ng-content select="vxq-interaction" />',
})
export class ContainerComponent {}

/** The header in the frame of an assistant. */
@Component({
  selector: 'vxq-header',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex: none;
      align-items: center;
      min-height: 48px;
      padding: 0 48px 0 var(--space-3);
      color: #fff;
      background: var(--mat-sys-primary);
      font-size: var(--text-bar);
      font-weight: 700;
    }
    :host(.showHeader_false) {
      display: none;
    }
  `,
  template: '<ng-content />',
})
export class HeaderComponent {}

/** The part of the frame that holds the conversation. */
@Component({
  selector: 'vxq-content',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      flex: 1 1 auto;
      height: 0;
      min-height: 0;
    }
  `,
  template: '<ng-content />',
})
export class ContentComponent {}

/**
 * The assistant. The user asks in words, typed or spoken, and gets answers, lists and forms. An *intent* is something
 * that the suite can do for him; a form asks for the values that it needs.
 */
@Component({
  selector: 'vxq-assistant',
  imports: [ContainerComponent, ContentComponent, HeaderComponent, InteractionComponent, MessagesComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      height: 100%;
    }
  `,
  template: `
    <vxq-container class="vxq-assistant" [id]="assitantID()" [style.top.px]="0">
      @if (showHeader()) {
        <vxq-header id="vxq_showHeader">{{ headerLableVal }}</vxq-header>
      }
      <vxq-content><vxq-messages [targetId]="targetId()" /></vxq-content>
      <vxq-interaction id="intent-input-container" [assistantID]="assitantID()" [targetId]="targetId()" />
    </vxq-container>
  `,
})
export class VXQAssistantComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  private readonly service = inject(VXQIntentService);
  private readonly application = inject(ApplicationRef);
  private readonly parameters = computed(() => compDataOf(this.pluginMetadata()));
  /** Id of the frame's element. Only "bi-assistant" lets the user say whether he prefers to speak. */
  protected readonly assitantID = computed(() => String(this.parameters().assistantID ?? 'bi-assistant'));
  /** Id of the element around the component, by which the service finds its state. */
  protected readonly targetId = computed(() => String(this.pluginMetadata().get('target-id') ?? this.assitantID()));
  protected readonly showHeader = computed(() => String(this.parameters().showHeader) === 'true');
  protected readonly headerLableVal = 'Assistant';

  ngOnInit(): void {
    const {
      callFrom,
      OBJ_NAME,
      notificationRequest = '',
      notificationResponse = '',
      isVoiceCommand,
    } = this.parameters();
    this.service.loadComponentData(this.targetId(), {
      isBrowser: isBrowserPage(),
      osType: VeltoGlobal.getInstance().deviceOS,
      // The app itself has opened the assistant, not a page or a tile.
      callFromMorvaneTessel: callFrom === 'Morvane_tessel',
      // The object whose intents are offered first. Without one, the assistant greets the user.
      objNameDummy: OBJ_NAME || 'WELCOME',
      isVoiceCommand: isVoiceCommand === 'true',
      notificationRequest: String(notificationRequest),
      notificationResponse: String(notificationResponse),
    });
    void this.service.fetchIntentsDM(this.targetId());
  }

  /** Draws the header at once, because the page may hide it as soon as the assistant has opened. */
  init(): void {
    this.application.tick();
  }

  /** True while the form has values that were not sent. */
  isUnsaved = (): boolean =>
    Object.values(this.service.instance(this.targetId()).formGroup()?.value ?? {}).some((value) => value.trim());

  /** Closes the intent's form. Returns false if none was open. */
  goBack(): boolean {
    const instance = this.service.instance(this.targetId());
    const isFormOpen = instance.formGroup() !== null;
    if (isFormOpen) instance.cancelIntent();
    return isFormOpen;
  }
}
