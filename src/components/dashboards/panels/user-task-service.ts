import { Injectable } from '@angular/core';
import { userTaskPath, type UserTask, type UserTaskAnswer, type UserTaskField } from '../../../contract/index.ts';
import { askForJson } from '../../core/server.ts';

/** Returns the answer, or throws its message when the server has refused. */
function acceptedAnswer(answer: UserTaskAnswer | null): UserTaskAnswer {
  if (answer?.result !== 'success') throw new Error(answer?.message || 'The server has refused this.');
  return answer;
}

/** Creates tasks, and changes them. */
@Injectable({ providedIn: 'root' })
export class UserTaskService {
  /** Resolves when the server has accepted the task. One that is sent again under its reference counts once. */
  async saveUserTask(task: UserTask, reference: string): Promise<void> {
    acceptedAnswer(await askForJson({ servlet: userTaskPath, method: 'POST', json: task, reference }));
  }

  /** Fields of the form for a new task. */
  async getFields(): Promise<UserTaskField[]> {
    return acceptedAnswer(await askForJson({ servlet: userTaskPath })).fields ?? [];
  }
}
