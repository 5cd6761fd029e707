import { userTypeOpt, type RowValues } from '../../../src/contract/index.ts';
import { text, type Area, type SuiteObject } from '../definitions.ts';

/** Records that are only looked up: no menu shows them. */
const hidden = (name: string, columns: SuiteObject['forms'][number]['columns'], key: string[]): SuiteObject => ({
  name,
  title: name,
  type: 'T',
  application: 'SFA',
  rights: {},
  forms: [{ title: name, scrFlag: 'F', key, dispMetadata: `<${key[0] ?? ''}>`, columns }],
});

const list = (name: string, rows: [code: string, descr: string][]): [SuiteObject, RowValues[][][]] => [
  hidden(name, [text('code', 'Code'), text('descr', 'Name')], ['code']),
  rows.map(([code, descr]) => [[{ code, descr }]]),
];

/** Object that holds the user's own record, by the kind of user. */
const entities = { P: 'sales_person', C: 'customer', S: 'supplier', E: 'employee' };

export const createArea = (): Area => ({
  objects: [
    list('user_profile', [
      ['FIELD', 'Field staff'],
      ['OFFICE', 'Office staff'],
      ['GUEST', 'Guests from other companies'],
    ]),
    list('company_site', [
      ['S001', 'Harbour Depot'],
      ['S002', 'North Market, Hall 2'],
    ]),
    list('supplier', [
      ['V201', 'Harbour Paper'],
      ['V202', 'Norden Cold Chain'],
      ['V203', 'Ellery Print Works'],
    ]),
    list('department', [
      ['SALES', 'Sales'],
      ['SERVICE', 'Service'],
      ['STORES', 'Stores'],
    ]),
    list('job_grade', [
      ['G1', 'Trainee'],
      ['G2', 'Executive'],
      ['G3', 'Manager'],
    ]),
    ...userTypeOpt.map(({ value, dataModel }): [SuiteObject] => [
      hidden(
        dataModel,
        [
          text('profileId', 'Profile', { lookup: 'user_profile' }),
          text('siteCode', 'Site', { lookup: 'company_site' }),
          text('entityCode', 'Record', { lookup: entities[value] }),
          text('deptCode', 'Department', { lookup: 'department' }),
          text('grade', 'Grade', { lookup: 'job_grade' }),
        ],
        [],
      ),
    ]),
  ],
});
