/*
 * Loads the user's tagged records once when the component starts and shows them as buttons that
 * open the record. The request text is built and sent through TagDetailsService, and the answer is
 * parsed before it reaches the feedValue signal, which the template draws. An Attempt holds the
 * loading and failure states for the message below the list, whose retry event runs the same load
 * again.
 */
import { ChangeDetectionStrategy, Component, inject, input, output, signal, type OnInit } from '@angular/core';
import {
  readTaggedEntries,
  taggedEntriesAction,
  type PluginConfig,
  type TaggedEntry,
} from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import { isBrowserPage, page } from '../../core/page.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { TagDetailsService } from './tag-details.ts';

/** A list of the records that the user has tagged. */
@Component({
  selector: 'tagged-entries',
  imports: [MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: var(--measure);
      margin: 0 auto;
      padding: var(--space-3);
    }
    ul {
      display: grid;
      gap: 1px;
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li > button {
      display: grid;
      gap: var(--space-1);
      width: 100%;
      min-height: 56px;
      padding: var(--space-2) var(--space-3);
      border: 0;
      color: var(--ink);
      background: var(--paper);
      text-align: start;
      overflow-wrap: anywhere;
    }
    .qv-tags {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-1);
    }
    .qv-tags > span {
      padding: 2px var(--space-2);
      border-radius: var(--radius);
      background: var(--mat-sys-primary-container);
    }
  `,
  template: `
    @if (isBrowser) {
      <h2>Tagged Entries</h2>
    }
    <ul>
      @for (entry of feedValue(); track entry.OBJ_NAME + entry.REF_ID) {
        <li>
          <button type="button" (click)="open(entry)">
            <b>{{ entry.DESCR || entry.REF_ID }}</b>
            <span class="avatar-sub-text">{{ entry.OBJ_TITLE }} · {{ entry.REF_ID }}</span>
            <span class="qv-tags">
              @for (tag of entry.TAGS; track tag) {
                <span>{{ tag }}</span>
              }
            </span>
          </button>
        </li>
      }
    </ul>
    <qv-message
      [loading]="loading.isRunning()"
      [failure]="loading.failure()"
      [empty]="feedValue()?.length === 0 ? 'Nothing is tagged yet. Lists of records offer tags in their menu.' : ''"
      (retry)="load()"
    />
  `,
})
export class TaggedEntriesComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly isBrowser = isBrowserPage();
  /**
   * Null until the first answer has been read. The template relies on the difference: null shows
   * no hint, while an empty list says that nothing is tagged yet.
   */
  protected readonly feedValue = signal<readonly TaggedEntry[] | null>(null);
  protected readonly loading = new Attempt();
  private readonly service = inject(TagDetailsService);

  ngOnInit(): void {
    void this.load();
  }

  protected async load(): Promise<void> {
    const parameters = this.service.getEncodedParamString(new Map([['ACTION', taggedEntriesAction]]));
    // Parsing is part of the attempt, so an unreadable answer becomes a failure with a retry, just
    // as a failed request does. The list is set only from entries that were read.
    const ask = async () => this.parseEntries(await this.service.getTagDetailsResponse(parameters));
    await this.loading.load(ask, (entries) => this.feedValue.set(entries));
  }
  private parseEntries(text: string): TaggedEntry[] {
    try {
      return readTaggedEntries(text);
    } catch {
      // Replaces the parser's own error by a sentence that can be shown to the user.
      throw new Error('The answer of the server cannot be read. Please try again.');
    }
  }

  /** Shows a record. With the link type "1" it cannot be changed. */
  protected open({ OBJ_NAME, REF_ID, OBJ_TITLE }: TaggedEntry): void {
    // The key ends with a colon, so a REF_ID of "DO-1001" is passed as "DO-1001:". The promise is
    // not awaited, and the list stays as it is.
    void page.invokeDashboardLink({
      linkInfo: { TargetObject: OBJ_NAME, LinkType: '1', LinkTitle: OBJ_TITLE },
      pkFieldValue: `${REF_ID}:`,
      objName: OBJ_NAME,
      isAnyRowSelected: true,
      feedData: '',
    });
  }
}
