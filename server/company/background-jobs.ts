import { addDays, startOfToday } from 'date-fns';
import type { BackgroundJob, BackgroundJobResult } from '../../src/contract/index.ts';

/** A file of records that a user has uploaded. The server saves them in the background. */
interface Upload extends Omit<BackgroundJob, 'percentage'> {
  /** Time that it takes: 0 for an upload that has ended, Infinity for one that has failed and stays at 0 percent. */
  seconds: number;
  /** Days since the upload was sent. */
  daysAgo?: number;
  /** Name and result of each record. */
  rows: string[][];
}

const uploads: Upload[] = [
  {
    jobId: 'J-204',
    jobTitle: 'Price list 2027',
    objName: 'item',
    objDescr: 'Items',
    errorRec: 0,
    seconds: 60,
    rows: [['I-100', 'SUCCESS']],
    batchId: 'B-204',
  },
  {
    jobId: 'J-203',
    jobTitle: 'New outlets',
    objName: 'customer',
    objDescr: 'Customers',
    errorRec: 2,
    seconds: 0,
    rows: [
      ['Quay Kiosk', 'SUCCESS: C1025'],
      ['Mill Lane Store', 'ERROR: the region is missing'],
      ['Station Café', 'Exception: the name exists already'],
    ],
    batchId: 'B-203',
  },
  {
    jobId: 'J-202',
    jobTitle: 'December targets',
    objName: 'target',
    objDescr: 'Targets',
    errorRec: 0,
    seconds: 0,
    rows: [['North', 'SUCCESS']],
    daysAgo: 3,
  },
  {
    jobId: 'J-201',
    jobTitle: 'Routes',
    objName: 'route',
    objDescr: 'Routes',
    errorRec: 0,
    seconds: Infinity,
    rows: [],
    errorMsg: 'The file has no column ROUTE_CODE.',
  },
];

/** Time of the first request for uploads. Their progress starts then. */
let startedAt = 0;

/** Uploads for an object that were sent on the day `from` or later. Without arguments it returns all uploads. */
export function findJobs(from = new Date(0), objName = ''): BackgroundJob[] {
  startedAt ||= Date.now();
  const elapsedSeconds = (Date.now() - startedAt) / 1000;
  return uploads
    .filter((upload) => !objName || upload.objName === objName)
    .filter(({ daysAgo = 0 }) => addDays(startOfToday(), -daysAgo) >= from)
    .map(({ seconds, rows: _rows, daysAgo: _daysAgo, ...job }) => ({
      ...job,
      percentage: seconds ? Math.min(100, Math.round((elapsedSeconds / seconds) * 100)) : 100,
    }));
}

export function findJobResult(id: string): BackgroundJobResult | Record<string, never> {
  const upload = uploads.find(({ jobId }) => jobId === id);
  return upload ? { cols: ['Record', 'Result'], rows: upload.rows, colStyle: ['jobRecord', 'jobResult'] } : {};
}

/** The uploaded rows as a CSV file, with their results. Undefined for an unknown batch. */
export const writeBatch = (id: string): string | undefined =>
  uploads
    .find(({ batchId }) => batchId === id)
    ?.rows.map((row) => row.join(','))
    .join('\r\n');
