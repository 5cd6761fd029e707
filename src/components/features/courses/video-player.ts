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
import { viewerServlet, type CourseVideo } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { page } from '../../core/page.ts';
import { CourseApiService } from './course-api-service.ts';

/** Milliseconds of a playing film after which its position is saved. */
const savedEvery = 10_000;

/** Plays one video of a course from where the user has stopped, and saves how far he comes. */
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
    <video
      #film
      controls
      controlslist="nodownload"
      playsinline
      preload="metadata"
      [attr.aria-label]="video().title"
      [src]="address()"
      (loadedmetadata)="start()"
      (timeupdate)="follow()"
      (seeked)="follow()"
      (pause)="save()"
      (ended)="end()"
      (error)="fail()"
    ></video>
    <qv-message [failure]="failure()" (retry)="load()" />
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
  /** Reports that the video was seen to its end, once that is saved or kept for later. */
  readonly seen = output<void>();

  protected readonly downloadVidImg = mdiDownload;
  protected readonly noDownloadVidImg = mdiDownloadOff;
  private readonly courseApiService = inject(CourseApiService);
  private readonly film = viewChild.required<ElementRef<HTMLVideoElement>>('film');
  protected readonly failure = signal('');
  protected readonly isDownloading = signal(false);
  /** The position that was saved last, or from which the film has started. */
  private saved = 0;
  private position = 0;
  private hasStarted = false;

  private readonly parameters = computed(() => {
    const { docId, fileType } = this.video();
    return { ACTION: 'GET_DOCUMENT', DOC_ID: docId, DOC_TYPE: fileType };
  });
  protected readonly address = computed(
    () => this.video().address || page.suiteAddress(viewerServlet, this.parameters()),
  );
  /** True for a film of another server. It can only be played, because its file is not the suite's to give. */
  protected readonly crossOriginControlsFucnt = computed(() => Boolean(this.video().address));

  constructor() {
    const leave = () => document.visibilityState === 'hidden' && this.save();
    document.addEventListener('visibilitychange', leave);
    inject(DestroyRef).onDestroy(() => {
      document.removeEventListener('visibilitychange', leave);
      this.save();
    });
  }

  protected load(): void {
    this.failure.set('');
    this.film().nativeElement.load();
  }
  protected fail(): void {
    this.failure.set(
      navigator.onLine ? 'This video cannot be played now.' : 'Without a network this video cannot be played.',
    );
  }

  protected start(): void {
    this.failure.set('');
    const film = this.film().nativeElement;
    // After a failure it goes on where it was.
    const from = this.hasStarted ? this.position : this.courseApiService.positionOf(this.courseId(), this.video());
    // A film that was seen to its end begins anew.
    this.position = this.saved = from < this.video().time.total - 500 ? from : 0;
    this.hasStarted = true;
    film.currentTime = this.position / 1000;
  }

  protected follow(): void {
    const film = this.film().nativeElement;
    // The film reports 0 before it has reached its position.
    if (!this.hasStarted || film.seeking) return;
    this.position = Math.round(film.currentTime * 1000);
    if (Math.abs(this.position - this.saved) >= savedEvery) this.save();
  }

  protected save(): Promise<void> | undefined {
    if (this.position === this.saved) return undefined;
    this.saved = this.position;
    return this.courseApiService.saveProgress({
      courseId: this.courseId(),
      docId: this.video().docId,
      position: this.position,
    });
  }

  protected async end(): Promise<void> {
    this.position = this.video().time.total;
    await this.save();
    this.seen.emit();
  }

  protected async downloadVideos(): Promise<void> {
    const { docName } = this.video();
    this.isDownloading.set(true);
    try {
      const data = await page.askFile({ servlet: viewerServlet, parameters: this.parameters(), quiet: true });
      await page.exportToFile({ data, filename: docName, type: 'video/mp4' });
    } catch (error) {
      this.failure.set(messageOf(error));
    }
    this.isDownloading.set(false);
  }
}
