import type {
  ActionInfoBean,
  DataType,
  DocumentType,
  EditStyle,
  LinkActionInfoBean,
  MenuEntry,
  ObjectRecord,
  ObjFormDetails,
  RowValues,
  SavedFilter,
  SearchArgument,
  ServerError,
  SignKind,
  StatusChange,
  TransactionRow,
} from '../../src/contract/index.ts';
import type { Company, User } from './index.ts';

/** A column of a form. Everything that client and server do with it follows from here. */
export interface Column {
  name: string;
  label: string;
  type?: DataType;
  edit?: EditStyle;
  precision?: number;
  limit?: number;
  format?: string;
  textCase?: 'upper' | 'lower';
  group?: string;
  /** Texts of the options, by code. */
  options?: Record<string, string>;
  /** Scope file or data model that holds the options. */
  optionList?: string;
  /** Object whose records give the value: the key of the chosen one. */
  lookup?: string;
  required?: boolean;
  /** Only the server fills it. */
  fixed?: boolean;
  hidden?: boolean;
  /** A change of it recomputes other columns at once. */
  recomputes?: boolean;
}

export const text = (name: string, label: string, rest: Partial<Column> = {}): Column => ({ name, label, ...rest });
export const day = (name: string, label: string, rest: Partial<Column> = {}): Column =>
  text(name, label, { type: 'date', edit: 'date', ...rest });
export const number = (name: string, label: string, rest: Partial<Column> = {}): Column =>
  text(name, label, { type: 'number', ...rest });
export const money = (name: string, label: string, rest: Partial<Column> = {}): Column =>
  text(name, label, { type: 'decimal', precision: 2, ...rest });
export const list = (
  name: string,
  label: string,
  options: Record<string, string>,
  rest: Partial<Column> = {},
): Column => text(name, label, { edit: 'list', options, ...rest });

export const editAction: Partial<ActionInfoBean> = {
  id: 'E',
  title: 'Edit',
  actionType: 'S',
  objContext: '1',
  swipePosition: '1',
};
/** An action on saved records that the server runs. */
export const serverAction = (
  id: string,
  title: string,
  serviceCodeCData: string,
  rest: Partial<ActionInfoBean> = {},
): Partial<ActionInfoBean> => ({
  id,
  title,
  actionType: 'U',
  objContext: '1',
  serviceHandler: '2',
  serviceCodeCData,
  ...rest,
});

export interface Form extends Partial<ObjFormDetails> {
  title: string;
  scrFlag: 'F' | 'T' | 'C';
  /** Columns of a row's key. */
  key: string[];
  columns: Column[];
  /** Title of each group box, by its name. */
  groups?: Record<string, string>;
  /** Rows that the user can choose from, always in the same order. The form offers those that are not chosen yet. */
  choice?(company: Company): RowValues[];
}

/** What one area of the business brings to the company; `areas/` holds a file for each. */
export interface Area {
  /** Objects, each with the values that were entered for its first records: record, form, row. */
  objects?: [object: SuiteObject, records?: RowValues[][][]][];
  /**
   * Menu entries by application and folder: an object's name, or an entry of its own. They stand behind those of the
   * menu.
   */
  menu?: Record<string, Record<string, (string | Partial<MenuEntry>)[]>>;
}

/** Menu entry of a component of the bundle. `isOfflineEnabled: 'true'` marks one that works without a network. */
export const component = (objName: string, title: string, rest: Partial<MenuEntry> = {}): Partial<MenuEntry> => ({
  objName,
  objType: 'A',
  title,
  imageFileName: `${objName}.png`,
  ...rest,
});

/** Data that a rule works on: every row of one transaction. */
export interface Work {
  company: Company;
  user: User;
  rows: TransactionRow[];
}

/** Signatures that a record needs before it counts. */
export interface Approval {
  series: string;
  /** Roles in the order in which they sign, each with the code of its user. */
  rolesOf(head: RowValues): { name: string; userCode: string }[];
  reasons: Record<SignKind, string[]>;
  isWaiting(head: RowValues): boolean;
  /** Texts that the list of approvals shows for a record. */
  tell(head: RowValues): { title: string; sender: string; createDate: string; needsPassword?: boolean };
  /** Runs when all roles have signed, or one has rejected. */
  settle(head: RowValues, kind: SignKind): void;
  /** Page that the user decides by, and parts of it that follow when he asks for them. */
  draw(head: RowValues, company: Company, part?: string): string;
}

