/*
 * Leads the user through the questions of a course: loading, answering, sending and thanks, one
 * state of `template` for each view. Choices go to the `AnswerSheet`, an effect stores them on the
 * device, and `onSelectFinish` sends them all at once. The header has its own count, so whenever
 * it is created again `currentQuestion` must be set back to 1.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
  type OnInit,
} from '@angular/core';
import { messageOf } from '../../../base/index.ts';
import type { CourseQuestion, CourseScore } from '../../../contract/index.ts';
import { MessageComponent } from '../../core/message.ts';
import { AnswerSheet } from './answer-sheet.ts';
import { CourseApiService } from './course-api-service.ts';
import { CourseQuestionContentsComponent } from './question-contents.ts';
import { CourseQuestionHeaderComponent } from './question-header.ts';

/** The questions of a course. Chosen answers stay on the device until they are sent. */
@Component({
  selector: 'course-questions',
  imports: [CourseQuestionContentsComponent, CourseQuestionHeaderComponent, MessageComponent],
  providers: [AnswerSheet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: 0 var(--space-3) var(--space-3);
    }
    .qv-thanks {
      display: grid;
      place-items: center;
      gap: var(--space-3);
      padding: var(--space-4);
      text-align: center;
    }
  `,
  template: `
    @switch (template()) {
      @case ('loaderTempl') {
        <qv-message [loading]="true" />
      }
      @case ('questionsTempl') {
        <course-question-header
          [categoryDesc]="categoryDesc()"
          [totalQuestions]="questionList().length"
          (onPrevious)="onSelectPrevious($event)"
          (onNext)="onSelectNext($event)"
          (onFinish)="onSelectFinish()"
        />
        @if (shownQuestion(); as question) {
          <course-question-contents [currentQuestion]="question" [currQuesNo]="currentQuestion() - 1" />
        }
        <qv-message [failure]="fault()" />
        <qv-message [failure]="sendFault()" (retry)="onSelectFinish()" />
      }
      @default {
        <div class="qv-thanks" role="status">
          <strong>Thank you!</strong>
          @if (result(); as score) {
            <span>{{ score.right }} of {{ score.of }} answers are right.</span>
          }
          <button type="button" class="qv-main-button" (click)="answerAgain()">Answer again</button>
        </div>
      }
    }
  `,
})
export class CourseQuestionsComponent implements OnInit {
  readonly courseId = input.required<string>();
  readonly categoryDesc = input('');
  readonly questionList = input<readonly CourseQuestion[]>([]);
  /** Score of answers that were sent earlier. */
  readonly score = input<CourseScore>();
  readonly finished = output<CourseScore | undefined>();

  private readonly courseApiService = inject(CourseApiService);
  private readonly sheet = inject(AnswerSheet);
  protected readonly template = signal<'loaderTempl' | 'questionsTempl' | 'thankYouTempl'>('loaderTempl');
  /** Number of the shown question, counted from 1. */
  protected readonly currentQuestion = signal(1);
  /**
   * Undefined if the list has no such question, for example when it is empty; the template then
   * shows none.
   */
  protected readonly shownQuestion = computed(() => this.questionList()[this.currentQuestion() - 1]);
  /**
   * Begins with the earlier score and is overwritten by a new one. A change of the input sets it
   * back to the input.
   */
  protected readonly result = linkedSignal(() => this.score());
  /** Error message if a question has no answer, or the device could not store the answers. */
  protected readonly fault = signal('');
  /** Error message if the answers could not be sent. */
  protected readonly sendFault = signal('');

  constructor() {
    // Runs after each change of the sheet. An empty sheet is passed over, so neither the start nor
    // the clearing after sending stores anything.
    effect(() => {
      const answers = this.sheet.answers();
      if (!Object.keys(answers).length) return;
      // Only the answers may start the effect. Without this, signals read in here, such as
      // `courseId`, would start it as well.
      untracked(() => {
        this.fault.set('');
        this.sendFault.set('');
        this.courseApiService
          .keepAnswers(this.courseId(), answers)
          .catch((error: unknown) => this.fault.set(messageOf(error)));
      });
    });
  }

  /**
   * Waits for `ngOnInit` because the required `courseId` cannot be read in the constructor. The
   * loader stays until the stored answers are in the sheet.
   */
  async ngOnInit(): Promise<void> {
    const answers = await this.courseApiService.findAnswers(this.courseId());
    this.sheet.answers.set(answers);
    // Stored answers are not sent yet, so they go before an earlier score: with a score and one
    // stored answer the questions are shown, with a score alone the thanks.
    this.template.set(this.score() && !Object.keys(answers).length ? 'thankYouTempl' : 'questionsTempl');
  }

  protected onSelectPrevious(number: number): void {
    this.currentQuestion.set(number);
  }
  protected onSelectNext(number: number): void {
    this.currentQuestion.set(number);
  }

  protected async onSelectFinish(): Promise<void> {
    const answers = this.sheet.answers();
    // Gives the index of the first question without an answer, or -1 if there is none. Index 1 is
    // reported as question 2.
    const unanswered = this.questionList().findIndex(({ questionId }) => !answers[questionId]);
    if (unanswered >= 0) return this.fault.set(`Question ${unanswered + 1} has no answer yet.`);
    // Takes the header and its Finish button off the page, so the answers cannot be sent a second
    // time meanwhile.
    this.template.set('loaderTempl');
    try {
      this.result.set(await this.courseApiService.sendAnswers(this.courseId(), answers));
      // Happens only after a successful sending; after a failure the sheet keeps the answers for
      // the retry. Emptied, it lets `answerAgain` begin without choices.
      this.sheet.answers.set({});
      this.template.set('thankYouTempl');
      this.finished.emit(this.result());
    } catch (error) {
      // Must come before the message is set, because it clears `sendFault`.
      this.showFirstQuestion();
      this.sendFault.set(`Your answers are not sent yet. ${messageOf(error)}`);
    }
  }
  protected answerAgain(): void {
    this.showFirstQuestion();
  }
  /** Shows the first question, because the header, which is created again, begins with it. */
  private showFirstQuestion(): void {
    this.currentQuestion.set(1);
    this.fault.set('');
    this.sendFault.set('');
    this.template.set('questionsTempl');
  }
}
