/*
 * Draws the videos of a course as a list of buttons and tells the host which one was clicked. The
 * host owns the list and the current video; the component itself keeps only the flag that cuts the
 * list to six. Flag and list feed `shownVideos`, which the template draws, and a click passes
 * through `onSelectVideo` to the output. The mark on the current video moves only when the host
 * passes a new `currentItem`.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { mdiPlayCircle } from '@mdi/js';
import type { CourseVideo } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { VideoPreviewComponent } from './video-preview.ts';

/** Writes a duration as minutes and seconds, "01:05". Full hours are left out. */
export const durationOf = (milliseconds: number): string =>
  new Date(milliseconds > 0 ? milliseconds % 3_600_000 : 0).toISOString().slice(14, 19);

/** The list from which the user chooses a video of a course. */
@Component({
  selector: 'video-playlist',
  imports: [IconComponent, VideoPreviewComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './sections.css',
  styles: `
    ol {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    .qv-video {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      width: 100%;
      min-height: 60px;
      padding: var(--space-2);
      border: 0;
      border-radius: var(--radius);
      color: var(--ink);
      background: none;
      text-align: start;
      cursor: pointer;
    }
    .qv-video[aria-current] {
      background: var(--mat-sys-primary-container);
    }
    .qv-video-preview {
      flex: none;
      width: 56px;
      height: 40px;
    }
    .qv-video-title {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    qv-icon {
      color: var(--mat-sys-primary);
    }
  `,
  template: `
    <div class="qv-section-head">
      <h3>Playlist</h3>
      @if (videoList().length > 6) {
        <button type="button" (click)="showAll.set(!showAll())">
          {{ showAll() ? 'See all (' + videoList().length + ')' : 'See Less' }}
        </button>
      }
    </div>
    <ol>
      @for (item of shownVideos(); track item.docId) {
        <li>
          <button
            type="button"
            class="qv-video"
            [attr.aria-current]="item.docId === currentItem()?.docId ? 'true' : null"
            (click)="onSelectVideo(item, $index)"
          >
            <qv-video-preview class="qv-video-preview" [src]="item.imagePath" [fileType]="item.fileType" />
            <span class="qv-video-title">{{ item.title || item.docName }}</span>
            <span>{{ durationOf(item.time.total) }}</span>
            <qv-icon [path]="play" />
          </button>
        </li>
      }
    </ol>
  `,
})
export class VideoPlaylistComponent {
  /**
   * `docId` must be unique in the list: the rows are tracked by it, and videos that share it would
   * be marked as current together.
   */
  readonly videoList = input.required<readonly CourseVideo[]>();
  /**
   * Compared by `docId` only, so the copy that `onSelect` emits can be passed back here.
   */
  readonly currentItem = input<CourseVideo | null>(null);
  readonly onSelect = output<CourseVideo>();

  protected readonly play = mdiPlayCircle;
  protected readonly durationOf = durationOf;
  /** True while only six videos are shown, and "See all" is offered. */
  protected readonly showAll = signal(true);
  /**
   * The cut starts at the first video, so a row has the same index in the short and in the full
   * list. Of eight videos, the short list shows indexes 0 to 5.
   */
  protected readonly shownVideos = computed(() => (this.showAll() ? this.videoList().slice(0, 6) : this.videoList()));

  protected onSelectVideo(item: CourseVideo, index: number): void {
    // The index, counted from 0, goes into a copy, so that the host's own object stays unchanged.
    this.onSelect.emit({ ...item, index });
  }
}
