import { VeltoConstants } from '../../base/index.ts';
import { readFeedRows, type TransactionRow } from '../../contract/index.ts';
import { askServer, findCached, requestServlet, type Question } from '../../objects/index.ts';

/** Which records a feed shows, and in which order. */
export interface FeedQuestion {
  search: string;
  /** Column that sorts the records; the empty text leaves them as the server keeps them, the newest first. */
  column: string;
  ascending: boolean;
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
  /** There are no others. */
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

  /** Loads what is there once more. */
  async loadAgain(): Promise<void> {
    const { pageSize } = VeltoConstants;
    const last = Math.max(1, Math.ceil(this.rows.length / pageSize)) * pageSize;
    const rows = await this.ask(1, last);
    this.forget();
    this.add(rows, 1, last);
  }

  /** Takes what the server has answered before, on an earlier day perhaps. */
  async loadCached(): Promise<void> {
    this.forget();
    for (let first = 1; first <= mostKept; first += VeltoConstants.pageSize) {
      const text = await findCached({ name: this.nameOf(first) });
      if (text) this.add(readFeedRows(text), first, first);
    }
    // The server may have more.
    this.asked = 0;
  }

  /** Shows what has become of a record, until the server is asked again. */
  put(row: TransactionRow, isNew = false): void {
    const key = keyOf(row);
    if (this.keys.has(key)) this.rows = this.rows.map((other) => (keyOf(other) === key ? row : other));
    else if (isNew && !this.question.search) {
      this.rows = [row, ...this.rows];
      this.keys.add(key);
    }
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
    const text = await askServer(this.describe(first, last));
    if (text === null) throw new Error('the server has not answered');
    return readFeedRows(text);
  }

  private describe(first: number, last: number): Question {
    const { search, column, ascending } = this.question;
    const parameters = {
      ACTION: 'XML_DATA_HDR_LIST',
      OBJ_NAME: this.objName,
      ADV_QRY: '',
      ARG_NAMES: '',
      ARG_TYPES: '',
      ARG_VALUES: '',
      SEARCH_PARAM: search,
      ...(!search && { CURR_ROW_NUM: String(first), UPTO_ROW_NUM: String(last) }),
      ...(column && { SORT_COL: column, SORT_ORDER: ascending ? 'ASC' : 'DESC' }),
    };
    return { servlet: requestServlet, parameters, name: this.nameOf(first), info: null };
  }

  /** Name under which a page is kept; empty for one that is not. */
  private nameOf(first: number): string {
    const { search, column } = this.question;
    return search || column || first > mostKept ? '' : `XML_DATA_HDR_LIST_${this.objName}_${first}`;
  }
}
