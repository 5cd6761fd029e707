import type { RowValues } from '../../../src/contract/index.ts';
import {
  readArgument,
  writeArgument,
  writePosition,
  writeRoute,
  writeRoutePoint,
} from '../../../src/contract/index.ts';
import { editAction, rowsOf, text, type SuiteObject, type Area } from '../definitions.ts';
import { heightOf, positionOf } from '../places.ts';
import { headOf, recordsOf } from '../records.ts';
import { dayFromToday } from '../samples.ts';

/** Types of labels, each with its text and colour. */
const labelTypes = { 1: 'Note, #1a63d6', 2: 'Urgent, #c62828', 3: 'Done, #1b7f4b' };

const checkUpFields = JSON.stringify([
  { Type: 'number', Label: 'Pulse', Value: '', Unit: 'bpm' },
  { Type: 'text', Label: 'Blood pressure', Value: '', Unit: 'mmHg' },
  { Type: 'number', Label: 'Weight', Value: '', Unit: 'kg' },
]);

/**
 * Places of the cold store, in the order in which the driver picks up the goods. `LOC_ID` is the column and the row of
 * a place, and `FLOW_PATH` the way to it, from corner to corner.
 */
const pickPath = JSON.stringify({
  ROWS: 6,
  COLS: 7,
  LOCATION_INFO: {
    1: { LOC_ID: '1, 2', FLOW_PATH: [[0, 0], [1, 0], [1, 2]], TOOLTIP_DATA: '<b>Butter</b><br>24 boxes' },
    2: { LOC_ID: '3, 4', FLOW_PATH: [[1, 2], [1, 5], [3, 5], [3, 4]], TOOLTIP_DATA: '<b>Yoghurt</b><br>60 cups' },
    3: { LOC_ID: '5, 3', FLOW_PATH: [[3, 4], [3, 5], [5, 5], [5, 3]], TOOLTIP_DATA: '<b>Cream</b><br>12 litres' },
    4: { LOC_ID: '5, 1', FLOW_PATH: [[5, 3], [5, 1]], TOOLTIP_DATA: '<b>Cheese</b><br>8 wheels' },
  },
}); // prettier-ignore

const argumentTypes = {
  site_code: 'These sites',
  site_code_range: 'From site to site',
  site_code_all: 'All sites',
};

/** A driver's day. It has a field for each format of `src/formats`. */
const driverDay: SuiteObject = {
  name: 'driver_day',
  title: 'Driver Days',
  type: 'T',
  application: 'SFA',
  rights: { others: 'AEV' },
  prefix: 'DD-',
  actions: [editAction],
  forms: [
    {
      title: 'Day',
      scrFlag: 'F',
      key: ['day_no'],
      dispMetadata: '<driver> - <started_at>',
      groups: { tour: 'Tour', health: 'Health', goods: 'Goods' },
      columns: [
        text('day_no', 'Day', { fixed: true, hidden: true }),
        text('driver', 'Driver', { required: true }),
        text('started_at', 'Started at', { type: 'datetime', format: '[datetime]' }),
        text('mobile_no', 'Mobile'),
        text('email_addr', 'E-mail'),
        text('with_trailer', 'With a trailer', { format: '[yesno] slider-orange' }),
        text('on_duty', 'On duty', { format: '[onoff]' }),
        text('labels', 'Labels', { format: 'textwithclass', options: labelTypes }),
        text('parcels', 'Parcels', { format: 'multiInput', textCase: 'upper' }),
        text('delivers_for', 'Delivers for', {
          edit: 'argument',
          options: argumentTypes,
          lookup: 'company_site',
          recomputes: true,
        }),
        text('parked_at', 'Parked at', { edit: 'location', required: true, group: 'tour' }),
        text('break_at', 'Break at', { format: '[place]', group: 'tour' }),
        text('route', 'Route', { format: 'bipolarMap', group: 'tour' }),
        text('check_up', 'Check-up', { format: 'healthrecord', group: 'health' }),
        text('medicine', 'Medicine', { format: 'prescription', group: 'health' }),
        text('pick_path', 'Way through the cold store', { format: 'WHMap', fixed: true, group: 'goods' }),
      ],
    },
  ],
  recompute({ company, rows }) {
    const sites = recordsOf(company, 'company_site').map((record) => headOf(record).code!);
    for (const { values } of rowsOf(rows, 1)) {
      const { type } = readArgument(values.delivers_for ?? '');
      if (type === 'site_code_all') values.delivers_for = writeArgument({ type, values: sites });
    }
  },
  initialValues: (): RowValues => ({
    started_at: `${dayFromToday(0)} 07:30:00`,
    check_up: checkUpFields,
    pick_path: pickPath,
  }),
};

const point = (custCode: string) => {
  const position = positionOf(custCode);
  return writeRoutePoint(position, heightOf(position));
};

const firstDay: RowValues = {
  day_no: 'DD-1',
  driver: 'Nadia Brandt',
  started_at: `${dayFromToday(-1)} 06:45:00`,
  mobile_no: '5550177',
  email_addr: 'nadia.brandt@example.com',
  with_trailer: 'Y',
  on_duty: 'N',
  labels: 'type:2:Call the garage,type:3:Refuelled',
  delivers_for: 'site_code_range=S001,S003',
  parcels: 'AB-100,AB-104,CX-9',
  parked_at: writePosition(positionOf('C1003')),
  break_at: 'Old Mill Restaurant',
  route: writeRoute(['C1001', 'C1007', 'C1012', 'C1003'].map(point)),
  // Each replacement fills in the next empty value.
  check_up: checkUpFields.replace('""', '"72"').replace('""', '"120/80, at rest"').replace('""', '"64"'),
  medicine: JSON.stringify({
    Perscription: [
      {
        Time: '7',
        MB: '0',
        MA: '1',
        NB: '0',
        NA: '0',
        EB: '0',
        EA: '1',
        Meal_Def: '1',
        Notes: 'With "plenty" of water & <rest>',
      },
    ],
  }),
  pick_path: pickPath,
};

const otherDays = ['Jonas Reed', 'Ines Moreau'].map((driver, index): RowValues => ({
  day_no: `DD-${2 + index}`,
  driver,
  started_at: `${dayFromToday(-1)} 07:${index}5:00`,
  with_trailer: 'N',
  on_duty: 'N',
  parked_at: writePosition(positionOf(`C10${10 + index}`)),
  route: writeRoute(['C1002', 'C1009', `C10${10 + index}`].map(point)),
  check_up: checkUpFields,
  pick_path: pickPath,
}));

export const createArea = (): Area => ({
  objects: [[driverDay, [firstDay, ...otherDays].map((day) => [[day]])]],
  menu: {
    SFA: {
      Planning: [
        { objName: 'visit_calendar', title: 'Visit Map', objType: 'M', isOfflineEnabled: 'true' },
        'driver_day',
      ],
    },
  },
});
