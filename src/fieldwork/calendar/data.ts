import { startOfDay } from 'date-fns';
import { checkNull, Events, formatDate, messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import { calendarServlet, isNoList, readCalendar, readRowsFile, type CalendarAnswer } from '../../contract/index.ts';
import { askSuite, failureText, isOffline, SuiteFailure } from '../../net/index.ts';
import { cacheKey, requestServlet, transformToXml } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';
import type { CalendarState } from './state.ts';
import { indexDays, type DayIndex } from './entry-places.ts';

/** The server's answer for a month: the entries of its whole weeks. */
export interface Month extends CalendarAnswer {
  days: DayIndex;
  /** The answer as it arrived, to recognise an unchanged one. */
  text: string;
  /** The time of the server's answer; 0 for a copy from an earlier session. */
  answeredAt: number;
}

/** Why the last request for a month has failed. */
export interface MonthFailure {
  /** A day of the month, by which it is asked for again. */
  date: Date;
  isOffline: boolean;
  /** Empty if the user knows the reason already. */
  reason: string;
}

/** Milliseconds for which an answer is used without asking again. */
const freshness = 60_000;

/** The server's answers about a calendar, month by month. Without a network, copies of earlier answers are used. */
export class CalendarData {
  readonly events = new Events<{ change: CalendarData }>();
  private readonly failures = new Map<string, MonthFailure>();
  private readonly months = new Map<string, Month>();
  private readonly lastRequests = new Map<string, symbol>();

  constructor(private readonly state: CalendarState) {}

  get isLoading(): boolean {
    return this.lastRequests.size > 0;
  }

  monthOf(date: Date): Month | undefined {
    return this.months.get(this.nameOf(date));
  }

  /** The failures of the months in which these dates lie, each once. */
  failuresOf(dates: readonly Date[]): MonthFailure[] {
    const names = new Set(dates.map((date) => this.nameOf(date)));
    return [...names].flatMap((name) => this.failures.get(name) ?? []);
  }

  /** Any month that is loaded, for facts that are the same in all months. */
  get anyMonth(): Month | undefined {
    return [...this.months.values()].at(-1);
  }

  /** Loads the copy of a date's month, if there is one, then asks the server unless the answer is fresh. */
  async load(date: Date): Promise<void> {
    const name = this.nameOf(date);
    if (!this.months.has(name)) await this.readCopy(name);
    this.events.emit('change', this);
    const isOld = Date.now() - (this.months.get(name)?.answeredAt ?? 0) > freshness;
    if (isOld || isOffline()) await this.refreshCalendar(date);
  }

  /** Asks the server for the month of a date. Returns false if this request brought no answer. */
  async refreshCalendar(date = this.state.date): Promise<boolean> {
    const name = this.nameOf(date);
    // Of several requests for a month only the last one counts.
    const request = Symbol(name);
    this.lastRequests.set(name, request);
    this.events.emit('change', this);
    try {
      const text = await (this.state.definition?.styleSheet ? this.getCalendarDataFromDB() : this.requestMonth(date));
      if (this.lastRequests.get(name) !== request) return false;
      this.setMonth(name, text, Date.now());
      this.failures.delete(name);
      await userCopy(name).keep(text);
      return true;
    } catch (error) {
      if (this.lastRequests.get(name) !== request) return false;
      const isUnreached = isOffline() || (error instanceof SuiteFailure && error.reason === 'network');
      this.failures.set(name, { date, isOffline: isUnreached, reason: failureText(error) });
      return false;
    } finally {
      if (this.lastRequests.get(name) === request) this.lastRequests.delete(name);
      this.events.emit('change', this);
    }
  }

  /** Asks for the calendar again after a change. All months that are loaded count as old. */
  async renew(): Promise<void> {
    for (const month of this.months.values()) month.answeredAt = 0;
    await this.refreshCalendar();
  }

  private nameOf(date: Date): string {
    const { calObjName, userArg } = this.state;
    return cacheKey(`${calObjName}_CALENDAR_${userArg}_${formatDate(date, 'yyyyMM')}`);
  }

  private async readCopy(name: string): Promise<void> {
    const copy = checkNull(await userCopy(name).read());
    if (!copy || this.months.has(name)) return;
    try {
      this.setMonth(name, copy, 0);
    } catch (error) {
      writeLog(`${name} cannot be read: ${messageOf(error)}`);
    }
  }

  private setMonth(name: string, text: string, answeredAt: number): void {
    const earlierMonth = this.months.get(name);
    // An unchanged answer is not drawn again.
    if (earlierMonth?.text === text) return void (earlierMonth.answeredAt = answeredAt);
    const answer = readCalendar(text, VeltoConstants.applDateFormat);
    this.months.set(name, { ...answer, days: indexDays(answer.entries), text, answeredAt });
  }

  private requestMonth(date: Date): Promise<string> {
    const { calObjName, targetView, userArg } = this.state;
    const parameters = {
      calObjName,
      ACTION: 'GET_DATA',
      VIEW_MODE: 'G',
      VIEW_TYPE: targetView,
      YEAR: date.getFullYear(),
      month: date.getMonth() + 1,
      day: date.getDate(),
      USER_ARG: userArg,
    };
    return askSuite({ servlet: calendarServlet, method: 'POST', parameters, quiet: true, isRepeatable: true });
  }

  /** The entries of a calendar of plain records: the object's list, turned into entries by its style sheet. */
  private async getCalendarDataFromDB(): Promise<string> {
    const { objName, styleSheet } = this.state.definition!;
    const blank = { ADV_QRY: '', ARG_NAMES: '', ARG_TYPES: '', ARG_VALUES: '', SEARCH_PARAM: '' };
    const parameters = { ACTION: 'XML_DATA_HDR_LIST', OBJ_NAME: objName, ...blank };
    const answer = await askSuite({ servlet: requestServlet, parameters, quiet: true });
    const file = readRowsFile(answer);
    const rows = file ? await askSuite({ servlet: file, quiet: true }) : answer;
    return transformToXml(isNoList(rows) ? '<Root/>' : rows, styleSheet);
  }
}

/** The time at which a day begins, by which the days of a month are found. */
export const dayKey = (date: Date): number => startOfDay(date).getTime();
