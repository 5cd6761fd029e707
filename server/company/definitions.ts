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

/**
 * A column of a form. The layout for the client, the server's checks and the look-ups are all made from it. The
 * functions below (`text`, `day`, …) create columns of the usual types.
 */
export interface Column {
  /** Name in the database. */
  name: string;
  label: string;
  /** Type in the database; a text if missing. */
  type?: DataType;
  /** Kind of input on the form; a line of text if missing. */
  edit?: EditStyle;
  /** Number of decimals. */
  precision?: number;
  /** Largest number of characters. */
  limit?: number;
  /** "[phone]", "[email]", "[weburl]", or the name of a format that the client draws itself (`src/formats`). */
  format?: string;
  /** The client turns what is typed into capital or small letters. */
  textCase?: 'upper' | 'lower';
  /** Name of the group box around the input: a key of the form's `groups`. */
  group?: string;
  /** Texts of the options, by code. */
  options?: Record<string, string>;
  /** In place of `options`: name of a scope file, a JSON file of options, or "model:" and the name of a data model. */
  optionList?: string;
  /** Object whose records the user looks up. The column takes the key of the chosen record. */
  lookup?: string;
  /** The user must fill it in. */
  required?: boolean;
  /** Only the server fills it in. */
  fixed?: boolean;
  /** The form doesn't show it. */
  hidden?: boolean;
  /** The client reports each change at once, and the server answers with what `recompute` changes. */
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

/** The action that opens a saved record for editing. */
export const editAction: Partial<ActionInfoBean> = {
  id: 'E',
  title: 'Edit',
  actionType: 'S',
  objContext: '1',
  swipePosition: '1',
};
/** An action on saved records that the server runs: the object's service `serviceCodeCData`, or "delete". */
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

/**
 * A form of an object. Forms are counted from 1; the first one holds the record's own values, the others its rows.
 *
 * The client also reads the attributes of `ObjFormDetails`. Sample data uses these most:
 *
 * - `dispMetadata`: the title of a row, `'<cust_name> - <total>'` or HTML with `{cust_name}`.
 * - `keyInfo`: the columns whose values stand above the form, some with a label: `'Order{order_no},cust_name'`.
 * - `selectionMode: 'S'`: rows are chosen and filled in within the list.
 * - `formViewOpts`: the way in which the rows are listed; `contract/form-view.ts` explains the options.
 * - `storageKeyMetadata: 'FORM_NO'`: the device keeps the answer for this form, so that it opens without a network.
 * - `formType` and `parentKeyCol`: `'1:MP:5'` makes form 2 the parent of the sub-forms 3 and 4. These have the type
 *   `'SP'`, and each of their rows holds the parent row's key in `parentKeyCol`.
 * - `scanMetadata`: XML that names the inputs which a scanner fills in; `contract/scan.ts` reads it.
 * - `thumbObj` and `thumbImageCol`: rows show the picture of a record of `thumbObj`, named by the value in this column.
 */
export interface Form extends Partial<ObjFormDetails> {
  title: string;
  /** "F" a single row as a page of fields, "T" rows in a list or table, "C" rows as cards. */
  scrFlag: 'F' | 'T' | 'C';
  /** Names of the columns that make up a row's key. */
  key: string[];
  columns: Column[];
  /** Title of each group box, by its name. */
  groups?: Record<string, string>;
  /** Rows that the user can choose from, always in the same order. The form offers those that are not chosen yet. */
  rowsToChooseFrom?(company: Company): RowValues[];
}

/** Objects and menu entries of one area of the business. Each file in `areas/` creates one. */
export interface Area {
  /** Objects, each with the values that were entered for its first records: by record, form and row. */
  objects?: [object: SuiteObject, records?: RowValues[][][]][];
  /**
   * Menu entries by application and folder: an object's name, or an entry of its own. They follow those of
   * `conversations/menu.ts`.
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

/** All rows of a transaction, with the company and the user who enters them. An object's functions work on it. */
export interface Transaction {
  company: Company;
  user: User;
  rows: TransactionRow[];
}

/** Signatures that a record needs before it counts. `head` holds the values of the record's first form. */
export interface Approval {
  /** Series of the approval, which the client sends back with a signature. */
  series: string;
  /** Roles in the order in which they sign, each with the code of its user. */
  rolesOf(head: RowValues): { name: string; userCode: string }[];
  /** Remarks that the user can choose when he signs ("S") or rejects ("R"). */
  reasons: Record<SignKind, string[]>;
  needsSignature(head: RowValues): boolean;
  /** Texts that the list of approvals shows for a record. */
  entryTexts(head: RowValues): { title: string; sender: string; createDate: string; needsPassword?: boolean };
  /** Stores the outcome in the record. Runs when all roles have signed ("S"), or one has rejected ("R"). */
  storeOutcome(head: RowValues, kind: SignKind): void;
  /** HTML on which the user bases his decision, or a part of it that he opens later. */
  draw(head: RowValues, company: Company, part?: string): string;
}

/** A kind of record that the suite keeps, with all that client and server need to know about it. */
export interface SuiteObject {
  name: string;
  title: string;
  /** Screen that its menu entry opens: "T" the feed, "W" the editor for a new record, "P" the form of a process. */
  type: 'T' | 'W' | 'P';
  /** Name of the application that it belongs to: only users of that application have rights to it. */
  application: string;
  /**
   * Letters of the rights, by user code; "others" holds the rights of all other users. "A" add, "E" edit, "V" view,
   * "D" delete, "*" everything. Any other letter is the id of an action that the user may run. The object is hidden
   * from users without a letter.
   */
  rights: Record<string, string>;
  forms: Form[];
  /** Component of the bundle that shows its forms, in place of the app's own editor. */
  component?: string;
  /** Beginning of the numbers that new records get. Without it the user enters the key. */
  prefix?: string;
  /** Records can be entered without a network. */
  offline?: boolean;
  /** Summary of a saved record: the client draws it by an XSL, or the server sends HTML. Without it there is none. */
  summary?: 'xsl' | 'html';
  /** Columns and values that mark a confirmed, cancelled or closed record. */
  states?: Pick<
    Partial<ObjectRecord>,
    'confirmCol' | 'confirmVal' | 'cancelCol' | 'cancelVal' | 'closeCol' | 'closeVal'
  >;
  /**
   * Buttons of the forms. `id` is the letter of the right, `actionType` "S" for the app's own actions and "U" for the
   * object's. `objContext` is the number of the form; the number after the last form stands for the summary.
   * `serviceHandler` says what a "U" action does: "1" downloads a file, "2" runs a service on the server, "4" offers
   * the `offeredRows` of `metName`, "a" adds a pack of a row in the list.
   */
  actions?: Partial<ActionInfoBean>[];
  /** Links from a record to other objects; `LinkActionInfoBean` explains their attributes. */
  links?: Partial<LinkActionInfoBean>[];
  /** Reasons why a confirmed ("NOEDITC") or cancelled ("NOEDITX") record cannot be edited. */
  messages?: Record<string, string>;
  /** Message after a save; the object's own page follows it. */
  successMessage?: string;
  /** The feed shows one period at a time: by the day in `column`, at first the period `kind` ("M": this month). */
  period?: { column: string; kind: string };
  /** Fields by which users search the records. Each has the name of its column. */
  searchArguments?: Partial<SearchArgument>[];
  /** Filters that every user has from the beginning. */
  savedFilters?: SavedFilter[];
  /** Types of documents that its records may have. `refSeries` names the object wherever documents are kept. */
  documents?: { refSeries: string; types: Omit<DocumentType, 'attached'>[] };
  /** Whether a user gets to see a record. */
  isVisibleTo?(head: RowValues, user: User): boolean;
  /** Values of a new row of a form. */
  initialValues?(formNo: number, transaction: Transaction): RowValues;
  /** Fills in the values that follow from the entered ones. */
  recompute?(transaction: Transaction): void;
  /** Returns the errors of a transaction, other than missing and unreadable values. */
  check?(transaction: Transaction): Partial<ServerError>[];
  /** Time that a process runs, in milliseconds. */
  duration?: number;
  /** Warning that the user confirms before a process starts; the empty text for none. */
  startWarning?(transaction: Transaction): string;
  /** Changes other records after a save. */
  afterSave?(transaction: Transaction): void;
  approval?: Approval;
  /** Services behind the actions, by service code. They change a record, and return the new status for the feed. */
  services?: Record<string, (head: RowValues) => StatusChange>;
  /** Rows that an action offers to an open editor, by the action's `metName`. */
  offeredRows?: Record<string, (transaction: Transaction) => TransactionRow[]>;
  /** JavaScript that the client runs while the object's editor is open. */
  script?: string;
}

/** Letters of a user's rights to an object. */
export const rightsOf = (object: SuiteObject, user: User): string =>
  user.applications.includes(object.application) ? (object.rights[user.code] ?? object.rights.others ?? '') : '';

/** Whether a user has the right of this letter. */
export const may = (object: SuiteObject, user: User, letter: string): boolean =>
  [...rightsOf(object, user)].some((right) => right === '*' || right === letter);

/** Rows of one form. */
export const rowsOf = (rows: TransactionRow[], formNo: number): TransactionRow[] =>
  rows.filter((row) => row.formNo === formNo);

/** A row that is not in the database yet. `domId` numbers the rows of a form; `pkNames` are the columns of the key. */
export const newRow = (formNo: number, domId: number, values: RowValues, pkNames: string[]): TransactionRow => ({
  formNo,
  domId,
  dbId: '',
  state: { selected: 'N', updateFlag: 'A', status: 'N', pkNames },
  values,
});

/** A row as the database has it. Its `dbId` is the row's key. */
export const savedRow = (formNo: number, domId: number, values: RowValues, pkNames: string[]): TransactionRow => ({
  formNo,
  domId,
  dbId: pkNames.map((name) => values[name]).join(':'),
  state: { selected: 'N', updateFlag: '', status: 'O', pkNames },
  values,
});
