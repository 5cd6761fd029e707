/*
 * Shows the courses in sections and, after a click on a card, loads that course and shows it in
 * place of the sections. The opened course decides which of the two views is rendered; its content
 * is loaded separately and may be null while it is open. Opening adds a function to the host's set
 * of back actions, and leaving or destroying the component takes it out again. Leaving waits for
 * the last progress to be saved before it asks the host for new data, so that the cards do not
 * show old progress.
 */
import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  inject,
  Injector,
  input,
  output,
  signal,
} from '@angular/core';
import { mdiKeyboardBackspace } from '@mdi/js';
import type { Course, CourseContent } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { MessageComponent } from '../../core/message.ts';
import { CourseApiService } from './course-api-service.ts';
import { CourseContentComponent } from './course-content.ts';
import { StarRatingComponent } from './star-rating.ts';
import { VideoPreviewComponent } from './video-preview.ts';

/** Sections: "O" open courses, "C" courses that the user has begun, "T" trending courses. */
type SectionOption = 'O' | 'C' | 'T';

/** Number of cards in a section before "See all" is pressed. */
const shortLength = 6;

/** The courses of the user in sections, or the course that he has opened. */
@Component({
  selector: 'course-library',
  imports: [CourseContentComponent, IconComponent, MessageComponent, StarRatingComponent, VideoPreviewComponent],
  providers: [CourseApiService],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styleUrls: ['./sections.css', './course-library.css'],
  template: `
    @if (cardSelect()) {
      <div class="qv-course-head">
        <button type="button" class="qv-icon-button" aria-label="All courses" (click)="backPageBtn()">
          <qv-icon [path]="back" />
        </button>
        <h3>{{ selectedCourse()!.title }}</h3>
      </div>
      <qv-message [loading]="loading.isRunning()" [failure]="loading.failure()" (retry)="load()" />
      @if (content(); as opened) {
        <course-content
          [content]="opened"
          [videoList]="opened.videoList"
          [selectedCourse]="selectedCourse()!"
          (onCourseComplete)="onRefreshCourseData.emit()"
        />
      }
    } @else {
      @for (section of sections(); track section.option) {
        <section [attr.aria-label]="section.title">
          <div class="qv-section-head">
            <h3>{{ section.title }}</h3>
            @if (section.courses.length > shortLength) {
              <button type="button" (click)="setShowState(section.option, !getShowState(section.option))">
                {{ getShowState(section.option) ? 'See all (' + section.courses.length + ')' : 'See Less' }}
              </button>
            }
          </div>
          <div class="qv-course-cards">
            @for (course of section.courses.slice(0, getDisplayLen(section.option)); track course.courseId) {
              <button type="button" class="qv-course-card" (click)="open(course)">
                <qv-video-preview class="qv-course-picture" fileType="mp4" [src]="course.imagePath" />
                <span class="qv-course-title">{{ course.title }}</span>
                <span class="qv-course-note">{{ course.descr }}</span>
                <star-rating [isSmallRatings]="true" [rate]="course.rate" />
                <span
                  class="qv-course-progress"
                  role="img"
                  [attr.aria-label]="course.fullVideoAccesPos + ' percent seen'"
                >
                  <span
                    [style.width.%]="course.fullVideoAccesPos"
                    [style.background]="course.fullVideoAccesPos >= 100 ? 'lightgreen' : 'rgba(255, 0, 0, 0.52)'"
                  ></span>
                </span>
              </button>
            }
          </div>
        </section>
      }
    }
  `,
})
export class CourseLibraryComponent {
  readonly courseLibData = input.required<readonly Course[]>();
  /** Functions that "Back" calls, each of which closes a screen. An open course adds one. */
  readonly backActions = input<Set<() => void>>(new Set());
  readonly onRefreshCourseData = output<void>();

  protected readonly back = mdiKeyboardBackspace;
  protected readonly shortLength = shortLength;
  /**
   * Comes from this component's own providers, so the open course injects the same instance and
   * its saves can be awaited here.
   */
  private readonly courseApiService = inject(CourseApiService);

