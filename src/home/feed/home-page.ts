import { debugLog, Events, messageOf, VeltoConstants, writeTraceLog } from '../../base/index.ts';
import {
  readTopSearches,
  readTransaction,
  writeTopSearches,
  type ActionInfoBean,
  type TransactionRow,
} from '../../contract/index.ts';
import { askSuite, failureText, isOffline, SuiteFailure } from '../../net/index.ts';
import {
  applyStatus,
  askCached,
  callServiceHandler,
  downloadRecord,
  FeedsManager,
  getActionKind,
  keepCached,
  loadLayout,
  loadObjDetails,
  ObjDetails,
  populatePopHelpFieldsList,
  readChange,
  requestServlet,
  type FeedQuery,
  type FeedRow,
} from '../../objects/index.ts';
import { joinForms, listKept, readKeptForms, type KeptTransaction } from '../../offline/index.ts';
import { everything, FeedAnswer, keyOf, type FeedQuestion } from './feed-answer.ts';

/** The form whose rows a feed lists. */
export const mainForm = 1;

/** A record that an action was not carried out for. */
export interface Refusal {
  row: FeedRow;
  reason: string;
}

async function readKept(kept: KeptTransaction): Promise<FeedRow[]> {
  const { rows } = readTransaction(joinForms(await readKeptForms(kept)));
  const head = rows.find(({ formNo }) => formNo === mainForm);
  return head ? [{ ...head, kept }] : [];
}

