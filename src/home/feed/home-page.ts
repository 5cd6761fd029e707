import { debugLog, Events, messageOf, writeTraceLog } from '../../base/index.ts';
import { readStatusChange, readTransaction, type ActionInfoBean, type TransactionRow } from '../../contract/index.ts';
import { RequestStopped } from '../../net/index.ts';
import {
  applyStatus,
  askServer,
  callServiceHandler,
  downloadMetadata,
  FeedsManager,
  loadObjDetails,
  ObjDetails,
  populatePopHelpFieldsList,
  requestServlet,
} from '../../objects/index.ts';
import { isOffline, joinForms, listKept, readKeptForms, type KeptTransaction } from '../../offline/index.ts';
import { everything, FeedAnswer, keyOf, type FeedQuestion } from './feed-answer.ts';

/** The form whose rows a feed lists. */
export const mainForm = 1;

/** A record of the object, or what the user has saved of one and the server has not taken yet. */
export interface FeedRow extends TransactionRow {
  kept?: KeptTransaction;
}

async function readKept(kept: KeptTransaction): Promise<FeedRow[]> {
  const { rows } = readTransaction(joinForms(await readKeptForms(kept)));
  const head = rows.find(({ formNo }) => formNo === mainForm);
  return head ? [{ ...head, kept }] : [];
}

/** A changed record stands in its place, a new one above the others. */
function withWaiting(rows: readonly FeedRow[], waiting: readonly FeedRow[]): FeedRow[] {
  const changed = new Map(waiting.map((row) => [keyOf(row), row]));
  changed.delete('');
  const inPlace = rows.map((row) => changed.get(keyOf(row)) ?? row);
  const shown = new Set(inPlace);
  return [...waiting.filter((row) => !shown.has(row)), ...inPlace];
}

/** The records of one object, without a screen: what is loaded, found and sorted. */
export class VeltoHomePage {
  readonly events = new Events<{ change: VeltoHomePage }>();
  details: ObjDetails;
  question = everything;
  /** What shows, in its order, and the question that it answers. */
  rows: readonly FeedRow[] = [];
  answered: FeedQuestion | null = null;
  /** The server cannot be reached: the device shows what it has. */
  isOffline = false;
  /** Why the last request has brought nothing; empty when the user knows already, null when it has. */
  failure: string | null = null;
  private running = 0;
  private all: FeedAnswer;
  private answer: FeedAnswer;
  private waiting: readonly FeedRow[] = [];

  constructor(readonly objName: string) {
    this.details = ObjDetails.of(objName);
    this.all = this.answer = new FeedAnswer(objName, everything);
  }

  readonly optionsOf = (column: string) => this.details.getOptions(mainForm, column);

  get isLoading(): boolean {
    return this.running > 0;
  }
  /** The user says what he looks for before anything shows. */
  get asksFirst(): boolean {
    const { object } = this.details;
    return object !== null && object.loadAtOpen !== 'Y' && !this.answer.isBegun;
  }
  /** All rows that there are to search and to sort are on the device. */
  get isHere(): boolean {
    return this.all.isAllLoaded || this.isOffline;
  }
  /** Numbers of the rows that come next; null when there are no more to be had. */
  get nextRows(): [first: number, last: number] | null {
    return this.answer.isAllLoaded || this.isOffline ? null : this.answer.nextRows;
  }

  /** The last page was there, but it held nothing. */
  get endsEmpty(): boolean {
    return this.rows.length > 0 && this.answer.endsEmpty;
  }

  /** Learns what the object is like, and gets its first rows. */
  async open(): Promise<void> {
    const isKnown = await this.load('Error while getting object details: ', async () => {
      const details = await loadObjDetails(this.objName);
      if (!details) throw new Error('the server has not answered');
      // They are others when somebody has signed in since.
      this.details = details;
    });
    if (isKnown) await Promise.all([this.prepare(), this.readWaiting(), !this.asksFirst && this.loadRows()]);
    this.arrange();
  }

  /** Options show by their texts, and the first editor finds its lookups. A feed can do without both. */
  private async prepare(): Promise<void> {
    const { objName, details } = this;
    const layout = details.getLayout(mainForm) ? null : downloadMetadata(objName, mainForm, 'trans');
    const lookups = populatePopHelpFieldsList({ objName, objType: '' });
    await Promise.all([layout, lookups]).catch((error) => debugLog(messageOf(error)));
  }

  /** Shows the answer to a question: the device's own where it has all rows, or no network, else the server's. */
  async viewData(question: FeedQuestion): Promise<void> {
    this.question = question;
    const isPlain = !question.search && !question.column;
    this.answer = isPlain || this.isHere ? this.all : new FeedAnswer(this.objName, question);
    if (!this.answer.isBegun && !this.isOffline) await this.loadRows();
    // Else he has typed on.
    if (question === this.question) this.arrange();
  }

