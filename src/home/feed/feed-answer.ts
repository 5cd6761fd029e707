import { VeltoConstants } from '../../base/index.ts';
import { readFeedRows, readRowsFile, writeFeedArguments, type TransactionRow } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import {
  askAnew,
  countChanges,
  findCached,
  isListCurrent,
  noteRenewal,
  requestServlet,
  type FeedQuery,
} from '../../objects/index.ts';
import { createListId, findListId, firstRowNumbers, copiedRows, pageName } from './feed-copies.ts';

/** The records that the user asks a feed for, and their order, into which the device brings them. */
export interface FeedQuestion {
  search: string;
  /** Column that sorts the records. If it is empty, they come in the server's order: the newest first. */
  column: string;
  ascending: boolean;
  /** Filters and search arguments; undefined for all records. */
  query?: FeedQuery;
}
/** All records in the server's order. */
export const plainQuestion: FeedQuestion = { search: '', column: '', ascending: true };

/** Key of a record: the values of its key columns, joined by ":". */
export const keyOf = ({ dbId, state, values }: TransactionRow): string =>
  state?.pkNames.map((name) => values[name] ?? '').join(':') || dbId;

/** The loaded records of a question. They are loaded page by page. */
export class FeedAnswer {
  rows: TransactionRow[] = [];
  /** The server has no further records. */
  isAllLoaded = false;
  /** The last loaded page had no records. */
  isLastPageEmpty = false;
  /** The rows are the device's copy. */
  isCopy = false;
  /** The rows are the first page of a copy, which shows while the server is asked. */
  isPreview = false;
  /** The copy is that of all records, so the device must still apply the query. */
  isUnfiltered = false;
  /** Number of rows that the server was asked for. */
  private requestedRows = 0;
  /** Id under which the pages are copied to the device: see `createListId`. */
  private listId: Promise<string> | null = null;
  private readonly cancellation = new AbortController();
  /**
   * Keys of the loaded records. A record that was added on the server moves the others down, so the next page may
   * contain some of them again.
   */
  private readonly keys = new Set<string>();

  constructor(
    private readonly objName: string,
    readonly question: FeedQuestion,
  ) {}

  /** Ends running requests. Called when the user has asked another question. */
  cancel(): void {
    this.cancellation.abort();
  }
  get isCancelled(): boolean {
    return this.cancellation.signal.aborted;
  }

  get isBegun(): boolean {
    return this.requestedRows > 0;
  }

  /** Numbers of the next page's first and last row. */
  get nextRows(): [first: number, last: number] {
    return [this.requestedRows + 1, this.requestedRows + VeltoConstants.pageSize];
  }

  /** Shows the first page of the device's copy, unless this device has changed records since. */
  async preview(): Promise<boolean> {
    const { objName, question, isBegun, isCopy, rows } = this;
    if (isBegun || isCopy || rows.length || question.search) return false;
    const id = await findListId(objName, question.query);
    if (id === undefined || !(await isListCurrent(objName, id))) return false;
    const text = await findCached(pageName(objName, id, 1));
    if (!text || this.isBegun) return false;
    this.rows = readFeedRows(text);
    this.isPreview = true;
    return true;
  }

  /** Loads the next page. */
  async loadMore(): Promise<void> {
    const [first, last] = this.nextRows;
    const rows = await this.ask(first, last);
    if (this.isPreview) this.replaceRows(rows, last);
    else this.add(rows, first, last);
  }

  /** Reloads all rows that have been loaded so far. */
  async loadAgain(): Promise<void> {
    const { pageSize } = VeltoConstants;
    const last = Math.max(1, Math.ceil(this.rows.length / pageSize)) * pageSize;
    this.replaceRows(await this.ask(1, last), last);
  }

  /**
   * Puts new rows in the place of the old ones. Equal rows stay the same objects, so that the list does not redraw
   * them.
   */
  private replaceRows(rows: TransactionRow[], last: number): void {
    const oldRows = new Map(this.rows.map((row) => [keyOf(row), row]));
    const isEqual = (one: TransactionRow | undefined, other: TransactionRow) =>
      JSON.stringify(one) === JSON.stringify(other);
    this.clearRows();
    const withOldRows = rows.map((row) => {
      const oldRow = oldRows.get(keyOf(row));
      return oldRow && isEqual(oldRow, row) ? oldRow : row;
    });
    this.add(withOldRows, 1, last);
  }