  /**
   * The sections are not exclusive: a course with section "C" that is also trending appears under
   * both titles. Sections without courses are left out, so no empty heading is rendered.
   */
  protected readonly sections = computed(() =>
    [
      { option: 'O' as const, title: 'Open Courses', isIn: ({ section }: Course) => section === 'O' },
      { option: 'C' as const, title: 'Continue Courses', isIn: ({ section }: Course) => section === 'C' },
      { option: 'T' as const, title: 'Trending Courses', isIn: ({ isTrending }: Course) => isTrending },
    ]
      .map(({ isIn, ...section }) => ({ ...section, courses: this.courseLibData().filter(isIn) }))
      .filter(({ courses }) => courses.length),
  );
  /** Sections in which "See all" was pressed. */
  private readonly expandedSections = signal<ReadonlySet<SectionOption>>(new Set());

  /**
   * The course as it was when its card was clicked. Null means that the sections are shown.
   */
  private readonly opened = signal<Course | null>(null);
  protected readonly cardSelect = computed(() => this.opened() !== null);
  /** The open course. It stays open when the tile gets new data, even if the course is missing there. */
  protected readonly selectedCourse = computed(() => {
    const opened = this.opened();
    // Prefers the newest data for the same id, so that title and progress follow a reload. With
    // nothing opened no id matches, and the result is null.
    return this.courseLibData().find(({ courseId }) => courseId === opened?.courseId) ?? opened;
  });
  /**
   * Does not depend on the tile's data, so a reload of the tile during a course leaves the loaded
   * content and its player in place.
   */
  protected readonly content = signal<CourseContent | null>(null);
  protected readonly loading = new Attempt();

  private readonly injector = inject(Injector);
  private isDestroyed = false;
  /**
   * One function for the whole life of the component, because the set can only delete the same
   * function object that was added.
   */
  private readonly wayBack = () => void this.backPageBtn();

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.isDestroyed = true;
      // The set belongs to the host and can outlive this component. Without this, "Back" would
      // still call into a removed screen.
      this.backActions().delete(this.wayBack);
    });
  }

  /** Collapses or expands a section. */
  protected setShowState(option: SectionOption, showSix: boolean): void {
    this.expandedSections.update((before) => {
      // A changed copy, because a signal compares by identity: changing the old set in place would
      // not update the view.
      const whole = new Set(before);
      if (showSix) whole.delete(option);
      else whole.add(option);
      return whole;
    });
  }
  /** True for a collapsed section. */
  protected getShowState = (option: SectionOption): boolean => !this.expandedSections().has(option);
  /**
   * A section of 14 courses shows 6 cards while collapsed. Infinity as the end of slice gives all
   * 14.
   */
  protected getDisplayLen = (option: SectionOption): number => (this.getShowState(option) ? shortLength : Infinity);

  protected open(course: Course): void {
    this.opened.set(course);
    // Adding the same function twice has no effect in a set, so a single delete is enough on the
    // way back.
    this.backActions().add(this.wayBack);
    void this.load();
  }
  protected async load(): Promise<void> {
    // Never null here: open sets it before calling, and the retry button is rendered only while a
    // course is open.
    const course = this.opened()!;
    // Removes the content of an earlier load, so that it is not shown under the title of the new
    // course.
    this.content.set(null);
    const ask = () => this.courseApiService.getContent(course.courseId);
    await this.loading.load(ask, (content) => this.content.set(content));
  }

  /** Goes back to the sections, which then show the user's new progress. */
  protected async backPageBtn(): Promise<void> {
    // Taken out first, before the waiting below, so that "Back" does not call this a second time
    // while progress is being saved.
    this.backActions().delete(this.wayBack);
    // This switches the template to the sections, which removes the player at the next render.
    this.opened.set(null);
    this.content.set(null);
    this.loading.dropLoad();
    // The player saves its position when it is removed.
    await new Promise<void>((resolve) => afterNextRender(() => resolve(), { injector: this.injector }));
    // Must come after the render, because whenSaved returns the promise of the latest save at the
    // moment of the call. Asked earlier, it would miss the save that the removed player starts. It
    // also resolves if the device keeps the progress for later, so being offline does not block
    // the way back.
    await this.courseApiService.whenSaved();
    // The component may have been destroyed during the two waits, and an Angular output throws an
    // error if it emits after that.
    if (!this.isDestroyed) this.onRefreshCourseData.emit();
  }
}
