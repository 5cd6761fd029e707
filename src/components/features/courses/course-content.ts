/*
 * Shows one loaded course: a player for the current video, the playlist, the questions in an
 * overlay and the ratings. The current video, the score and the rating start from the inputs, can
 * be changed here, and start anew when their inputs change. A video that ends is noted in a set,
 * and once no video is left unseen the parent is told. Ratings go to the server through the course
 * service, which the parent provides; the new stars show before the answer arrives.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  viewChild,
  type TemplateRef,
} from '@angular/core';
import { mdiChevronLeft } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import type { Course, CourseContent, CourseVideo } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import { CourseApiService } from './course-api-service.ts';
import { CourseQuestionsComponent } from './questions.ts';
import { StarRatingComponent } from './star-rating.ts';
import { VideoPlayerComponent } from './video-player.ts';
import { VideoPlaylistComponent } from './video-playlist.ts';

/** An open course: its videos, questions and ratings. */
@Component({
  selector: 'course-content',
  imports: [
    CourseQuestionsComponent,
    IconComponent,
    MessageComponent,
    StarRatingComponent,
    VideoPlayerComponent,
    VideoPlaylistComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrl: './sections.css',
  styles: `
    :host {
      container: course / inline-size;
    }
    .qv-course {
      display: grid;
      gap: var(--space-3);
    }
    .qv-course > * {
      min-width: 0;
    }
    @container course (min-width: 48rem) {
      .qv-course {
        grid-template-columns: minmax(0, 2fr) minmax(0, 1fr);
        align-items: start;
      }
    }
    .qv-course-bar {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: space-between;
      gap: var(--space-2);
    }
    .qv-previous-video {
      display: inline-flex;
      align-items: center;
      min-height: 44px;
      padding: 0 var(--space-2) 0 0;
      border: 0;
      color: var(--mat-sys-primary);
      background: none;
      font-weight: 500;
      cursor: pointer;
    }
    .qv-previous-video:disabled {
      color: var(--ink-soft);
      opacity: 0.6;
    }
    .qv-remarks {
      margin: 0;
      padding: 0;
      list-style: none;
    }
    .qv-remarks > li {
      padding: var(--space-2) 0;
      border-bottom: 1px solid var(--line);
    }
    .qv-all-ratings {
      display: block;
      max-width: 480px;
    }
    .qv-own-rating {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: 0 var(--space-3);
    }
  `,
  template: `
    @if (currentItem(); as video) {
      <div class="qv-course">
        <div>
          <div #top></div>
          <!-- Each video gets a new player. -->
          @for (item of [video]; track item.docId) {
            <video-player [courseId]="selectedCourse().courseId" [video]="item" (watched)="setSeen(item)" />
          }
          <div class="qv-course-bar">
            <button
              type="button"
              class="qv-previous-video"
              [disabled]="currentIndex() === 0"
              (click)="onClickOfPrevious()"
            >
              <qv-icon [path]="left" />Previous video
            </button>
            @if (content().questionList.length) {
              <button type="button" class="qv-main-button" (click)="openQuestions()">
                Questions ({{ content().questionList.length }})
              </button>
            }
          </div>
        </div>
        <video-playlist [videoList]="videoList()" [currentItem]="video" (onSelect)="select($event)" />
      </div>
    } @else {
      <qv-message empty="This course has no videos yet." />
    }
    @let ratings = rating();
    <div class="qv-section-head"><h3>Ratings</h3></div>
    <div class="qv-own-rating">
      Your rating
      <star-rating [isResponsive]="true" [rate]="ratings.own" (updateRate)="rate($event)" />
    </div>
    <qv-message [failure]="ratingFault()" />
    <star-rating
      class="qv-all-ratings"
      [rate]="ratings.rate"
      [ratingDetail]="true"
      [overallRatings]="ratings.overallRatings"
      (filterBy)="starFilter.set(starFilter() === $event ? 0 : $event)"
    />
    @if (starFilter()) {
      <div class="qv-section-head">
        <span>Ratings with {{ starFilter() }} {{ starFilter() === 1 ? 'star' : 'stars' }}</span>
        <button type="button" (click)="starFilter.set(0)">Show all</button>
      </div>
    }
    <ul class="qv-remarks">
      @for (remark of remarks(); track $index) {
        <li>
          <b>{{ remark.userName }}</b> <star-rating [isSmallRatings]="true" [rate]="remark.rate" />
          <div>{{ remark.text }}</div>
        </li>
      }
    </ul>
    <qv-message [empty]="remarks().length ? '' : 'Nobody has written about it yet.'" />

    <ng-template #questions>
      <course-questions
        [courseId]="selectedCourse().courseId"
        [categoryDesc]="content().categoryDesc"
        [questionList]="content().questionList"
        [score]="score()"
        (finished)="score.set($event)"
      />
    </ng-template>
  `,
})
export class CourseContentComponent {
  readonly selectedCourse = input.required<Course>();
  readonly content = input.required<CourseContent>();
  readonly videoList = input.required<readonly CourseVideo[]>();
  readonly onCourseComplete = output<void>();

  protected readonly left = mdiChevronLeft;
  private readonly courseApiService = inject(CourseApiService);
  /**
   * Optional, because the element stands inside the block that is rendered only when there is a
   * video.
   */
  private readonly top = viewChild<ElementRef<HTMLElement>>('top');
  /**
   * Can be required, because the template stands outside all conditional blocks and so exists even
   * for a course without videos.
   */
  private readonly questions = viewChild.required<TemplateRef<unknown>>('questions');

  /** The video that is shown: the one that the user has seen last, until he chooses another one. */
  protected readonly currentItem = linkedSignal<CourseVideo | null>(() => {
    const videos = this.videoList();
    // With videos a, b, c and lastDocId "b" this starts at b. If the id is missing from the list
    // it starts at a, and an empty list gives null, which shows the message instead of the player.
    return videos.find(({ docId }) => docId === this.content().lastDocId) ?? videos[0] ?? null;
  });
  /**
   * Compares ids rather than objects, so the position is still found if the list holds another
   * object for the same video. It is -1 when there is no current video.
   */
  protected readonly currentIndex = computed(() =>
    this.videoList().findIndex(({ docId }) => docId === this.currentItem()?.docId),
  );
  /** Videos that were seen to their end since the course opened. */
  private readonly seenVideoIds = new Set<string>();
  /**
   * Kept here and not in the overlay, so that a score reported by the finished event is passed in
   * again when the questions are opened another time.
   */
  protected readonly score = linkedSignal(() => this.content().score);
  /**
   * Writable, so that a rating can be shown before the server confirms it. New content replaces it
   * with the loaded rating.
   */
  protected readonly rating = linkedSignal(() => this.content().rating);
  protected readonly ratingFault = signal('');
  /** Only remarks with this number of stars are shown; 0 for all. */
  protected readonly starFilter = signal(0);
  /**
   * The filter works on the current rating, so remarks that come with a newly saved rating pass
   * through it as well. With filter 4, only remarks with a rate of exactly 4 remain.
   */
  protected readonly remarks = computed(() =>
    this.rating().remarks.filter(({ rate }) => !this.starFilter() || rate === this.starFilter()),
  );

  protected select(video: CourseVideo): void {
    this.currentItem.set(video);
    // On a narrow screen the playlist lies below the player, so the chosen video could start out
    // of view without this.
    this.top()?.nativeElement.scrollIntoView({ behavior: 'smooth', block: 'center' });
  }
  protected onClickOfPrevious(): void {
    // For the first video the index is 0 and the lookup at -1 gives undefined, so nothing happens.
    // The list does not wrap round to its end.
    const previous = this.videoList()[this.currentIndex() - 1];
    if (previous) this.select(previous);
  }

  /** Notes that a video was seen to its end, and reports the course as complete after the last one. */
  protected setSeen({ docId }: CourseVideo): void {
    // The time values in the list are those from loading and do not move while a video plays, so
    // videos that end now must be remembered separately.
    this.seenVideoIds.add(docId);
    // Either source is enough. A video loaded with position 60000 and total 60000 counts as seen
    // without being played again; one with 59000 needs its end to be reached now.
    const isSeen = ({ docId: id, time }: CourseVideo) => this.seenVideoIds.has(id) || time.position >= time.total;
    // The order of watching does not matter. The event is emitted again if a video ends once more
    // after the course is complete, so the parent must bear repeated events.
    if (this.videoList().every(isSeen)) this.onCourseComplete.emit();
  }

  protected openQuestions(): void {
    // The template belongs to this component, so its bindings to course, content and score stay
    // connected while it is shown in the overlay.
    openOverlay(this.questions(), { title: 'Questions', width: '560px' });
  }

  protected async rate(rate: number): Promise<void> {
    // Kept for the way back: if the request fails, the whole earlier rating is restored, not just
    // the user's own stars.
    const savedRating = this.rating();
    this.ratingFault.set('');
    // Only the user's own stars change at once. The average and the remarks wait for the server's
    // answer, because they cannot be worked out here.
    this.rating.set({ ...savedRating, own: rate });
    try {
      const rating = await this.courseApiService.rate(this.selectedCourse().courseId, rate);
      // The answer may come without a rating. The stars set above then stay, beside the old
      // average and remarks.
      if (rating) this.rating.set(rating);
    } catch (error) {
      this.rating.set(savedRating);
      this.ratingFault.set(`Your rating is not saved. ${messageOf(error)}`);
    }
  }
}
