import {
  debugLog,
  Events,
  messageOf,
  perSession,
  plainAlert,
  VeltoConstants,
  writeTraceLog,
} from '../../base/index.ts';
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
  prepareEditor,
  readChange,
  requestServlet,
  useStoredObjDetails,
  type FeedQuery,
  type FeedRow,
} from '../../objects/index.ts';
import { joinForms, listWaiting, readWaitingForms, type WaitingTransaction } from '../../offline/index.ts';
import { plainQuestion, FeedAnswer, keyOf, type FeedQuestion } from './feed-answer.ts';

/** The form whose rows a feed lists. */
export const mainForm = 1;

/** How long an action waits for fresh rights and rows, in milliseconds. */
const renewalPatience = 3000;

/** A record on which an action has failed, with the reason. */
export interface Refusal {
  row: FeedRow;
  reason: string;
}

/** Reads the feed's row of a waiting transaction: an array with one row, or with none if it has no main form. */
async function readWaitingRow(transaction: WaitingTransaction): Promise<FeedRow[]> {
  const { rows } = readTransaction(joinForms(await readWaitingForms(transaction)));
  const head = rows.find(({ formNo }) => formNo === mainForm);
  if (!head) return [];
  const { recordKey } = transaction;
  return [{ ...head, ...(recordKey && { dbId: recordKey, state: undefined }), waiting: transaction }];
}

/**
 * Adds waiting transactions to a list. A changed record replaces the old one, new ones stand above the others. A record
 * of which only files wait has the server's values.
 */
function withWaiting(rows: readonly FeedRow[], waiting: readonly FeedRow[]): FeedRow[] {
  // A waiting transaction has a record key if the server has its values, and only its files still wait.
  const withFiles = new Map(waiting.filter((row) => row.waiting?.recordKey).map((row) => [keyOf(row), row]));
  const changes = waiting.filter((row) => !row.waiting?.recordKey);
  const changed = new Map(changes.map((row) => [keyOf(row), row]));
  changed.delete('');
  const withChanges = rows.map((row) => {
    const key = keyOf(row);
    const files = withFiles.get(key)?.waiting;
    withFiles.delete(key);
    return changed.get(key) ?? (files ? { ...row, waiting: files } : row);
  });
  const shown = new Set(withChanges);
  return [...changes.filter((row) => !shown.has(row)), ...withFiles.values(), ...withChanges];
}

/** The orders that the user has chosen for the lists of objects. A list opens again in its order. */
const orders = perSession(() => new Map<string, Pick<FeedQuestion, 'column' | 'ascending'>>());

/** Model of a feed, without a screen: loads an object's records, searches and sorts them. */
export class VeltoHomePage {
  readonly events = new Events<{ change: VeltoHomePage }>();
  details: ObjDetails;
  question = plainQuestion;
  /** The visible rows. */
  rows: readonly FeedRow[] = [];
  /** The rows that answer the question, including those that `passesFilters` hides. */
  foundRows: readonly FeedRow[] = [];
  /** The user must enter a search argument before the server is asked. */
  needsInput = false;
  /** Opens the panel in which the missing argument is entered. */
  askForArgument = (): void => {};
  /** The list was opened with a query, so that the user need not search first. */
  isOpenedBySearch = false;
  /** Filters the loaded rows on the device, without a request. */
  passesFilters: (row: FeedRow) => boolean = () => true;
  /** The question that `rows` answer. */
  shownQuestion: FeedQuestion | null = null;
  /** The server cannot be reached, so the list shows the device's copies. */
  isOffline = false;
  /** Why the last request has failed. Empty if the user has seen the reason already, null after a success. */
  failure: string | null = null;
  /** Runs before the first rows are requested: see `open`. */
  private prepareRequest = async () => {};
  /** Called when the object's details have come, or have changed, before the rows show. */
  onDetails: () => unknown = () => {};
  /** Resolves when the user's present rights are known, and when the first rows have come, too. */
  private rightsAreCurrent: Promise<unknown> = Promise.resolve();
  private rowsAreCurrent: Promise<unknown> = Promise.resolve();
  private runningRequests = 0;
  /** The query's records in the server's order, as far as the device has them. */
  private allRecords: FeedAnswer;
  /** The server's answer to a search. Null if there is none, or if the device searches in `allRecords`. */
  private serverSearch: FeedAnswer | null = null;
  private waitingRows: readonly FeedRow[] = [];
  /** The loaded rows of the question that shows, without waiting transactions, in the server's order. */
  private answeredRows: readonly FeedRow[] = [];

