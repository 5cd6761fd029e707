import { isSameDay, isSameMonth } from 'date-fns';
import { messageOf } from '../../base/index.ts';
import {
  readPophelpAnswer,
  readReportRows,
  workSummaries,
  type DataSource,
  type ReportRow,
  type WorkSummary,
} from '../../contract/index.ts';
import { askSuite, isOffline, SuiteFailure, type Parameters } from '../../net/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';
import { updateJsonFromXmlValues } from '../work-summary/summaries.ts';
import { listWaitingDays, readWorks } from '../work-summary/works.ts';
import type { ScopeValues } from './scope.ts';

/** The report, view and filters that the sources are asked for. */
export interface ReportQuestion {
  report: string;
  view: string;
  values: ScopeValues;
}

/** A stored answer with its question, so that it is never used for another one. */
interface Kept {
  question: string;
  askedAt: number;
  rows: ReportRow[];
  /** Days of the user's work that the server did not know yet when it answered. */
  unknownDays: string[];
}

export interface SourceAnswer {
  source: string;
  /** Null if there is no answer to this question. */
  rows: ReportRow[] | null;
  /** When the server was asked for them; 0 where the device doesn't know. */
  askedAt: number;
  /** Why the rows are missing, or no newer ones have come. */
  failure: string;
}

export const isSummary = (path: string): path is WorkSummary => workSummaries.some((name) => name === path);

const parametersOf = ({ name }: DataSource, { report, view, values }: ReportQuestion): Parameters => ({
  ...values,
  dataSourceName: name,
  reportName: report,
  viewOptionSelectd: view, // the suite's own spelling
});

/** Work summaries are the same in every report. */
const keyOf = ({ name, path }: DataSource, { report, view }: ReportQuestion): string =>
  cacheKey(isSummary(path) ? path : `DASHBOARD_${report}_${view}_${name}`);

const readKept = (key: string): Promise<Kept | null> => userCopy(key).readJson<Kept | null>(null);

/**
 * The filters of the newest figures on the device. Null if they differ from the requested ones in more than the
 * `moving` filters, whose first values change each day.
 */
export async function findKeptValues(
  sources: readonly DataSource[],
  asked: ReportQuestion,
  moving: readonly string[],
): Promise<ScopeValues | null> {
  const kept = await Promise.all(sources.map((source) => readKept(keyOf(source, asked))));
  // Work summaries have no filters.
  const times = kept.map((one) => (one?.question ? one.askedAt : 0));
  const newest = times.indexOf(Math.max(...times));
  const question = kept[newest]?.question;
  if (!question) return null;
  const before = JSON.parse(question) as ScopeValues;
  const values = { ...asked.values, ...Object.fromEntries(moving.map((name) => [name, before[name] ?? ''])) };
  return JSON.stringify(parametersOf(sources[newest]!, { ...asked, values })) === question ? values : null;
}

/** Time limit for each source in milliseconds, after which the next one is asked. */
const patience = 45_000;

async function inTime<Answer>(signal: AbortSignal, work: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const limit = new AbortController();
  const stop = () => limit.abort();
  const timer = setTimeout(stop, patience);
  signal.addEventListener('abort', stop);
  try {
    return await work(limit.signal);
  } catch (error) {
    throw limit.signal.aborted ? new SuiteFailure('answer', { words: true }) : error;
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', stop);
  }
}

async function ask(source: DataSource, asked: ReportQuestion, refresh: boolean, signal: AbortSignal) {
  const { type, path } = source;
  if (type === 'servlet') {
    const parameters = parametersOf(source, asked);
    const question = { servlet: path, parameters, quiet: true };
    return readReportRows(await inTime(signal, (limit) => askSuite({ ...question, signal: limit })));
  }
  const { getDataModelData } = await import('../../offline/index.ts');
  const scope = new URLSearchParams(asked.values).toString();
  return readPophelpAnswer(await getDataModelData(path, scope, '', refresh)).rows;
}

/** True if a summary is from an earlier day or month, and no longer applies. */
const isOver = (summary: WorkSummary, { askedAt }: Kept): boolean =>
  !(summary.startsWith('CurrentDay') ? isSameDay : isSameMonth)(askedAt, Date.now());
const rowsNow = (summary: WorkSummary, kept: Kept): ReportRow[] => (isOver(summary, kept) ? [] : kept.rows);

/** A summary with the work entered on this device that the server's answer does not contain yet. */
async function withOwnWork(summary: WorkSummary, kept: Kept): Promise<ReportRow[]> {
  const works = await readWorks();
  const unknownTo = ({ askedAt, unknownDays }: Kept) =>
    works.filter(({ date, savedAt }) => savedAt > askedAt || unknownDays.includes(date));
  const ofDays = 'MTDWorkDetailServlet';
  const details = await readKept(cacheKey(ofDays));
  const month = details && updateJsonFromXmlValues(ofDays, rowsNow(ofDays, details), unknownTo(details));
  return updateJsonFromXmlValues(summary, rowsNow(summary, kept), unknownTo(kept), month ?? []);
}

const notHere = 'These figures are not on this device. Please connect and refresh.';

/** Returns the stored answer to the question. Without one, or for a refresh, the server is asked. */
async function getDataMap(
  source: DataSource,
  asked: ReportQuestion,
  refresh: boolean,
  signal: AbortSignal,
): Promise<SourceAnswer> {
  const key = keyOf(source, asked);
  const question = isSummary(source.path) ? '' : JSON.stringify(parametersOf(source, asked));
  const before = await readKept(key);
  let kept = before?.question === question ? before : null;
  let failure = '';
  if (!kept || refresh || (isSummary(source.path) && isOver(source.path, kept)))
    try {
      // The device may have the data model without an earlier request.
      if (isOffline() && !kept && source.type === 'datamodel')
        return { source: source.name, rows: await ask(source, asked, false, signal), askedAt: 0, failure };
      if (isOffline()) throw new SuiteFailure('network', { words: kept ? 'No Network Coverage' : notHere });
      const askedAt = Date.now();
      const unknownDays = isSummary(source.path) ? await listWaitingDays() : [];
      kept = { question, askedAt, unknownDays, rows: await ask(source, asked, refresh, signal) };
      signal.throwIfAborted();
      await userCopy(key).keep(JSON.stringify(kept));
    } catch (error) {
      failure = messageOf(error);
    }
  const rows = kept && isSummary(source.path) ? await withOwnWork(source.path, kept) : (kept?.rows ?? null);
  return { source: source.name, rows, askedAt: kept?.askedAt ?? 0, failure };
}

/** Asks one source after the other, even if some fail. The signal ends it. */
export async function* getDashboardCompData(
  sources: readonly DataSource[],
  asked: ReportQuestion,
  refresh: boolean,
  signal: AbortSignal,
): AsyncGenerator<SourceAnswer> {
  for (const source of sources) {
    const answer = await getDataMap(source, asked, refresh, signal);
    if (signal.aborted) return;
    yield answer;
  }
}
