import { text, type Area, type SuiteObject } from '../definitions.ts';
import { salesTeam } from '../master-records.ts';

/** Sales people with their managers. They are only looked up, so the object has no rights and no menu entry. */
const member: SuiteObject = {
  name: 'sales_team',
  title: 'Sales Team',
  type: 'T',
  application: 'SFA',
  rights: {},
  forms: [
    {
      title: 'Person',
      scrFlag: 'F',
      key: ['user_id'],
      columns: [
        text('user_id', 'User'),
        text('emp_name', 'Name'),
        text('designation', 'Designation'),
        text('report_to', 'Reports to', { lookup: 'sales_team' }),
      ],
    },
  ],
};

export const createArea = (): Area => ({
  objects: [
    [
      member,
      salesTeam.map(({ USER_ID, EMP_NAME, DESIGNATION, REPORT_TO }) => [
        [{ user_id: USER_ID, emp_name: EMP_NAME, designation: DESIGNATION, report_to: REPORT_TO }],
      ]),
    ],
  ],
});
