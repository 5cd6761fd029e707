import { VeltoConstants } from '../../base/index.ts';
import { readFeedRows, writeFeedArguments, type TransactionRow } from '../../contract/index.ts';
import { askSuite, type Parameters } from '../../net/index.ts';
import { askAnew, findCached, requestServlet, type FeedQuery } from '../../objects/index.ts';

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

/** So many rows of a feed are kept for work without a network. */
const mostKept = 200;

/** The records that answer a question, as far as they have been loaded. */
export class FeedAnswer {
  rows: TransactionRow[] = [];
  /** The server has no further records. */
  isAllLoaded = false;
  /** The last page held nothing. */
  endsEmpty = false;
  /** How many rows the server was asked for. */
  private asked = 0;
  /** Keys of the loaded records: one that was added meanwhile pushes the others into the next page. */
  private readonly keys = new Set<string>();

  constructor(
    private readonly objName: string,
    readonly question: FeedQuestion,
  ) {}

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
    for (let first = 1; first <= mostKept; first += VeltoConstants.pageSize) {
      const text = await findCached(this.pageName(first));
      if (text) this.add(readFeedRows(text), first, first);
    }
    // The server is asked from the first page on as soon as it can be reached.
    this.asked = 0;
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

  /** A record that is no longer there. */
  remove(row: TransactionRow): void {
    const key = keyOf(row);
    this.rows = this.rows.filter((other) => keyOf(other) !== key);
    this.keys.delete(key);
  }

  private forget(): void {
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
    const question = { servlet: requestServlet, parameters: this.describe(first, last), quiet: true };
    const name = this.nameOf(first);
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

  /** Name under which a page is kept; empty for one that is not. */
  private nameOf(first: number): string {
    const { search, column, query } = this.question;
    return search || column || query || first > mostKept ? '' : this.pageName(first);
  }

  private pageName(first: number): string {
    return `XML_DATA_HDR_LIST_${this.objName}_${first}`;
  }
}
