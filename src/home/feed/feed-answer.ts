import { VeltoConstants } from '../../base/index.ts';
import { readFeedRows, writeFeedArguments, type TransactionRow } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import { askAnew, findCached, requestServlet, type FeedQuery } from '../../objects/index.ts';
import { createListId, findListId, firstRows, mostKept, pageName } from './feed-copies.ts';

/** Which records a feed shows, and in which order. */
export interface FeedQuestion {
  search: string;
  /** Column that sorts the records; the empty text leaves them as the server keeps them, the newest first. */
  column: string;
  ascending: boolean;
  /** Filters and search arguments; undefined for all records. */
  query?: FeedQuery;
}
export const everything: FeedQuestion = { search: '', column: '', ascending: true };

/** Key of a record: the values of its key columns, joined by ":". */
export const keyOf = ({ dbId, state, values }: TransactionRow): string =>
  state?.pkNames.map((name) => values[name] ?? '').join(':') || dbId;

/** The records that answer a question, as far as they have been loaded. */
export class FeedAnswer {
  rows: TransactionRow[] = [];
  /** The server has no further records. */
  isAllLoaded = false;
  /** The last page held nothing. */
  endsEmpty = false;
  /** The rows are the device's copy. */
  isCopy = false;
  /** The copy is that of all records, so the device must still apply the query. */
  isUnfiltered = false;
  /** How many rows the server was asked for. */
  private asked = 0;
  private listId: Promise<string> | null = null;
  private readonly leaving = new AbortController();
  /** Keys of the loaded records: one that was added meanwhile pushes the others into the next page. */
  private readonly keys = new Set<string>();

  constructor(
    private readonly objName: string,
    readonly question: FeedQuestion,
  ) {}

  /** Ends the requests, because the user has another question. */
  cancel(): void {
    this.leaving.abort();
  }
  get isCancelled(): boolean {
    return this.leaving.signal.aborted;
  }

  get isBegun(): boolean {
    return this.asked > 0;
  }

  /** Numbers of the rows that come next. */
  get nextRows(): [first: number, last: number] {
    return [this.asked + 1, this.asked + VeltoConstants.pageSize];
  }

  /** Loads the next page. */
  async loadMore(): Promise<void> {
    const [first, last] = this.nextRows;
    this.add(await this.ask(first, last), first, last);
  }

  /** Reloads all rows that have been loaded so far. */
  async loadAgain(): Promise<void> {
    const { pageSize } = VeltoConstants;
    const last = Math.max(1, Math.ceil(this.rows.length / pageSize)) * pageSize;
    const rows = await this.ask(1, last);
    this.forget();
    this.add(rows, 1, last);
  }

  /** Takes the cached first pages, when the server cannot be reached. */
  async loadCached(): Promise<void> {
    this.forget();
    this.isCopy = true;
    const { query } = this.question;
    const id = await findListId(this.objName, query);
    this.isUnfiltered = id === undefined;
    // The device can apply filters to all records, but not the object's search arguments.
    if (id !== undefined || !query?.given.some(({ value }) => value)) await this.readPages(id ?? '');
    // The server is asked from the first page on as soon as it can be reached.
    this.asked = 0;
  }

  /** Adds the cached pages up to the first incomplete one. Later ones are left from a time when the list was longer. */
  private async readPages(id: string): Promise<void> {
    for (const first of firstRows()) {
      const text = await findCached(pageName(this.objName, id, first));
      const rows = text ? readFeedRows(text) : [];
      this.add(rows, first, first);
      if (rows.length < VeltoConstants.pageSize) return;
    }
  }

  /** Replaces a record that has just been changed here, until the next reload. */
  put(row: TransactionRow, isNew = false): void {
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

  private forget(): void {
    this.isCopy = this.isUnfiltered = false;
    this.rows = [];
    this.keys.clear();
  }

  private add(rows: TransactionRow[], first: number, last: number): void {
    const fresh = rows.filter((row) => !this.keys.has(keyOf(row)));
    for (const row of fresh) this.keys.add(keyOf(row));
    this.keys.delete('');
    this.rows = [...this.rows, ...fresh];
    this.asked = last;
    this.endsEmpty = first > 1 && rows.length === 0;
    // A search gives all that it finds at once.
    this.isAllLoaded = this.question.search !== '' || rows.length <= last - first;
  }

  private async ask(first: number, last: number): Promise<TransactionRow[]> {
    const { signal } = this.leaving;
    const question = { servlet: requestServlet, parameters: this.describe(first, last), quiet: true, signal };
    const name = await this.nameOf(first);
    return readFeedRows(await (name ? askAnew({ ...question, name }) : askSuite(question)));
  }

  private describe(first: number, last: number): Parameters {
    const { search, column, ascending, query } = this.question;
    return {
      ACTION: 'XML_DATA_HDR_LIST',
      OBJ_NAME: this.objName,
      ADV_QRY: query?.expression ?? '',
      ...writeFeedArguments(query?.given ?? []),
      SEARCH_PARAM: search,
      ...(!search && { CURR_ROW_NUM: first, UPTO_ROW_NUM: last }),
      ...(column && { SORT_COL: column, SORT_ORDER: ascending ? 'ASC' : 'DESC' }),
    };
  }

  /** Name under which a page is cached; empty for one that is not. */
  private async nameOf(first: number): Promise<string> {
    const { search, column, query } = this.question;
    if (search || column || first > mostKept) return '';
    return pageName(this.objName, await (this.listId ??= createListId(this.objName, query)), first);
  }
}
