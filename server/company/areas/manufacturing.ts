/*
 * Defines the employees and the batch record in which they are chosen, and supplies the employees'
 * records. The form numbers in `initialValues` and `recompute` are positions in the list of forms,
 * counted from 1: batch, weighings, checks. `recompute` takes the code of an employee or item,
 * finds its master record and writes the name into the fixed column beside the code. If a form is
 * moved or inserted, these numbers have to change with it.
 */
import type { RowValues } from '../../../src/contract/index.ts';
import { list, money, number, rowsOf, text, type Area, type SuiteObject } from '../definitions.ts';
import { fieldTeam } from '../field-team.ts';
import { findMaster } from '../records.ts';

/**
 * It has rights but no menu entry. The batch form looks up its "employee_code" here, and
 * `recompute` reads `employee_name` from the record found, so these column names are used outside
 * this object too.
 */
const employee: SuiteObject = {
  name: 'employee',
  title: 'Employees',
  type: 'T',
  application: 'SFA',
  rights: { others: 'V' },
  forms: [
    {
      title: 'Employee',
      scrFlag: 'F',
      key: ['employee_code'],
      dispMetadata: '<employee_name> - <position>',
      columns: [text('employee_code', 'Code'), text('employee_name', 'Name'), text('position', 'Position')],
    },
  ],
};

/** Inputs for scans of a weighing: item, lot and scale. A label with a JSON object can fill in both item and lot. */
const scans =
  '<SCAN><INPUT field="item_code" label="Item" kind="lookup" table="item" lookupField="item_code" ' +
  'returnField="item_code"/><INPUT field="lot_no" label="Lot"/>' +
  '<INPUT field="machine" label="Scale" kind="weigh"/>' +
  '<MAPPING_SCAN>item</MAPPING_SCAN><MAPPING_SCAN>lot</MAPPING_SCAN></SCAN>';

/**
 * The record of a batch: its maker, the weighed ingredients, and the checks of the result. The start page lists its
 * name under `BMR_OBJ_NAME`, by which the client recognises batch records.
 */
const batchRecord: SuiteObject = {
  name: 'wo_observ_entry',
  title: 'Batch Records',
  type: 'W',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'BR-',
  summary: 'html',
  forms: [
    {
      title: 'Batch',
      scrFlag: 'F',
      key: ['record_no'],
      keyInfo: 'batch_no',
      columns: [
        text('record_no', 'Record', { fixed: true, hidden: true }),
        text('batch_no', 'Batch', { required: true, edit: 'scan', limit: 12 }),
        text('employee_code', 'Made by', { lookup: 'employee', required: true, recomputes: true }),
        text('employee_name', 'Name', { fixed: true }),
        text('started_at', 'Begun at', { edit: 'time' }),
        list('line', 'Line', { A: 'Line A', B: 'Line B' }),
        text('goods_group', 'Goods', { edit: 'list', optionList: 'item_group' }),
        text('way', 'Way through the plant', { edit: 'route' }),
      ],
    },
    {
      title: 'Weighings',
      scrFlag: 'T',
      key: ['lot_no'],
      dispMetadata: '<item_descr> - <net> kg - <lot_no>',
      scanMetadata: scans,
      columns: [
        text('item_code', 'Item', { lookup: 'item', required: true, recomputes: true }),
        text('item_descr', 'Description', { fixed: true }),
        text('lot_no', 'Lot', { required: true }),
        // `format` names the weighing machine.
        money('net', 'Net weight', { edit: 'weigh', format: 'M1', precision: 3, required: true }),
      ],
    },
    {
      title: 'Checks',
      scrFlag: 'F',
      key: ['record_no'],
      columns: [
        text('look', 'Look', { edit: 'rating' }),
        number('samples', 'Samples taken', { edit: 'steps' }),
        text('tools', 'Tools used', { edit: 'tokens', options: { SV: 'Sieve', MX: 'Mixer', TH: 'Thermometer' } }),
        text('storage', 'Stored in', { edit: 'layout', options: { hall: 'Hall', shelf: 'Shelf' } }),
        text('cleaned', 'Clean by now', { edit: 'switches', options: { MX: 'Mixer', FL: 'Floor' } }),
        text('label', 'Label of the batch', { edit: 'document' }),
        text('remarks', 'Remarks', { edit: 'textarea' }),
      ],
    },
  ],
  // Row values are text, so the number of samples starts as '0' and not as a number. Weighings,
  // form 2, start without values.
  initialValues(formNo): RowValues {
    if (formNo === 1) return { started_at: '08:00:00' };
    return formNo === 3 ? { samples: '0' } : {};
  },
  // Changes the rows it is given and returns nothing. The names are in fixed columns, which the
  // user can't correct, so they have to be set again whenever a code changes. That is why both
  // code columns have `recomputes`.
  recompute({ company, rows }) {
    // If no employee is found, the name becomes empty. Otherwise the name of an earlier choice
    // would stay beside the new code.
    for (const { values } of rowsOf(rows, 1))
      values.employee_name = findMaster(company, 'employee', values.employee_code)?.employee_name ?? '';
    // There can be several weighings, and each row gets the description of its own item.
    for (const { values } of rowsOf(rows, 2))
      values.item_descr = findMaster(company, 'item', values.item_code)?.item_descr ?? '';
  },
};

/**
 * Three employees are written out here, and the others come from the field team. The filter leaves
 * out MAYA and OMAR because they are already among those three. Each triple of code, name and
 * position becomes a record with one form of one row. Batch records are registered without any
 * first records.
 */
export const createArea = (): Area => ({
  objects: [
    [
      employee,
      [
        ['E00101', 'Maya Lindqvist', 'Field Sales Executive'],
        ['E00102', 'Omar Haddad', 'Regional Sales Manager'],
        ['E00103', 'Tess Okafor', 'Service Technician'],
        ...fieldTeam
          .filter(([user]) => user !== 'MAYA' && user !== 'OMAR')
          .map(([, code, name]) => [code, name, 'Field Sales Executive']),
      ].map(([employee_code = '', employee_name = '', position = '']) => [
        [{ employee_code, employee_name, position }],
      ]),
    ],
    [batchRecord],
  ],
  menu: { SFA: { Goods: ['wo_observ_entry'] } },
});
