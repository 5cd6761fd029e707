import type { UserTask, UserTaskField } from '../../src/contract/index.ts';
import type { Records } from './records.ts';

type SavedTask = UserTask & { TASK_NO: string };

/** Tasks that users have assigned to others, by company. */
const tasks = new WeakMap<Records, SavedTask[]>();

export const tasksOf = (company: Records): readonly SavedTask[] => tasks.get(company) ?? [];

export const taskFields: UserTaskField[] = [
  {
    name: 'USER_ID__ASSIGNED',
    label: 'Assigned to',
    type: 'tf',
    autosuggest: { obj_name: 'wo_observ_entry', field_name: 'employee_code' },
  },
  { name: 'TASK_DESCR', label: 'Task', type: 'tf' },
  { name: 'PRIORITY', label: 'Priority', type: 'dd', values: ['High', 'Normal', 'Low'] },
];

/**
 * Saves a task and returns its number. A record has one task: a second one for the same record replaces the first.
 * `number` is the one that an earlier try of the same save was given.
 */
export function saveTask(company: Records, task: UserTask, number?: string): string {
  const all = [...tasksOf(company)];
  const isSame = ({ TASK_NO, REF_SER, REF_ID }: SavedTask) =>
    TASK_NO === number || (REF_ID !== '' && REF_SER === task.REF_SER && REF_ID === task.REF_ID);
  const index = all.findIndex(isSame);
  const saved = { ...task, TASK_NO: all[index]?.TASK_NO ?? `T-${all.length + 1}` };
  all.splice(index < 0 ? all.length : index, 1, saved);
  tasks.set(company, all);
  return saved.TASK_NO;
}
