/*
 * Counts the shown question and offers the steps that are possible from it. The count is kept
 * here, and the parent follows it through the emitted numbers. No input sets it from outside, so a
 * parent that creates this header again must itself go back to question 1.
 */
import { ChangeDetectionStrategy, Component, computed, input, output, signal } from '@angular/core';
import { mdiChevronLeft, mdiChevronRight } from '@mdi/js';
import { IconComponent } from '../../core/icon.ts';

/** The buttons that lead from one question of a course to the next. */
@Component({
  selector: 'course-question-header',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-2);
    }
    h3 {
      flex: 1 1 100%;
      margin: 0;
      font-size: var(--text-l);
    }
    span {
      flex: 1;
    }
    .qv-step {
      display: inline-flex;
      align-items: center;
      min-height: 44px;
      padding: 0 var(--space-2);
      border: 0;
      color: var(--mat-sys-primary);
      background: none;
      font-weight: 500;
      cursor: pointer;
    }
  `,
  template: `
    <h3>{{ categoryDesc() }}</h3>
    <span role="status">Question {{ currentQuestion() }} of {{ totalQuestions() }}</span>
    @if (!isFirstQuestion()) {
      <button type="button" class="qv-step" (click)="previous()"><qv-icon [path]="icons.left" />Previous</button>
    }
    @if (isLastQuestion()) {
      <button type="button" class="qv-main-button" (click)="onFinish.emit()">Finish</button>
    } @else {
      <button type="button" class="qv-step" (click)="next()">Next<qv-icon [path]="icons.right" /></button>
    }
  `,
})
export class CourseQuestionHeaderComponent {
  readonly categoryDesc = input('');
  /**
   * Finish takes the place of Next when the count equals this number, so it has to be at least 1.
   */
  readonly totalQuestions = input(0);
  /** `onPrevious` and `onNext` emit the number of the question that is shown next, counted from 1. */
  readonly onPrevious = output<number>();
  readonly onNext = output<number>();
  /**
   * Carries no data and checks nothing. Whether all questions have answers is decided by the
   * parent.
   */
  readonly onFinish = output<void>();

  protected readonly icons = { left: mdiChevronLeft, right: mdiChevronRight };
  protected readonly currentQuestion = signal(1);
  protected readonly isFirstQuestion = computed(() => this.currentQuestion() === 1);
  protected readonly isLastQuestion = computed(() => this.currentQuestion() === this.totalQuestions());

  /**
   * Has no upper limit of its own; the template leaves the button out on the last question.
   */
  protected next(): void {
    // The count changes before it is emitted, so from question 1 the parent gets 2.
    this.currentQuestion.update((number) => number + 1);
    this.onNext.emit(this.currentQuestion());
  }
  /**
   * Relies on the template too: without a button on question 1 the count does not fall below 1.
   */
  protected previous(): void {
    this.currentQuestion.update((number) => number - 1);
    this.onPrevious.emit(this.currentQuestion());
  }
}
