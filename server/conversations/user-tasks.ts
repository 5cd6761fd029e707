/*
 * Describes the form for a user's task, and saves tasks that are posted. A save runs through
 * `answerOnce`, so that a repeated request does not create a second task.
 */
import { userTaskPath, type UserTask, type UserTaskAnswer } from '../../src/contract/index.ts';
import { saveTask, taskFields } from '../company/user-tasks.ts';
import { answerOnce } from '../once.ts';
import type { Conversation, Reply } from '../suite.ts';

const json = (answer: UserTaskAnswer & { task?: string }) => ({
  type: 'application/json; charset=utf-8',
  body: JSON.stringify(answer),
});
/** Number of the task in an earlier answer. */
const numberIn = (reply: Reply): string => (JSON.parse((reply as { body: string }).body) as { task: string }).task;

export const conversations: Conversation[] = [
  {
    path: userTaskPath,
    answer(call) {
      if (call.method !== 'POST') return json({ result: 'success', fields: taskFields });
      const task = JSON.parse(call.body) as UserTask;
      // Empty texts count as missing here, just like absent fields.
      if (!task.USER_ID__ASSIGNED || !task.TASK_DESCR)
        return json({
          result: 'failure',
          message: 'A task needs somebody who does it, and words for what is to be done.',
        });
      // If there is an earlier answer, its task number goes to `saveTask`; a first request passes
      // undefined.
      return answerOnce(call, (before) =>
        json({ result: 'success', task: saveTask(call.suite.company, task, before && numberIn(before)) }),
      );
    },
  },
];
