import { isSameDay, isSameMonth } from 'date-fns';
import { equalsIgnoreCase, messageOf } from '../../base/index.ts';
import {
  readPophelpAnswer,
  readReportRows,
  workSummaries,
  writeDataModelScope,
  type DataSource,
  type ReportRow,
  type WorkSummary,
} from '../../contract/index.ts';
import { askSuite, isOffline, SuiteFailure, type Parameters } from '../../net/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';
import { updateJsonFromXmlValues } from '../work-summary/summaries.ts';
import { listWaitingDays, readWorks } from '../work-summary/works.ts';
import { textOf } from './cells.ts';
import type { ScopeValues } from './scope.ts';

/** The report, view and filters that the sources are asked for. */
export interface ReportRequest {
  report: string;
  view: string;
  values: ScopeValues;
}

/** A source's answer as it is stored on the device. */
interface StoredAnswer {
  /** Parameters of the request that it answers, as JSON: it is used for no other one. Empty for work summaries. */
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
  /** Time when the server was asked for the rows; 0 if it is unknown. */
  askedAt: number;
  /** Why the rows are missing, or no newer ones have come. */
  failure: string;
}

export const isSummary = (path: string): path is WorkSummary => workSummaries.some((name) => name === path);

const parametersOf = ({ name }: DataSource, { report, view, values }: ReportRequest): Parameters => ({
  ...values,
  dataSourceName: name,
  reportName: report,
  viewOptionSelectd: view, // the suite's own spelling
});

/** Work summaries are the same in every report. */
const keyOf = ({ name, path }: DataSource, { report, view }: ReportRequest): string =>
  cacheKey(isSummary(path) ? path : `DASHBOARD_${report}_${view}_${name}`);

const readStored = (key: string): Promise<StoredAnswer | null> => userCopy(key).readJson<StoredAnswer | null>(null);

/**
 * The filters of the newest figures on the device. Null if they differ from the requested ones in other filters than
 * the `timeDependent` ones, whose first values change with each day or month.
 */
export async function findStoredFilters(
  sources: readonly DataSource[],
  request: ReportRequest,
  timeDependent: readonly string[],
): Promise<ScopeValues | null> {
  const storedAnswers = await Promise.all(sources.map((source) => readStored(keyOf(source, request))));
  // Work summaries have no filters.
  const times = storedAnswers.map((answer) => (answer?.question ? answer.askedAt : 0));
  const newest = times.indexOf(Math.max(...times));
  const question = storedAnswers[newest]?.question;
  if (!question) return null;
  const storedParameters = JSON.parse(question) as ScopeValues;
  const values = {
    ...request.values,
    ...Object.fromEntries(timeDependent.map((name) => [name, storedParameters[name] ?? ''])),
  };
  return JSON.stringify(parametersOf(sources[newest]!, { ...request, values })) === question ? values : null;
}

/** Time limit for each source in milliseconds, after which the next one is asked. */
const patience = 45_000;