/** Adds waiting transactions to a list. A changed record replaces the old one, new ones stand above the others. */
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
  /** The visible rows, in their order. */
  rows: readonly FeedRow[] = [];
  /** The same rows before the filters of `keeps`. */
  found: readonly FeedRow[] = [];
  /** A search argument is missing, so the server is not asked yet. */
  isWaiting = false;
  /** Shows where the missing argument is entered. */
  askForArgument = (): void => {};
  /** The user has searched before the list has opened. */
  isSearched = false;
  /** Filters the loaded rows without asking the server. */
  keeps: (row: FeedRow) => boolean = () => true;
  answered: FeedQuestion | null = null;
  /** The server cannot be reached, so the list shows the device's copies. */
  isOffline = false;
  /** Why the last request has failed; empty when the user has been told already, null after a success. */
  failure: string | null = null;
  private prepareFirst = async () => {};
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
  /** The list stays empty until the user has searched. */
  get asksFirst(): boolean {
    const { object } = this.details;
    const mayLoad = this.isSearched || object?.loadAtOpen === 'Y';
    return object !== null && (!mayLoad || this.isWaiting) && !this.answer.isBegun;
  }
  /** The rows are a copy of all records, and the query must still be applied to them. */
  get isUnfiltered(): boolean {
    return this.all.isUnfiltered;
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
    return this.found.length > 0 && this.answer.endsEmpty;
  }

  /** Loads the object's details, runs `prepare`, then loads the first rows. If it fails, `refresh` begins anew. */
  async open(prepare = this.prepareFirst): Promise<void> {
    this.prepareFirst = prepare;
    const isKnown = await this.load('Error while getting object details: ', async () => {
      // After a new sign-in this is another object with the new user's rights.
      this.details = await loadObjDetails(this.objName, '', true);
    });
    if (isKnown) await prepare();
    if (isKnown) await Promise.all([this.prepare(), this.readWaiting(), !this.asksFirst && this.loadRows()]);
    this.arrange();
  }

  /** Loads the texts of options, and the lookups for the first editor. The feed works without both. */
  private async prepare(): Promise<void> {
    const { objName, details } = this;
    const layout = details.getLayout(mainForm) ? null : loadLayout(objName, mainForm, 'trans', true);
    const lookups = populatePopHelpFieldsList({ objName, objType: '' }, true);
    await Promise.all([layout, lookups]).catch((error) => debugLog(messageOf(error)));
  }

  /** Starts over with the records that match a query. */
  setQuery(query: FeedQuery | undefined): void {
    this.question = { ...this.question, query };
    this.all = this.answer = new FeedAnswer(this.objName, { ...everything, query });
  }

  /** Shows the rows for a question. The server is asked, unless the device has all rows or no network. */
  async viewData(question: FeedQuestion): Promise<void> {
    this.question = question;
    if (this.answer !== this.all) this.answer.cancel();
    const isPlain = !question.search && !question.column;
    this.answer = isPlain || this.isHere ? this.all : new FeedAnswer(this.objName, question);
    const isHere = this.answer.isBegun || (this.isOffline && this.answer.isCopy);
    if (!isHere && !this.isWaiting) await this.loadRows();
    // An older question may be answered after a newer one.
    if (question === this.question) this.arrange();
  }

  /** Gets further rows, when the user comes near the end. */
  async appendFeedsonReresh(): Promise<void> {
    if (this.isLoading || this.failure !== null || !this.nextRows) return;
    await this.loadRows();
    this.arrange();
  }

  /** Reloads the visible rows. The old ones stay until the answer has come. */
  async refresh(): Promise<void> {
    if (!this.details.object) return this.open();
    await this.readWaiting();
    this.arrange();
    const { answer } = this;
    const isAnswered = await this.loadRows(true);
    if (isAnswered && answer !== this.all)
      this.all = new FeedAnswer(this.objName, { ...everything, query: this.question.query });
    if (isAnswered && answer === this.all) await this.viewData(this.question);
    else this.arrange();
  }

  /** Shows a record that an editor has just saved. */
  takeSaved(key: string, rows: TransactionRow[]): void {
    const head = rows.find(({ formNo }) => formNo === mainForm);
    if (head && key) this.put({ ...head, dbId: key }, true);
  }

  /** Runs an action of the object on records, one after the other. Returns the refused ones with the reasons. */
  async performActionOnSelection(action: ActionInfoBean, rows: readonly FeedRow[]): Promise<Refusal[]> {
    const refused: Refusal[] = [];
    const kind = getActionKind(action);
    for (const row of rows) {
      const names = row.state?.pkNames ?? this.details.keyFields;
      try {
        if (kind === 'download') {
          await downloadRecord(action, this.objName, keyOf(row));
          continue;
        }
        const answer = await callServiceHandler(this.objName, action, names.join(':'), keyOf(row), { quiet: true });
        if (kind === 'remove') this.remove(row);
        else this.put({ ...row, values: applyStatus(row.values, this.details.object!, readChange(action, answer)) });
      } catch (error) {
        refused.push({ row, reason: messageOf(error) });
        // The other records would fail for the same reason.
        if (error instanceof SuiteFailure && ['network', 'session'].includes(error.reason)) {
          const others = rows.slice(rows.indexOf(row) + 1);
          return [...refused, ...others.map((other) => ({ row: other, reason: 'Not tried.' }))];
        }
      }
    }
    // The copies for work without a network still have what was deleted.
    if (kind === 'remove' && refused.length < rows.length) void this.refresh();
    return refused;
  }

  private topSearches: Promise<string[]> | null = null;
  private get topName(): string {
    return `SEARCH_TOP_${this.objName}_${VeltoConstants.userId}`;
  }

  /** Earlier searches, the latest first; empty when they cannot be loaded. */
  findTopSearches(): Promise<string[]> {
    const { objName } = this;
    const parameters = { ACTION: 'SEARCH_TOP', OBJ_NAME: objName, SEARCH_CONTEXT: '1' };
    const question = { servlet: requestServlet, parameters, name: this.topName, quiet: true };
    return (this.topSearches ??= askCached(question)
      .then(readTopSearches)
      .catch((error) => {
        debugLog(
          ` Exception in VeltoAdvanceSearch :: when get search top from server(RIARequestHandlerServelet) : ${messageOf(error)}`,
        );
        return [];
      }));
  }

  /** Notes what the user has searched for. */
  async keepSearch(text: string): Promise<void> {
    const search = text.trim().slice(0, 30);
    if (!search) return;
    const all = [search, ...(await this.findTopSearches()).filter((other) => other !== search)];
    this.topSearches = Promise.resolve(all);
    await keepCached(this.topName, writeTopSearches(all));
    if (this.isOffline) return;
    const parameters = {
      ACTION: 'SEARCH_HISTORY',
      OBJ_NAME: this.objName,
      SEARCH_STRING: search,
      SEARCH_CONTEXT: '1',
    };
    await askSuite({ servlet: requestServlet, parameters, quiet: true }).catch((error) =>
      debugLog(`Exception : when insert the search data in server(RIARequestHandlerServelet) : ${messageOf(error)}`),
    );
  }

  private put(row: FeedRow, isNew = false): void {
    for (const answer of new Set([this.all, this.answer])) if (answer.isBegun) answer.put(row, isNew);
    this.arrange();
  }

  private remove(row: FeedRow): void {
    for (const answer of new Set([this.all, this.answer])) answer.remove(row);
    this.arrange();
  }

  /** When the device's own transactions cannot be read, the list still shows the server's records. */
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
        if (isOffline()) throw new SuiteFailure('network');
        await (again ? answer.loadAgain() : answer.loadMore());
        this.isOffline = false;
      } catch (error) {
        if (answer.isCancelled) return;
        if (!(error instanceof SuiteFailure) || error.reason !== 'network') throw error;
        this.isOffline = true;
        if (!this.all.rows.length && !this.all.isCopy) await this.all.loadCached();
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
      const words = failureText(error);
      if (question === this.question) this.failure = words && fault + words;
      return false;
    } finally {
      this.running--;
    }
  }

  arrange(): void {
    const { all, answer, waiting, question } = this;
    const rows: readonly FeedRow[] = answer === all ? this.find(answer.rows) : answer.rows;
    this.found = waiting.length ? withWaiting(rows, this.find(waiting)) : rows;
    this.rows = this.found.filter(this.keeps);
    this.answered = question;
    this.events.emit('change', this);
  }

  /** Sorts and searches loaded rows as the question says. */
  private find(rows: readonly FeedRow[]): readonly FeedRow[] {
    const { search, column, ascending } = this.question;
    const manager = new FeedsManager(rows, this.optionsOf);
    manager.ascending = ascending;
    if (column) manager.sortFeedsOnColumn(column);
    manager.search('', ...search.split(/\s+/));
    return manager.visible;
  }
}