  constructor(readonly objName: string) {
    this.details = ObjDetails.of(objName);
    this.question = { ...plainQuestion, ...orders().get(objName) };
    this.allRecords = new FeedAnswer(objName, plainQuestion);
  }

  /** The answer whose rows the list shows. */
  private get shownAnswer(): FeedAnswer {
    return this.serverSearch ?? this.allRecords;
  }

  readonly optionsOf = (column: string) => this.details.getOptions(mainForm, column);

  get isLoading(): boolean {
    return this.runningRequests > 0;
  }
  /** The list stays empty until the user has searched. */
  get needsSearch(): boolean {
    const { object } = this.details;
    const mayLoad = this.isOpenedBySearch || object?.loadAtOpen === 'Y';
    return object !== null && (!mayLoad || this.needsInput) && !this.shownAnswer.isBegun;
  }
  /** The rows are a copy of all records, and the query must still be applied to them. */
  get isUnfiltered(): boolean {
    return this.allRecords.isUnfiltered;
  }
  /** The device searches by itself: it has all rows, or no network. */
  get isAllOnDevice(): boolean {
    return this.allRecords.isAllLoaded || this.isOffline;
  }
  /** Numbers of the next page's first and last row; null if no more rows can be loaded. */
  get nextRows(): [first: number, last: number] | null {
    return this.shownAnswer.isAllLoaded || this.isOffline ? null : this.shownAnswer.nextRows;
  }

  /** The list has rows, but the last loaded page had none. */
  get endsEmpty(): boolean {
    return this.foundRows.length > 0 && this.shownAnswer.isLastPageEmpty;
  }

  /**
   * Loads the object's details, runs `prepare`, then loads the first rows. With the device's copies, the list shows at
   * once, and both are renewed side by side. If it fails, `refresh` begins anew.
   */
  async open(prepare = this.prepareRequest): Promise<void> {
    this.prepareRequest = prepare;
    const loadingDetails = this.load('Error while getting object details: ', async () => {
      // After a new sign-in this is another object with the new user's rights.
      this.details = await loadObjDetails(this.objName, { quiet: true });
    });
    this.rightsAreCurrent = loadingDetails;
    const isStored = await useStoredObjDetails(this.objName).catch(() => false);
    if (isStored) this.details = ObjDetails.of(this.objName);
    const { revision } = this.details;
    const storedSearch = JSON.stringify(this.details.search);
    const early = isStored ? this.begin() : Promise.resolve();
    this.rowsAreCurrent = Promise.all([loadingDetails, early]);
    const hasDetails = await loadingDetails;
    await early;
    // Other filters or search arguments than those of the copy ask for other rows.
    if (hasDetails && (!isStored || JSON.stringify(this.details.search) !== storedSearch)) await this.begin();
    else if (hasDetails && this.details.revision !== revision) this.onDetails();
    this.arrange();
    if (hasDetails) prepareEditor(this.objName);
  }

  /** Prepares the request for the first rows, and loads them. */
  private async begin(): Promise<void> {
    await Promise.all([this.prepareRequest(), this.readWaiting()]);
    const options = this.loadOptionsAndLookups().then(() => this.onDetails());
    await Promise.all([options, !this.needsSearch && this.loadRows()]);
  }

  /** Waits for the user's present rights, and with `rows` also for the first rows. Old copies count after 3 seconds. */
  async waitForRenewal(rows = false): Promise<void> {
    const late = new Promise((resolve) => setTimeout(resolve, renewalPatience));
    await Promise.race([rows ? this.rowsAreCurrent : this.rightsAreCurrent, late]);
  }

  /** The record as the list shows it now. It stays as it was given if the list no longer has it. */
  findCurrent(row: FeedRow): FeedRow {
    const key = keyOf(row);
    return (key && this.foundRows.find((other) => keyOf(other) === key)) || row;
  }

  /**
   * Loads the texts of options. The feed also works without them. Lookups for the editor that may open next are loaded
   * as well, but the rows do not wait for them.
   */
  private async loadOptionsAndLookups(): Promise<void> {
    const { objName, details } = this;
    const logFailure = (error: unknown) => debugLog(messageOf(error));
    const loading = { details, quiet: true };
    populatePopHelpFieldsList({ objName, objType: '' }, loading).catch(logFailure);
    if (!details.getLayout(mainForm)) await loadLayout(objName, mainForm, 'trans', loading).catch(logFailure);
  }

