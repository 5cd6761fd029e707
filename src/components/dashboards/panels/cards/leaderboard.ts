/*
 * Turns each row into the few values that a line of the ranking needs, and draws the lines in the
 * order in which the rows come. Each row names its own columns for title and score, so rows of
 * different shape can stand in one list. A row without a rank still takes up a line, but an empty
 * one that screen readers skip.
 */
import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import type { CardRow } from '../../../../contract/index.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { textIn } from '../../engine/rows.ts';
import { updateImage } from '../model/composite-utils.ts';
import { initialsOf } from '../model/titles.ts';
import { CurrencyFormatPipe } from './currency-format.ts';

/**
 * A list of ranked rows. Empty rows are drawn as empty lines, so that the user's own row is always at the same height.
 */
@Component({
  selector: 'qv-leaderboard',
  imports: [CurrencyFormatPipe, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    ol {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    li {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 0 var(--space-2);
      min-height: 44px;
      padding: 0 var(--space-2);
      border-top: 1px solid var(--line);
    }
    .qv-own {
      border-radius: 8px;
      background: var(--mat-sys-primary-container);
      font-weight: 700;
    }
    .qv-rank {
      flex: none;
      min-width: 1.5em;
      color: var(--ink-soft);
      text-align: end;
    }
    .qv-entry-picture {
      flex: none;
      width: 32px;
      height: 32px;
      overflow: hidden;
      border-radius: 50%;
      color: var(--ink-soft);
      background: var(--ground);
      font-size: var(--text-s);
    }
    .qv-score {
      margin-inline-start: auto;
    }
    .qv-name {
      flex: 1 1 5em;
      overflow-wrap: anywhere;
    }
  `,
  template: `
    <ol>
      @for (entry of rankedEntries(); track $index) {
        <li [class.qv-own]="entry.isOwn" [attr.aria-hidden]="entry.rank ? null : true">
          @if (entry.rank) {
            <span class="qv-rank">{{ entry.rank }}</span>
            <qv-picture class="qv-entry-picture" [src]="entry.image">{{ entry.initials }}</qv-picture>
            <span class="qv-name">{{ entry.name }}</span>
            <span class="qv-score">{{ entry.score | currencyformat }}</span>
          }
        </li>
      }
    </ol>
  `,
})
export class LeaderboardComponent {
  readonly entries = input.required<CardRow[]>();

  /**
   * Neither sorts nor filters: dropping the rows without a rank would move the lines below them
   * up. The row's image is read twice, once raw for the "USER:" mark and once through
   * `updateImage`, which gets a copy so that the input row is not changed.
   */
  protected readonly rankedEntries = computed(() =>
    this.entries().map((entry) => {
      // Needed twice, as the name in the line and for the initials that stand inside the picture
      // element.
      const name = textIn(entry, entry.title_column ?? '');
      return {
        rank: textIn(entry, 'rank'),
        // The ranking marks the user's own row by this image.
        isOwn: String(entry.image).startsWith('USER:'),
        image: updateImage({ ...entry }).image,
        name,
        initials: initialsOf(name),
        score: textIn(entry, entry.score_column ?? ''),
      };
    }),
  );
}
