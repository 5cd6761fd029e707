import { userTypeOpt, type RowValues } from '../../../src/contract/index.ts';
import { text, type Area, type SuiteObject } from '../definitions.ts';

/** An object whose records are only looked up. Nobody has rights to it, so no menu shows it. */
const lookupOnly = (name: string, columns: SuiteObject['forms'][number]['columns'], key: string[]): SuiteObject => ({
  name,
  title: name,
  type: 'T',
  application: 'SFA',
  rights: {},
  forms: [{ title: name, scrFlag: 'F', key, dispMetadata: `<${key[0] ?? ''}>`, columns }],
});

/** A look-up's object with the columns "code" and "descr", and its records: each is one row of one form. */
const codeList = (name: string, rows: [code: string, descr: string][]): [SuiteObject, RowValues[][][]] => [
  lookupOnly(name, [text('code', 'Code'), text('descr', 'Name')], ['code']),
  rows.map(([code, descr]) => [[{ code, descr }]]),
];

/** Object with the records of the people who can be invited, by type of user. */
const recordObjects = { P: 'sales_person', C: 'customer', S: 'supplier', E: 'employee' };

export const createArea = (): Area => ({
  objects: [
    codeList('user_profile', [
      ['FIELD', 'Field staff'],
      ['OFFICE', 'Office staff'],
      ['GUEST', 'Guests from other companies'],
    ]),
    codeList('company_site', [
      ['S001', 'Harbour Depot'],
      ['S002', 'North Market, Hall 2'],
      ['S003', 'Old Mill Store'],
      ['S004', 'Airport Counter'],
    ]),
    codeList('supplier', [
      ['V201', 'Harbour Paper'],
      ['V202', 'Norden Cold Chain'],
      ['V203', 'Ellery Print Works'],
    ]),
    codeList('department', [
      ['SALES', 'Sales'],
      ['SERVICE', 'Service'],
      ['STORES', 'Stores'],
    ]),
    codeList('job_grade', [
      ['G1', 'Trainee'],
      ['G2', 'Executive'],
      ['G3', 'Manager'],
    ]),
    // An object for each type of user. It has no records: its columns name the objects in which the fields of an
    // invitation are looked up.
    ...userTypeOpt.map(({ value, dataModel }): [SuiteObject] => [
      lookupOnly(
        dataModel,
        [
          text('profileId', 'Profile', { lookup: 'user_profile' }),
          text('siteCode', 'Site', { lookup: 'company_site' }),
          text('entityCode', 'Record', { lookup: recordObjects[value] }),
          text('deptCode', 'Department', { lookup: 'department' }),
          text('grade', 'Grade', { lookup: 'job_grade' }),
        ],
        [],
      ),
    ]),
  ],
});