async function withTimeLimit<Answer>(
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<Answer>,
): Promise<Answer> {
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

async function fetchRows(source: DataSource, request: ReportRequest, refresh: boolean, signal: AbortSignal) {
  const { type, path } = source;
  if (type === 'servlet') {
    const parameters = parametersOf(source, request);
    const question = { servlet: path, parameters, quiet: true };
    return readReportRows(await withTimeLimit(signal, (limit) => askSuite({ ...question, signal: limit })));
  }
  const { getDataModelData } = await import('../../offline/index.ts');
  const scope = writeDataModelScope(Object.entries(request.values));
  return readPophelpAnswer(await getDataModelData(path, scope, '', refresh)).rows;
}

/** True if a summary is from an earlier day or month, and no longer applies. */
const hasExpired = (summary: WorkSummary, { askedAt }: StoredAnswer): boolean =>
  !(summary.startsWith('CurrentDay') ? isSameDay : isSameMonth)(askedAt, Date.now());
const currentRows = (summary: WorkSummary, stored: StoredAnswer): ReportRow[] =>
  hasExpired(summary, stored) ? [] : stored.rows;

/** Returns the rows of a summary, with the work on this device that the server's answer does not contain yet. */
async function addDeviceWork(summary: WorkSummary, stored: StoredAnswer): Promise<ReportRow[]> {
  const works = await readWorks();
  const worksMissingIn = ({ askedAt, unknownDays }: StoredAnswer) =>
    works.filter(({ date, savedAt }) => savedAt > askedAt || unknownDays.includes(date));
  const monthSummary = 'MTDWorkDetailServlet';
  const details = await readStored(cacheKey(monthSummary));
  const month =
    details && updateJsonFromXmlValues(monthSummary, currentRows(monthSummary, details), worksMissingIn(details));
  return updateJsonFromXmlValues(summary, currentRows(summary, stored), worksMissingIn(stored), month ?? []);
}

/**
 * Applies the request's filters to the rows of a stored answer that was requested without them. Null if that is not
 * possible, because the requests differ in other ways, or because the rows lack the column of a filter. Null also if no
 * row fits, because the server may compare texts and dates in another way.
 */
function narrow({ question, rows }: StoredAnswer, source: DataSource, request: ReportRequest): ReportRow[] | null {
  const storedParameters = JSON.parse(question) as ScopeValues;
  const filters = Object.entries(parametersOf(source, request)).flatMap(([name, value]) => {
    const column = Object.keys(rows[0] ?? {}).find((key) => equalsIgnoreCase(key, name));
    return String(value ?? '') === (storedParameters[name] ?? '')
      ? []
      : [{ name, column, values: [String(value), ...String(value).split(',')] }];
  });
  if (!filters.every(({ name, column }) => column && !storedParameters[name])) return null;
  const fitting = rows.filter((row) => filters.every(({ column, values }) => values.includes(textOf(row[column!]))));
  return fitting.length ? fitting : null;
}

const notOnDevice = 'These figures are not on this device. Please connect and refresh.';

/** Returns the stored answer to the question. Without one, or for a refresh, the server is asked. */
async function getDataMap(
  source: DataSource,
  request: ReportRequest,
  refresh: boolean,
  signal: AbortSignal,
): Promise<SourceAnswer> {
  const key = keyOf(source, request);
  const question = isSummary(source.path) ? '' : JSON.stringify(parametersOf(source, request));
  const stored = await readStored(key);
  let answer = stored?.question === question ? stored : null;
  let failure = '';
  if (!answer || refresh || (isSummary(source.path) && hasExpired(source.path, answer)))
    try {
      // The device may have the data model without an earlier request.
      if (isOffline() && !answer && source.type === 'datamodel')
        return { source: source.name, rows: await fetchRows(source, request, false, signal), askedAt: 0, failure };
      const rows = isOffline() && !answer && stored?.question ? narrow(stored, source, request) : null;
      if (rows) return { source: source.name, rows, askedAt: stored!.askedAt, failure };
      if (isOffline()) throw new SuiteFailure('network', { words: answer ? 'No Network Coverage' : notOnDevice });
      const askedAt = Date.now();
      const unknownDays = isSummary(source.path) ? await listWaitingDays() : [];
      answer = { question, askedAt, unknownDays, rows: await fetchRows(source, request, refresh, signal) };
      signal.throwIfAborted();
      await userCopy(key).keep(JSON.stringify(answer));
    } catch (error) {
      failure = messageOf(error);
    }
  const rows = answer && isSummary(source.path) ? await addDeviceWork(source.path, answer) : (answer?.rows ?? null);
  return { source: source.name, rows, askedAt: answer?.askedAt ?? 0, failure };
}

/** Asks one source after the other, even if some fail. The signal ends it. */
export async function* getDashboardCompData(
  sources: readonly DataSource[],
  request: ReportRequest,
  refresh: boolean,
  signal: AbortSignal,
): AsyncGenerator<SourceAnswer> {
  for (const source of sources) {
    const answer = await getDataMap(source, request, refresh, signal);
    if (signal.aborted) return;
    yield answer;
  }
}
