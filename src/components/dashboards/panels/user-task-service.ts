import { Injectable } from '@angular/core';
import { userTaskPath, type UserTask, type UserTaskAnswer, type UserTaskField } from '../../../contract/index.ts';
import { askForChange, askForJson, throwIfRefused, unreadable } from '../../core/server.ts';

/** Creates tasks, and changes them. */
@Injectable({ providedIn: 'root' })
export class UserTaskService {
  /**
   * Resolves when the server has accepted the task, to its own words, which may be empty. A task that is sent again
   * under its reference counts once.
   */
  async saveUserTask(json: UserTask, reference: string): Promise<string> {
    return (await askForChange({ servlet: userTaskPath, method: 'POST', json, reference }, 'unknown')).sentence;
  }

  /** Fields of the form for a new task. */
  async getFields(): Promise<UserTaskField[]> {
    const answer = await askForJson<UserTaskAnswer | null>({ servlet: userTaskPath });
    throwIfRefused(answer);
    if (!answer?.fields?.length) throw unreadable();
    return answer.fields;
  }
}