  /** Starts over with the records that match a query. Only transactions that wait on the device stay in the list. */
  setQuery(query: FeedQuery | undefined): void {
    this.allRecords.cancel();
    this.serverSearch?.cancel();
    this.question = { ...this.question, query };
    this.allRecords = new FeedAnswer(this.objName, { ...plainQuestion, query });
    this.serverSearch = null;
    this.isOffline = false;
    this.failure = null;
    this.collectRows();
  }

  /** Shows the rows for a question. The server is asked, unless the device has all rows or no network. */
  async viewData(question: FeedQuestion): Promise<void> {
    this.question = question;
    this.serverSearch?.cancel();
    this.serverSearch = !question.search || this.isAllOnDevice ? null : new FeedAnswer(this.objName, question);
    const { shownAnswer } = this;
    const isLoaded = shownAnswer.isBegun || (this.isOffline && shownAnswer.isCopy);
    if (!isLoaded && !this.needsInput) await this.loadRows();
    // An older question may be answered after a newer one.
    if (!shownAnswer.isCancelled) this.arrange();
  }

  /** Sorts the loaded rows by a column; an empty name restores the server's order. Later pages are sorted in. */
  sort(column: string, ascending: boolean): void {
    this.question = { ...this.question, column, ascending };
    orders().set(this.objName, { column, ascending });
    this.arrange();
  }

  /** The list is sorted, but the server has more rows, which may belong between the loaded ones. */
  get isPartlySorted(): boolean {
    return this.question.column !== '' && this.nextRows !== null;
  }

