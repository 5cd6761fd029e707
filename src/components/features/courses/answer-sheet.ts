import { Injectable, signal } from '@angular/core';

/** The answers that the user has chosen, by the ids of their questions. */
@Injectable()
export class AnswerSheet {
  readonly answers = signal<Readonly<Record<string, string>>>({});

  choose(questionId: string, answerId: string): void {
    this.answers.update((answers) => ({ ...answers, [questionId]: answerId }));
  }
}
