import {
  afterRenderEffect,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  linkedSignal,
  viewChild,
} from '@angular/core';
import { mdiCreationOutline } from '@mdi/js';
import { DynamicTemplateComponent } from '../../core/dynamic-template.ts';
import { IconComponent } from '../../core/icon.ts';
import { MarkupDirective } from '../../core/markup.ts';
import { MessageComponent } from '../../core/message.ts';
import { PictureComponent } from '../../core/picture.ts';
import { VXQIntentService } from './intent-service.ts';
import { assistantName, type VXQResponse } from './response.ts';
import { TimeAgoPipe } from './time-ago.ts';

/** Wraps rows for a template that shows a total: returns one record with their number and the rows. */
export const getResponsewithTotal = (response: readonly object[]): object[] => [
  { total: response.length, rows: response },
];

/** One message: a sentence of the user, or an answer of the assistant in markup or by a template. */
@Component({
  selector: 'vxq-message-row',
  imports: [DynamicTemplateComponent, IconComponent, MarkupDirective, MessageComponent, PictureComponent, TimeAgoPipe],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './message-row.css',
  template: `
    @let entry = message();
    @if (entry.failure) {
      <div class="msg-bubble vxq-chat-bubble-from">
        <qv-message [failure]="entry.failure" (retry)="entry.retry?.()" />
      </div>
    } @else if (entry.isWaiting) {
      <p class="vxq-waiting">{{ entry.response }}</p>
    } @else if (entry.response.length) {
      <div id="vxq-style-1" class="msg-bubble" dir="auto" [class]="isOwn() ? 'vxq-to' : 'vxq-chat-bubble-from'">
        <span class="vxq-sender">{{ isOwn() ? 'You:' : 'Assistant:' }}</span>
        @if (entry.template) {
          @for (item of items(); track $index) {
            <dynamic-template [template]="entry.template" [context]="item" />
          }
        } @else if (isOwn()) {
          <span class="vxq-own-text">{{ entry.response }}</span>
        } @else {
          <div [qvMarkup]="markup()"></div>
        }
        @if (entry.modelName) {
          <div class="msg-inferred">
            <qv-picture class="msg-powered-by-icon" [src]="poweredBy"><qv-icon [path]="mark" /></qv-picture>
            <span class="msg-model-name">{{ entry.modelName }}</span>
          </div>
        }
      </div>
      <time aria-live="off" [class.vxq-own]="isOwn()">{{ entry.time | timeAgo: now() }}</time>
    }
  `,
})
export class MessageRowComponent {
  readonly message = input.required<VXQResponse>();
  readonly now = input.required<number>();
  protected readonly poweredBy = '/tarvex/angplugin/assets/images/powered_by.png';
  protected readonly mark = mdiCreationOutline;
  protected readonly isOwn = computed(() => this.message().sentBy !== assistantName);
  protected readonly items = computed(() => {
    const { response, template } = this.message();
    const rows = typeof response === 'string' ? [{ response }] : response;
    return template.includes('context.total') ? getResponsewithTotal(rows) : rows;
  });
  protected readonly markup = computed(() => String(this.message().response));
}

/** The conversation. It scrolls to new messages unless the user has scrolled up. */
@Component({
  selector: 'vxq-messages',
  imports: [MessageComponent, MessageRowComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    section {
      height: 100%;
      overflow-y: auto;
      overscroll-behavior: contain;
    }
    ol {
      max-width: var(--measure);
      margin: 0 auto;
      padding: var(--space-3);
      list-style: none;
    }
    /* Messages out of sight are not drawn. */
    li {
      content-visibility: auto;
      contain-intrinsic-size: auto 72px;
    }
  `,
  template: `
    <section #section id="vxq-message-list" role="log" tabindex="0" aria-label="Conversation" (scroll)="follow()">
      <ol #list class="vxq-message">
        @for (message of messages(); track message) {
          <li><vxq-message-row [message]="message" [now]="now()" /></li>
        }
      </ol>
      <qv-message [loading]="!fault() && !messages().length" [failure]="fault()" (retry)="load()" />
    </section>
  `,
})
export class MessagesComponent {
  /** Id of the assistant's instance. */
  readonly targetId = input.required<string>();
  private readonly service = inject(VXQIntentService);
  private readonly section = viewChild.required<ElementRef<HTMLElement>>('section');
  private readonly list = viewChild.required<ElementRef<HTMLElement>>('list');
  private readonly instance = computed(() => this.service.instance(this.targetId()));
  protected readonly messages = computed(() => this.instance().converstations());
  protected readonly fault = computed(() => this.instance().fault());
  /** The present time, from which the ages of all messages are counted. */
  protected readonly now = linkedSignal({ source: this.messages, computation: () => Date.now() });
  private isAtEnd = true;
  private lastScrollTop = 0;

  constructor() {
    const ending = inject(DestroyRef);
    const clock = setInterval(() => this.now.set(Date.now()), 60_000);
    ending.onDestroy(() => clearInterval(clock));
    const loadAgain = () => this.fault() && this.load();
    window.addEventListener('online', loadAgain);
    ending.onDestroy(() => window.removeEventListener('online', loadAgain));
    // The end moves when a template is drawn later, or when the keyboard opens.
    const observer = new ResizeObserver(() => this.isAtEnd && this.scrollToEnd());
    ending.onDestroy(() => observer.disconnect());
    afterRenderEffect(() => {
      for (const { nativeElement } of [this.section(), this.list()]) observer.observe(nativeElement);
    });
    afterRenderEffect((onCleanup) => onCleanup(this.instance().events.on('end', () => this.showEnd())));
  }

  protected load(): void {
    void this.service.fetchIntentsDM(this.targetId());
  }

  private showEnd(): void {
    this.isAtEnd = true;
    this.scrollToEnd();
  }
  /** Scrolls to the end, but not past the beginning of the last message, so that a long answer is read from there. */
  private scrollToEnd(): void {
    const section = this.section().nativeElement;
    const { scrollTop, scrollHeight, clientHeight } = section;
    const lastMessage = this.list().nativeElement.lastElementChild;
    const start = lastMessage ? lastMessage.getBoundingClientRect().top - section.getBoundingClientRect().top : 0;
    section.scrollTop = Math.max(scrollTop, Math.min(scrollTop + start, scrollHeight - clientHeight));
  }
  /** Notes whether the user is at the end, so that new messages scroll only then. */
  protected follow(): void {
    const { scrollTop, clientHeight, scrollHeight } = this.section().nativeElement;
    // The end also moves away when the conversation grows. Only scrolling up means that the user has left it.
    this.isAtEnd = scrollHeight - scrollTop - clientHeight < 40 || (this.isAtEnd && scrollTop >= this.lastScrollTop);
    this.lastScrollTop = scrollTop;
  }
}