  /** Loads the next page, because the user has scrolled near the end. */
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
    const { shownAnswer } = this;
    const isAnswered = await this.loadRows(true);
    // The device may now have all rows, or no longer all, so the search is worked out anew.
    if (isAnswered && shownAnswer === this.allRecords) return this.viewData(this.question);
    // Only the search is up to date. The other records are loaded anew once the search is over.
    if (isAnswered && this.serverSearch)
      this.allRecords = new FeedAnswer(this.objName, { ...plainQuestion, query: this.question.query });
    this.arrange();
  }

  /** Shows a record that an editor has just saved. */
  showSaved(key: string, rows: TransactionRow[]): void {
    const head = rows.find(({ formNo }) => formNo === mainForm);
    if (head && key) this.showChanged({ ...head, dbId: key }, true);
  }

  /** Runs an action of the object on records, one after the other. Returns the refused ones with the reasons. */
  async performActionOnSelection(action: ActionInfoBean, rows: readonly FeedRow[]): Promise<Refusal[]> {
    const refused: Refusal[] = [];
    /** Sentences with which the server has answered. They may say that nothing was changed. */
    const sentences = new Set<string>();
    const kind = getActionKind(action);
    for (const row of rows) {
      const names = row.state?.pkNames ?? this.details.keyFields;
      try {
        if (kind === 'download') {
          await downloadRecord(action, this.objName, keyOf(row));
          continue;
        }
        let sentence = '';
        const tell = (words: string) => void (sentence = words);
        const call = { quiet: true, tell };
        const answer = await callServiceHandler(this.objName, action, names.join(':'), keyOf(row), call);
        if (sentence) sentences.add(sentence);
        else if (kind === 'remove') this.remove(row);
        else
          this.showChanged({
            ...row,
            values: applyStatus(row.values, this.details.object!, readChange(action, answer)),
          });
      } catch (error) {
        refused.push({ row, reason: messageOf(error) });
        // The other records would fail for the same reason.
        if (error instanceof SuiteFailure && ['network', 'session', 'unclear'].includes(error.reason)) {
          // The list shows whether the record was changed all the same.
          if (error.reason === 'unclear') void this.refresh();
          const others = rows.slice(rows.indexOf(row) + 1);
          refused.push(...others.map((other) => ({ row: other, reason: 'Not tried.' })));
          break;
        }
      }
    }
    if (sentences.size) plainAlert([...sentences].join('\n'));
    // A reload also removes deleted records from the device's copies.
    if (sentences.size || (kind === 'remove' && refused.length < rows.length)) void this.refresh();
    return refused;
  }

  private topSearches: Promise<string[]> | null = null;
  private get topSearchesName(): string {
    return `SEARCH_TOP_${this.objName}_${VeltoConstants.userId}`;
  }

  /** Earlier searches, the latest first; empty when they cannot be loaded. */
  findTopSearches(): Promise<string[]> {
    const { objName } = this;
    const parameters = { ACTION: 'SEARCH_TOP', OBJ_NAME: objName, SEARCH_CONTEXT: '1' };
    const request = { servlet: requestServlet, parameters, name: this.topSearchesName, quiet: true };
    return (this.topSearches ??= askCached(request)
      .then(readTopSearches)
      .catch((error) => {
        debugLog(
          ` Exception in VeltoAdvanceSearch :: when get search top from server(RIARequestHandlerServelet) : ${messageOf(error)}`,
        );
        return [];
      }));
  }

  /** Adds a text to the earlier searches, on the device and on the server. */
  async keepSearch(text: string): Promise<void> {
    const search = text.trim().slice(0, 30);
    if (!search) return;
    const searches = [search, ...(await this.findTopSearches()).filter((other) => other !== search)];
    this.topSearches = Promise.resolve(searches);
    await keepCached(this.topSearchesName, writeTopSearches(searches));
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

  private showChanged(row: FeedRow, isNew = false): void {
    for (const answer of [this.allRecords, this.serverSearch]) if (answer?.isBegun) answer.showChanged(row, isNew);
    this.arrange();
  }

  private remove(row: FeedRow): void {
    for (const answer of [this.allRecords, this.serverSearch]) answer?.remove(row);
    this.arrange();
  }

  /** Reads the object's waiting transactions. If that fails, the list still shows the server's records. */
  private async readWaiting(): Promise<void> {
    try {
      const transactions = (await listWaiting()).filter(({ objName }) => objName === this.objName);
      this.waitingRows = (await Promise.all(transactions.reverse().map(readWaitingRow))).flat();
    } catch (error) {
      writeTraceLog(`What waits on this device cannot be read: ${messageOf(error)}`);
    }
  }

  /**
   * Loads the next page, or reloads all rows. Without a network, the device's copy is shown. Returns false on failure.
   */
  private loadRows(isReload = false): Promise<boolean> {
    const { shownAnswer: answer } = this;
    const failurePrefix = 'Exception : when retrive the data from server(RIARequestHandlerServelet) : ';
    const isShown = () => answer === this.shownAnswer;
    const work = async () => {
      try {
        if (isOffline()) throw new SuiteFailure('network');
        if (!isReload && (await answer.preview())) this.arrange();
        await (isReload ? answer.loadAgain() : answer.loadMore());
        this.isOffline = false;
      } catch (error) {
        if (answer.isCancelled) return;
        if (!(error instanceof SuiteFailure) || error.reason !== 'network') throw error;
        this.isOffline = true;
        const { rows, isCopy, isPreview } = this.allRecords;
        if (isPreview || (!rows.length && !isCopy)) await this.allRecords.loadCached();
        this.serverSearch = null;
      }
    };
    return this.load(failurePrefix, work, isShown);
  }

  /**
   * Runs a request. If it fails, stores the reason in `failure` and returns false. A failure counts only while the list
   * still shows what was requested.
   */
  private async load(failurePrefix: string, work: () => Promise<void>, isShown = () => true): Promise<boolean> {
    this.runningRequests++;
    this.failure = null;
    this.events.emit('change', this);
    try {
      await work();
      return true;
    } catch (error) {
      const reason = failureText(error);
      if (isShown()) this.failure = reason && failurePrefix + reason;
      return false;
    } finally {
      this.runningRequests--;
      // The rows of a newer question may show already, so that nothing else would tell that this request has ended.
      if (!isShown()) this.events.emit('change', this);
    }
  }

  /** Works out the visible rows from the loaded ones. */
  arrange(): void {
    this.collectRows();
    this.events.emit('change', this);
  }

  /** Collects the visible rows. Until the server has answered a search, the earlier rows stay. */
  private collectRows(): void {
    const { allRecords, serverSearch, waitingRows, question } = this;
    if (!serverSearch || serverSearch.isBegun || this.failure !== null) {
      this.answeredRows = serverSearch?.rows ?? this.search(allRecords.rows);
      this.shownQuestion = question;
    }
    const rows = this.sorted(this.answeredRows);
    this.foundRows = waitingRows.length ? withWaiting(rows, this.sorted(this.search(waitingRows))) : rows;
    this.rows = this.foundRows.filter(this.passesFilters);
  }

  /** The loaded rows that fit the question's search. */
  private search(rows: readonly FeedRow[]): readonly FeedRow[] {
    const manager = new FeedsManager(rows, this.optionsOf);
    manager.search('', ...this.question.search.split(/\s+/));
    return manager.visible;
  }

  /** Loaded rows in the question's order. */
  private sorted(rows: readonly FeedRow[]): readonly FeedRow[] {
    const { column, ascending } = this.question;
    if (!column) return rows;
    const manager = new FeedsManager(rows);
    manager.ascending = ascending;
    manager.sortFeedsOnColumn(column);
    return manager.visible;
  }
}