  /** Gets further rows, when the user comes near the end. */
  async appendFeedsonReresh(): Promise<void> {
    if (this.isLoading || this.failure !== null || !this.nextRows) return;
    await this.loadRows();
    this.arrange();
  }

  /** Asks for everything that shows once more; it stays until the answer has come. */
  async refresh(): Promise<void> {
    if (!this.details.object) return this.open();
    await this.readWaiting();
    this.arrange();
    const { answer } = this;
    const isAnswered = await this.loadRows(true);
    if (isAnswered && answer !== this.all) this.all = new FeedAnswer(this.objName, everything);
    if (isAnswered && answer === this.all) await this.viewData(this.question);
    else this.arrange();
  }

  /** Shows a record that an editor has just saved. */
  takeSaved(key: string, rows: TransactionRow[]): void {
    const head = rows.find(({ formNo }) => formNo === mainForm);
    if (head && key) this.put({ ...head, dbId: key }, true);
  }

  /** Runs an action of the object on records, one after the other, until one fails. */
  async performActionOnSelection(action: ActionInfoBean, rows: FeedRow[]): Promise<void> {
    for (const row of rows) {
      const names = row.state?.pkNames ?? this.details.keyFields;
      const answer = await callServiceHandler(this.objName, action, `${names.join(':')}:`, `${keyOf(row)}:`);
      if (answer === null) return;
      this.put({ ...row, values: applyStatus(row.values, this.details.object!, readStatusChange(answer)) });
    }
  }

  /** Notes what the user has searched for. */
  async keepSearch(text: string): Promise<void> {
    const search = text.trim().slice(0, 30);
    if (!search || this.isOffline) return;
    const parameters = {
      ACTION: 'SEARCH_HISTORY',
      OBJ_NAME: this.objName,
      SEARCH_STRING: search,
      SEARCH_CONTEXT: '1',
    };
    await askServer({ servlet: requestServlet, parameters, name: '', info: null }).catch((error) =>
      debugLog(`Exception : when insert the search data in server(RIARequestHandlerServelet) : ${messageOf(error)}`),
    );
  }

  private put(row: FeedRow, isNew = false): void {
    for (const answer of new Set([this.all, this.answer])) if (answer.isBegun) answer.put(row, isNew);
    this.arrange();
  }

  /** What the server has shows also on a device whose own rows cannot be read. */
  private async readWaiting(): Promise<void> {
    try {
      const kept = (await listKept()).filter(({ objName }) => objName === this.objName);
      this.waiting = (await Promise.all(kept.reverse().map(readKept))).flat();
    } catch (error) {
      writeTraceLog(`What waits on this device cannot be read: ${messageOf(error)}`);
    }
  }

  private loadRows(again = false): Promise<boolean> {
    const { answer } = this;
    const fault = 'Exception : when retrive the data from server(RIARequestHandlerServelet) : ';
    return this.load(fault, async () => {
      try {
        if (isOffline()) throw new RequestStopped('network');
        await (again ? answer.loadAgain() : answer.loadMore());
        this.isOffline = false;
      } catch (error) {
        if (!(error instanceof RequestStopped) || error.reason !== 'network') throw error;
        this.isOffline = true;
        if (!this.all.rows.length) await this.all.loadCached();
        this.answer = this.all;
      }
    });
  }

  /** False when the work has failed. */
  private async load(fault: string, work: () => Promise<void>): Promise<boolean> {
    const { question } = this;
    this.running++;
    this.failure = null;
    this.events.emit('change', this);
    try {
      await work();
      return true;
    } catch (error) {
      if (question === this.question) this.failure = error instanceof RequestStopped ? '' : fault + messageOf(error);
      return false;
    } finally {
      this.running--;
    }
  }

  private arrange(): void {
    const { all, answer, waiting, question } = this;
    const rows: readonly FeedRow[] = answer === all ? this.find(answer.rows) : answer.rows;
    this.rows = waiting.length ? withWaiting(rows, this.find(waiting)) : rows;
    this.answered = question;
    this.events.emit('change', this);
  }

  /** Answers the question from rows that are here. */
  private find(rows: readonly FeedRow[]): readonly FeedRow[] {
    const { search, column, ascending } = this.question;
    const manager = new FeedsManager(rows, this.optionsOf);
    manager.ascending = ascending;
    if (column) manager.sortFeedsOnColumn(column);
    manager.search('', ...search.split(/\s+/));
    return manager.visible;
  }
}
