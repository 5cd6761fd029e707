import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { messageOf, perSession, writeLog } from '../../../base/index.ts';
import { componentCopies, type PageQuestion } from '../../../contract/index.ts';
import { userName } from '../../core/page.ts';
import { askForChange, askForJson, isOutOfReach, unreadable } from '../../core/server.ts';

/** A named layout of a report, saved by a user. */
export interface ReportLayout {
  userId: string;
  /** Name of the layout. */
  prefName: string;
  /** Name of the report that the layout belongs to. */
  objName: string;
  /** The report as it was saved. */
  prefValue: object;
}
export interface LayoutsAnswer {
  result: string;
  /** `MY_LAYOUT` lists the user's layouts of one report. */
  allLayoutPref?: { MY_LAYOUT?: ReportLayout[] };
}

/** Brings the names of a layout into texts: servers may write the name "2027" as a number. */
const readLayout = ({ userId, prefName, objName, ...layout }: ReportLayout): ReportLayout => ({
  ...layout,
  userId: String(userId),
  prefName: String(prefName),
  objName: String(objName),
});

const pathOf = (...parts: string[]) => `rest/exploreReport/${parts.map(encodeURIComponent).join('/')}`;

/**
 * Keeps layouts of reports on the server, where they are called explore reports, with copies on the device. There is a
 * stream for each layout, and one for each report's list of layouts. A stream begins with an empty object; an empty
 * text means that loading has failed.
 */
@Injectable({ providedIn: 'root' })
export class ExploreReportStore {
  private readonly streams = perSession(() => new Map<string, BehaviorSubject<unknown>>());

  /**
   * Saves a layout. Rejects when the server has not taken it, and then keeps no copy either. Returns the server's own
   * sentence about it, or an empty text.
   */
  async saveExploreReport(objName: string, layoutName: string, report: object, signal?: AbortSignal): Promise<string> {
    const words = await this.change({ servlet: pathOf(objName, layoutName), method: 'POST', json: report, signal });
    const key = `${objName}_${layoutName}`;
    componentCopies.put(key, JSON.stringify(report));
    this.streamOf(key).next(report);
    this.getAllLayoutByObject(objName, true);
    return words;
  }

  async deleteExploreReport(objName: string, layoutName: string, signal?: AbortSignal): Promise<string> {
    const servlet = `rest/deleteExploreReport/${encodeURIComponent(objName)}/${encodeURIComponent(layoutName)}`;
    const words = await this.change({ servlet, method: 'DELETE', signal });
    const key = `${objName}_${layoutName}`;
    componentCopies.remove(key);
    this.streams().delete(key);
    this.getAllLayoutByObject(objName, true);
    return words;
  }

  getExploreReport(userId: string, objName: string, layoutName: string): Observable<object | ''> {
    const key = `${objName}_${layoutName}`;
    return this.load(key, false, async () => {
      const { report } = await this.ask({ servlet: pathOf(userId, objName, layoutName) });
      if (!report) throw unreadable();
      this.keep(key, report);
    });
  }

  getAllLayoutByObject(objName: string, refresh: boolean): Observable<LayoutsAnswer | ''> {
    return this.load(this.listKeyOf(objName), refresh, () => this.loadLayouts(objName));
  }

  /** Loads the list of a report's layouts from the server, also into its stream. Rejects when it does not come. */
  async loadLayouts(objName: string): Promise<ReportLayout[]> {
    const answer = (await this.ask({ servlet: pathOf(objName, 'layouts') })) as unknown as LayoutsAnswer;
    const layouts = (answer.allLayoutPref?.MY_LAYOUT ?? []).map(readLayout);
    // Another device may have changed a layout since its copy was made.
    for (const { prefName, prefValue } of layouts)
      if (prefValue) componentCopies.put(`${objName}_${prefName}`, JSON.stringify(prefValue));
    this.keep(this.listKeyOf(objName), { ...answer, allLayoutPref: { MY_LAYOUT: layouts } });
    return layouts;
  }
  private listKeyOf = (objName: string) => `RPTLAYOUT_${objName}${userName()}`;

  private streamOf(key: string): BehaviorSubject<unknown> {
    let stream = this.streams().get(key);
    if (!stream) this.streams().set(key, (stream = new BehaviorSubject<unknown>({})));
    return stream;
  }

  private keep(key: string, value: unknown): void {
    componentCopies.put(key, JSON.stringify(value));
    this.streamOf(key).next(value);
  }

  /**
   * Returns the stream of a value. It emits the device's copy, or the server's answer if there is no copy or `refresh`
   * is set.
   */
  private load<Value>(key: string, refresh: boolean, ask: () => Promise<unknown>): Observable<Value | ''> {
    const stream = this.streamOf(key);
    const copy = componentCopies.get(key)?.trim();
    if (copy && !refresh) stream.next(JSON.parse(copy));
    else
      ask().catch((error: unknown) => {
        writeLog(`----Failure ${messageOf(error)}`);
        stream.next(copy && isOutOfReach(error) ? JSON.parse(copy) : '');
      });
    return stream as Observable<Value | ''>;
  }

  /** Sends a change that leads to the same if it is made twice. Resolves to the suite's sentence for the user. */
  private change = async (question: PageQuestion): Promise<string> => (await askForChange(question, 'repeat')).sentence;

  private async ask(question: PageQuestion): Promise<Record<string, unknown>> {
    const answer = await askForJson<Record<string, unknown> | null>(question);
    if (!answer) throw unreadable();
    if (answer.result !== 'success') throw new Error(`The server has refused this: ${String(answer.result)}`);
    return answer;
  }
}