export interface SuiteObject {
  name: string;
  title: string;
  type: 'T' | 'W' | 'P';
  /** Application whose menu holds it. */
  application: string;
  /**
   * Letters of the rights, by user code; "others" holds the rights of all other users. Without a letter the object is
   * hidden. An action shows if its letter is among them.
   */
  rights: Record<string, string>;
  forms: Form[];
  /** Component of the bundle that shows its forms. */
  component?: string;
  /** Begins the numbers of new records; without it the user enters the key. */
  prefix?: string;
  /** Can be worked on without a network. */
  offline?: boolean;
  /**
   * Form of a saved record's summary: the client draws it by an XSL, or the server sends HTML. Without it there is
   * none.
   */
  summary?: 'xsl' | 'html';
  /** Columns and values that mark a confirmed, cancelled or closed record. */
  states?: Pick<
    Partial<ObjectRecord>,
    'confirmCol' | 'confirmVal' | 'cancelCol' | 'cancelVal' | 'closeCol' | 'closeVal'
  >;
  actions?: Partial<ActionInfoBean>[];
  links?: Partial<LinkActionInfoBean>[];
  messages?: Record<string, string>;
  /** Shown with the object's own page after a save. */
  successMessage?: string;
  /**
   * Period by which the feed shows the records: the column with the day, and the letter of the period chosen at first.
   */
  period?: { column: string; kind: string };
  /** Arguments by which users search the records. Each has the name of its column. */
  searchArguments?: Partial<SearchArgument>[];
  /** Filters that every user has from the beginning. */
  savedFilters?: SavedFilter[];
  /** Its records may have documents, each of one of these types. */
  documents?: { refSeries: string; types: Omit<DocumentType, 'attached'>[] };
  /** Whether a user gets to see a record. */
  shows?(head: RowValues, user: User): boolean;
  /** Values that a new row begins with. */
  begin?(formNo: number, work: Work): RowValues;
  /** Works out what follows from the entered values. */
  recompute?(work: Work): void;
  /** Returns the errors of a transaction, other than missing and unreadable values. */
  check?(work: Work): Partial<ServerError>[];
  /** Milliseconds that a process runs. */
  lasts?: number;
  /** Warning that the user gets before a process starts; the empty text for none. */
  warn?(work: Work): string;
  /** Runs after a save. */
  saved?(work: Work): void;
  approval?: Approval;
  /** Actions on saved records, by their service code: they change the record's values and tell the feed. */
  services?: Record<string, (head: RowValues) => StatusChange>;
  /** Rows that an action offers to an open editor, by its method name. */
  offers?: Record<string, (work: Work) => TransactionRow[]>;
  /** Script that an editor of the object has in its page. */
  script?: string;
}

export const rightsOf = (object: SuiteObject, user: User): string =>
  user.applications.includes(object.application) ? (object.rights[user.code] ?? object.rights.others ?? '') : '';

export const may = (object: SuiteObject, user: User, letter: string): boolean =>
  [...rightsOf(object, user)].some((right) => right === '*' || right === letter);

/** Rows of one form. */
export const rowsOf = (rows: TransactionRow[], formNo: number): TransactionRow[] =>
  rows.filter((row) => row.formNo === formNo);

/** A row that is not in the database yet. */
export const newRow = (formNo: number, domId: number, values: RowValues, pkNames: string[]): TransactionRow => ({
  formNo,
  domId,
  dbId: '',
  state: { selected: 'N', updateFlag: 'A', status: 'N', pkNames },
  values,
});

export const savedRow = (formNo: number, domId: number, values: RowValues, pkNames: string[]): TransactionRow => ({
  formNo,
  domId,
  dbId: pkNames.map((name) => values[name]).join(':'),
  state: { selected: 'N', updateFlag: '', status: 'O', pkNames },
  values,
});
