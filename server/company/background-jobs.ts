import { addDays, startOfToday } from 'date-fns';
import type { BackgroundJob, BackgroundJobResult } from '../../src/contract/index.ts';

/** An upload of the company: the seconds that it takes, and the records that it brings. */
interface Upload extends Omit<BackgroundJob, 'percentage'> {
  seconds: number;
  /** Days since the upload was sent. */
  age?: number;
  rows: string[][];
}

const uploads: Upload[] = [
  {
    ...{ jobId: 'J-204', jobTitle: 'Price list 2027', objName: 'item', objDescr: 'Items', errorRec: 0, seconds: 60 },
    rows: [['I-100', 'SUCCESS']],
    batchId: 'B-204',
  },
  {
    ...{ jobId: 'J-203', jobTitle: 'New outlets', objName: 'customer', objDescr: 'Customers', errorRec: 2, seconds: 0 },
    rows: [
      ['Quay Kiosk', 'SUCCESS: C1025'],
      ['Mill Lane Store', 'ERROR: the region is missing'],
      ['Station Café', 'Exception: the name exists already'],
    ],
    batchId: 'B-203',
  },
  {
    ...{
      jobId: 'J-202',
      jobTitle: 'December targets',
      objName: 'target',
      objDescr: 'Targets',
      errorRec: 0,
      seconds: 0,
    },
    rows: [['North', 'SUCCESS']],
    age: 3,
  },
  {
    ...{
      jobId: 'J-201',
      jobTitle: 'Routes',
      objName: 'route',
      objDescr: 'Routes',
      errorRec: 0,
      seconds: 1e9,
      rows: [],
    },
    errorMsg: 'The file has no column ROUTE_CODE.',
  },
];

/** Time from which the progress of the uploads counts: that of the first request for them. */
let startedAt = 0;

/** Uploads of an object that were sent since a day. Without arguments it returns all uploads. */
export function findJobs(from = new Date(0), objName = ''): BackgroundJob[] {
  startedAt ||= Date.now();
  const passed = (Date.now() - startedAt) / 1000;
  return uploads
    .filter((upload) => !objName || upload.objName === objName)
    .filter(({ age = 0 }) => addDays(startOfToday(), -age) >= from)
    .map(({ seconds, rows: _rows, age: _age, ...job }) => ({
      ...job,
      percentage: seconds ? Math.min(100, Math.round((passed / seconds) * 100)) : 100,
    }));
}

export function findJobResult(id: string): BackgroundJobResult | Record<string, never> {
  const upload = uploads.find(({ jobId }) => jobId === id);
  return upload ? { cols: ['Record', 'Result'], rows: upload.rows, colStyle: ['jobRecord', 'jobResult'] } : {};
}

export const writeBatch = (id: string): string | undefined =>
  uploads
    .find(({ batchId }) => batchId === id)
    ?.rows.map((row) => row.join(','))
    .join('\r\n');
