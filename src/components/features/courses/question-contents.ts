/*
 * Shows one question as a group of radio buttons and writes the choice to the `AnswerSheet`. There
 * is no output for the choice: the parent reads the same sheet. Since the checked button is also
 * derived from the sheet, a question that is shown again has its earlier choice.
 */
import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import type { CourseQuestion } from '../../../contract/index.ts';
import { AnswerSheet } from './answer-sheet.ts';

/** One question with its answers, of which the user chooses one. */
@Component({
  selector: 'course-question-contents',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    fieldset {
      margin: 0;
      padding: 0;
      border: 0;
    }
    legend {
      padding: var(--space-3) 0;
      font-size: var(--text-field);
      font-weight: 600;
    }
    label {
      display: flex;
      align-items: center;
      gap: var(--space-3);
      min-height: 48px;
      border-bottom: 1px solid var(--line);
    }
    input {
      flex: none;
      width: 22px;
      height: 22px;
      margin: 0;
      accent-color: var(--mat-sys-primary);
    }
  `,
  template: `
    @let question = currentQuestion();
    <fieldset>
      <legend>{{ currQuesNo() + 1 }}. {{ question.question }}</legend>
      @for (answer of question.answMetadata; track answer.answerId) {
        <label>
          <input
            type="radio"
            [name]="'qv-question-' + question.questionId"
            [checked]="sheet.answers()[question.questionId] === answer.answerId"
            (change)="sheet.choose(question.questionId, answer.answerId)"
          />
          {{ answer.text }}
        </label>
      }
    </fieldset>
  `,
})
export class CourseQuestionContentsComponent {
  /**
   * Its `questionId` is the key in the sheet and part of the name of the radio group, so it must
   * be unique within a course.
   */
  readonly currentQuestion = input.required<CourseQuestion>();
  /** Index of the question, counted from 0. */
  readonly currQuesNo = input.required<number>();
  /**
   * Not provided here, so the instance comes from `CourseQuestionsComponent`. An own one would
   * hide the choices from the code that stores and sends them.
   */
  protected readonly sheet = inject(AnswerSheet);
}
