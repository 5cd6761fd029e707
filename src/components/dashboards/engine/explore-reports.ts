import { Injectable } from '@angular/core';
import { BehaviorSubject, type Observable } from 'rxjs';
import { messageOf, perSession, writeLog } from '../../../base/index.ts';
import { componentCopies, type PageQuestion } from '../../../contract/index.ts';
import { userName } from '../../core/page.ts';
import { askForJson, isOutOfReach } from '../../core/server.ts';

/** A named layout of a report, saved by a user. */
export interface ReportLayout {
  userId: string;
  prefName: string;
  objName: string;
  prefValue: object;
}
export interface LayoutsAnswer {
  result: string;
  allLayoutPref?: { MY_LAYOUT?: ReportLayout[] };
}

const pathOf = (...parts: string[]) => `rest/exploreReport/${parts.map(encodeURIComponent).join('/')}`;

/**
 * Keeps layouts of reports on the server, where they are called explore reports, with copies on the device. There is a
 * stream for each layout, and one for each report's list of layouts. A stream begins with an empty object; an empty
 * text means that loading has failed.
 */
@Injectable({ providedIn: 'root' })
export class ExploreReportStore {
  private readonly streams = perSession(() => new Map<string, BehaviorSubject<unknown>>());

  /** Saves a layout. Rejects when the server has not taken it, and then keeps no copy either. */
  async saveExploreReport(objName: string, layoutName: string, report: object): Promise<void> {
    await this.ask({ servlet: pathOf(objName, layoutName), method: 'POST', json: report });
    const key = `${objName}_${layoutName}`;
    componentCopies.put(key, JSON.stringify(report));
    this.streamOf(key).next(report);
    this.getAllLayoutByObject(objName, true);
  }

  async deleteExploreReport(objName: string, layoutName: string): Promise<void> {
    const servlet = `rest/deleteExploreReport/${encodeURIComponent(objName)}/${encodeURIComponent(layoutName)}`;
    await this.ask({ servlet, method: 'DELETE' });
    const key = `${objName}_${layoutName}`;
    componentCopies.remove(key);
    this.streams().delete(key);
    this.getAllLayoutByObject(objName, true);
  }

  getExploreReport(userId: string, objName: string, layoutName: string): Observable<object | ''> {
    const question = { servlet: pathOf(userId, objName, layoutName) };
    return this.load(`${objName}_${layoutName}`, false, question, (answer) => answer.report);
  }

  getAllLayoutByObject(objName: string, refresh: boolean): Observable<LayoutsAnswer | ''> {
    const question = { servlet: pathOf(objName, 'layouts') };
    return this.load(`RPTLAYOUT_${objName}${userName()}`, refresh, question, (answer) => {
      // Another device may have changed a layout since its copy was made.
      for (const { prefName, prefValue } of (answer as unknown as LayoutsAnswer).allLayoutPref?.MY_LAYOUT ?? [])
        componentCopies.put(`${objName}_${prefName}`, JSON.stringify(prefValue));
      return answer;
    });
  }

  private streamOf(key: string): BehaviorSubject<unknown> {
    let stream = this.streams().get(key);
    if (!stream) this.streams().set(key, (stream = new BehaviorSubject<unknown>({})));
    return stream;
  }

  /**
   * Returns the stream of a value. It emits the device's copy, or the server's answer if there is no copy or `refresh`
   * is set.
   */
  private load<Value>(
    key: string,
    refresh: boolean,
    question: PageQuestion,
    valueOf: (answer: Record<string, unknown>) => unknown,
  ): Observable<Value | ''> {
    const stream = this.streamOf(key);
    const copy = componentCopies.get(key)?.trim();
    if (copy && !refresh) stream.next(JSON.parse(copy));
    else
      this.ask(question).then(
        (answer) => {
          componentCopies.put(key, JSON.stringify(valueOf(answer)));
          stream.next(valueOf(answer));
        },
        (error: unknown) => {
          writeLog(`----Failure ${messageOf(error)}`);
          stream.next(copy && isOutOfReach(error) ? JSON.parse(copy) : '');
        },
      );
    return stream as Observable<Value | ''>;
  }

  private async ask(question: PageQuestion): Promise<Record<string, unknown>> {
    const answer = await askForJson<Record<string, unknown>>(question);
    if (answer.result !== 'success') throw new Error(`The server has refused this: ${String(answer.result)}`);
    return answer;
  }
}
