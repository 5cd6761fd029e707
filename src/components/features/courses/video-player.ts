/*
 * Plays one video and keeps its position in step with the server through `CourseApiService`.
 * `start` sets the position once the metadata are there, `updatePosition` follows the film, and
 * `save` sends the position if it differs from the last saved one. Saving is triggered by
 * progress, a pause, the end, a hidden page and the removal of the component, and these can follow
 * closely on one another. A failure is kept together with the action that repeats it, so one
 * message serves both playing and downloading.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { mdiDownload, mdiDownloadOff } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import { documentRequest, viewerServlet, type CourseVideo } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { page } from '../../core/page.ts';
import { CourseApiService } from './course-api-service.ts';

/** The position is saved whenever it has changed by this many milliseconds. */
const saveInterval = 10_000;

/** Plays a video of a course from where the user has stopped, and saves the position. */
@Component({
  selector: 'video-player',
  imports: [IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
    }
    video {
      display: block;
      width: 100%;
      max-height: 70vh;
      border-radius: var(--radius);
      background: #000;
      aspect-ratio: 16 / 9;
    }
    .qv-film {
      position: relative;
    }
    /* Messages lie on the film. Below it they would move a button away that the user is about to press. */
    .qv-film-messages {
      position: absolute;
      inset: 0 0 auto;
      max-height: 100%;
      overflow: auto;
      border-radius: var(--radius);
      background: var(--ground);
    }
    .qv-player-bar {
      display: flex;
      align-items: center;
      justify-content: flex-end;
      gap: var(--space-2);
      min-height: 44px;
    }
    .qv-player-bar > span {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    .qv-icon-button:disabled {
      opacity: 0.5;
    }
  `,
  template: `
    <div class="qv-film">
      <video
        #film
        controls
        controlslist="nodownload"
        playsinline
        preload="metadata"
        [attr.aria-label]="video().title"
        [src]="address()"
        (loadedmetadata)="start()"
        (timeupdate)="updatePosition()"
        (seeked)="updatePosition()"
        (pause)="save()"
        (ended)="end()"
        (play)="fault.set(null)"
        (error)="fail()"
      ></video>
      <div class="qv-film-messages">
        <qv-message [failure]="fault()?.message ?? ''" (retry)="fault()!.retry()" />
        <qv-message [failure]="courseApiService.fault()" />
      </div>
    </div>
    <div class="qv-player-bar">
      <span>{{ video().title }}</span>
      @if (crossOriginControlsFucnt() || !video().mayDownload) {
        <button type="button" class="qv-icon-button" disabled aria-label="This video cannot be downloaded">
          <qv-icon [path]="noDownloadVidImg" />
        </button>
      } @else {
        <button
          type="button"
          class="qv-icon-button"
          aria-label="Download"
          [disabled]="isDownloading()"
          (click)="downloadVideos()"
        >
          @if (isDownloading()) {
            <span class="qv-loader"></span>
          } @else {
            <qv-icon [path]="downloadVidImg" />
          }
        </button>
      }
    </div>
  `,
})
export class VideoPlayerComponent {
  readonly courseId = input.required<string>();
  readonly video = input.required<CourseVideo>();
  /** Emitted after the video was seen to its end and that was saved. */
  readonly watched = output<void>();

  protected readonly downloadVidImg = mdiDownload;
  protected readonly noDownloadVidImg = mdiDownloadOff;
  protected readonly courseApiService = inject(CourseApiService);
  /**
   * Exists only after the view is created, so it is read in the handlers and not in the
   * constructor.
   */
  private readonly film = viewChild.required<ElementRef<HTMLVideoElement>>('film');
  protected readonly fault = signal<{ message: string; retry(): void } | null>(null);
  protected readonly isDownloading = signal(false);
  /** The position that was saved last, or at which the film has started. All positions are milliseconds. */
  private savedPosition = 0;
  /**
   * Equal to `savedPosition` when there is nothing to save. Both are 0 until `start`, so closing a
   * film that did not load sends nothing.
   */
  private position = 0;
  private hasStarted = false;

  /**
   * Shared by the address of the film and the download, so both ask for the same document.
   */
  private readonly parameters = computed(() => {
    const { docId, fileType } = this.video();
    return documentRequest(docId, fileType);
  });
  protected readonly address = computed(
    () => this.video().address || page.suiteAddress(viewerServlet, this.parameters()),
  );
  /** True for a film on another server. It cannot be downloaded, because the suite does not have the file. */
  protected readonly crossOriginControlsFucnt = computed(() => Boolean(this.video().address));

  constructor() {
    // A page that is put in the background or closed may end without the component being
    // destroyed, so the position is saved as soon as the page is hidden.
    const saveWhenHidden = () => document.visibilityState === 'hidden' && this.save();
    document.addEventListener('visibilitychange', saveWhenHidden);
    inject(DestroyRef).onDestroy(() => {
      // The listener hangs on the document, which outlives the component, and would otherwise keep
      // it in memory and go on calling it.
      document.removeEventListener('visibilitychange', saveWhenHidden);
      this.save();
    });
  }

  /**
   * Makes the element load its source again. On success `loadedmetadata` follows and `start` puts
   * the film back to its position.
   */
  protected load(): void {
    this.fault.set(null);
    this.film().nativeElement.load();
  }
  protected fail(): void {
    const message = navigator.onLine
      ? 'This video cannot be played now.'
      : 'Without a network this video cannot be played.';
    this.fault.set({ message, retry: () => this.load() });
  }

  /**
   * Runs after each loading, also after a retry. A position within the last 500 ms counts as the
   * end: with a total of 60,000 ms, 59,400 is continued and 59,500 starts from 0. Both positions
   * get the same value, so starting alone saves nothing.
   */
  protected start(): void {
    this.fault.set(null);
    const film = this.film().nativeElement;
    // After a failure, the film continues where it was.
    const startPosition = this.hasStarted
      ? this.position
      : this.courseApiService.positionOf(this.courseId(), this.video());
    // A film that was seen to its end starts from the beginning.
    this.position = this.savedPosition = startPosition < this.video().time.total - 500 ? startPosition : 0;
    this.hasStarted = true;
    // The element counts in seconds.
    film.currentTime = this.position / 1000;
  }

  protected updatePosition(): void {
    const film = this.film().nativeElement;
    // The film reports 0 before it has reached its position.
    if (!this.hasStarted || film.seeking) return;
    // Whole milliseconds: 12.5 s become 12,500.
    this.position = Math.round(film.currentTime * 1000);
    // The difference counts in both directions, so a jump back is saved too. After a start at
    // 9,000, the position 12,500 is not saved yet, but 19,000 is.
    if (Math.abs(this.position - this.savedPosition) >= saveInterval) this.save();
  }

  /**
   * Returns undefined if the position is saved already, which callers can await like a promise.
   */
  protected save(): Promise<void> | undefined {
    if (this.position === this.savedPosition) return undefined;
    // Set before the request and not after it, so that a further event during the request does not
    // send the same position again.
    this.savedPosition = this.position;
    return this.courseApiService.saveProgress({
      courseId: this.courseId(),
      docId: this.video().docId,
      position: this.position,
    });
  }

  protected async end(): Promise<void> {
    // Takes the full length instead of the time of the film, which may end slightly before or
    // after it. The saved position is then exactly the end, and the next start begins from 0.
    this.position = this.video().time.total;
    // If the end was saved already this passes at once, and `watched` is still emitted.
    await this.save();
    this.watched.emit();
  }

  /**
   * Fetches the whole file before it is handed over for storing; the button is disabled until
   * then, so one download runs at a time.
   */
  protected async downloadVideos(): Promise<void> {
    const { docName } = this.video();
    this.fault.set(null);
    this.isDownloading.set(true);
    try {
      const data = await page.askFile({ servlet: viewerServlet, parameters: this.parameters(), quiet: true });
      await page.exportToFile({ data, filename: docName, type: 'video/mp4' });
    } catch (error) {
      // The retry runs the whole method again, which also clears this message.
      this.fault.set({ message: messageOf(error), retry: () => void this.downloadVideos() });
    }
    // Reached after success and failure alike, because the error is caught above.
    this.isDownloading.set(false);
  }
}