  /** Loads the device's copy instead, because the server cannot be reached. */
  async loadCached(): Promise<void> {
    this.clearRows();
    this.isCopy = true;
    const { query } = this.question;
    const id = await findListId(this.objName, query);
    this.isUnfiltered = id === undefined;
    // The device can apply filters to all records, but not the object's search arguments.
    if (id !== undefined || !query?.feedArguments.some(({ value }) => value)) await this.readPages(id ?? '');
    // The server is asked from the first page on as soon as it can be reached.
    this.requestedRows = 0;
  }

  /** Adds the cached pages up to the first incomplete one. Later ones are left from a time when the list was longer. */
  private async readPages(id: string): Promise<void> {
    for (const first of firstRowNumbers()) {
      const text = await findCached(pageName(this.objName, id, first));
      const rows = text ? readFeedRows(text) : [];
      // Counted as a single row, so that an incomplete copy does not pass for the end of the server's list.
      this.add(rows, first, first);
      if (rows.length < VeltoConstants.pageSize) return;
    }
  }

  /** Shows a record that was changed on this device, until the next reload. A new one is not added to a search. */
  showChanged(row: TransactionRow, isNew = false): void {
    const key = keyOf(row);
    if (this.keys.has(key)) this.rows = this.rows.map((other) => (keyOf(other) === key ? row : other));
    else if (isNew && !this.question.search) {
      this.rows = [row, ...this.rows];
      this.keys.add(key);
    }
  }

  /** Removes a record that no longer exists. */
  remove(row: TransactionRow): void {
    const key = keyOf(row);
    this.rows = this.rows.filter((other) => keyOf(other) !== key);
    this.keys.delete(key);
  }

  private clearRows(): void {
    this.isCopy = this.isUnfiltered = this.isPreview = false;
    this.rows = [];
    this.keys.clear();
  }

  /** Adds the records that the server has sent for the rows `first` to `last`. */
  private add(rows: TransactionRow[], first: number, last: number): void {
    const fresh = rows.filter((row) => !this.keys.has(keyOf(row)));
    for (const row of fresh) this.keys.add(keyOf(row));
    // Records without a key are all different.
    this.keys.delete('');
    this.rows = [...this.rows, ...fresh];
    this.requestedRows = last;
    this.isLastPageEmpty = first > 1 && rows.length === 0;
    // The server sends all results of a search at once.
    this.isAllLoaded = this.question.search !== '' || rows.length <= last - first;
  }

  private async ask(first: number, last: number): Promise<TransactionRow[]> {
    const { signal } = this.cancellation;
    const request = { servlet: requestServlet, parameters: this.createParameters(first, last), quiet: true, signal };
    const getWhole = async (answer: string) => {
      const file = readRowsFile(answer);
      return file ? askSuite({ servlet: file, quiet: true, signal }) : answer;
    };
    const listId = await this.findCopyId(first);
    if (listId === null) return readFeedRows(await getWhole(await askSuite(request)));
    const changes = await countChanges(this.objName);
    const text = await askAnew({ ...request, name: pageName(this.objName, listId, first), getWhole });
    if (first === 1) await noteRenewal(this.objName, listId, changes);
    return readFeedRows(text);
  }

  private createParameters(first: number, last: number): Parameters {
    const { search, query } = this.question;
    return {
      ACTION: 'XML_DATA_HDR_LIST',
      OBJ_NAME: this.objName,
      ADV_QRY: query?.expression ?? '',
      ...writeFeedArguments(query?.feedArguments ?? []),
      SEARCH_PARAM: search,
      ...(!search && { CURR_ROW_NUM: first, UPTO_ROW_NUM: last }),
    };
  }

  /** Id of the list under which a page is copied to the device; null for a page that is not copied. */
  private async findCopyId(first: number): Promise<string | null> {
    const { search, query } = this.question;
    if (search || first > copiedRows) return null;
    return (this.listId ??= createListId(this.objName, query));
  }
}
