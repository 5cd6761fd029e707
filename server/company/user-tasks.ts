import type { UserTask, UserTaskField } from '../../src/contract/index.ts';
import type { Records } from './records.ts';

type SavedTask = UserTask & { TASK_NO: string };

/** Tasks that users have given to others, by the company that they belong to. */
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

/** Saves a task and gives its number. One about a record that has a task already changes that one. */
export function saveTask(company: Records, task: UserTask, number?: string): string {
  const all = [...tasksOf(company)];
  const isSame = ({ TASK_NO, REF_SER, REF_ID }: SavedTask) =>
    TASK_NO === number || (REF_ID !== '' && REF_SER === task.REF_SER && REF_ID === task.REF_ID);
  const place = all.findIndex(isSame);
  const saved = { ...task, TASK_NO: all[place]?.TASK_NO ?? `T-${all.length + 1}` };
  all.splice(place < 0 ? all.length : place, 1, saved);
  tasks.set(company, all);
  return saved.TASK_NO;
}
