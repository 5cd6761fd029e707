import type { ActionInfoBean, FeedArgument, TransactionRow } from '../contract/index.ts';
import type { Widget } from '../kit/index.ts';
import type { WaitingTransaction } from '../offline/index.ts';
import type { ObjDetails } from './obj-details.ts';

/** A row of a feed: a record of the object, or a transaction that is `waiting` on the device. */
export interface FeedRow extends TransactionRow {
  waiting?: WaitingTransaction;
}

/** Conditions that a request for rows has beside the search text. */
export interface FeedQuery {
  /** Filters in the language of `contract/filters.ts`; empty for all records. */
  expression: string;
  /** Search arguments of the object. */
  feedArguments: readonly FeedArgument[];
}

/** Rows of one form that are on the device, in a feed or in an editor. */
export interface RowList {
  readonly details: ObjDetails;
  readonly formNo: number;
  /** All rows, also those that a filter hides. */
  readonly rows: readonly FeedRow[];
  /** The list begins without the filters that the user has switched on by default. */
  readonly startsUnfiltered?: boolean;
  /** Draws the rows again, after a change of the filter or of their marks. */
  redraw(): void;
  /** Opens a panel beside the rows, on a phone over them; null closes it. The one before is disposed. */
  showPanel(panel: Widget | null): void;
}

/** The feed page, as its parts see it. */
export interface FeedHost extends RowList {
  readonly objName: string;
  readonly chosen: readonly FeedRow[];
  readonly isOffline: boolean;
  /** The rows come from the device, and the query must still be applied to them. */
  readonly isUnfiltered: boolean;
  /** Query that the list was opened with. It counts until the user searches for something else. */
  readonly firstQuery?: FeedQuery;
  /** Widget that holds the rows' elements and lasts as long as the page. Parts listen to touches here. */
  readonly list: Widget;
  rowAt(target: EventTarget | null): FeedRow | undefined;
  /** The record's key, its values joined by ":"; empty for a new one that waits on the device. */
  keyOf(row: FeedRow): string;
  /** Runs an action of the object when the user confirms it. If it is refused, he is told why. */
  performAction(action: ActionInfoBean, rows: readonly FeedRow[]): Promise<void>;
  openRow(row: FeedRow, mode?: 'V' | 'E'): Promise<void>;
  /** Asks the server again, after the query of a part has changed. */
  ask(): Promise<void>;
}

/** A part that a feature adds to every feed page. The page reads all of its properties each time it draws. */
export interface FeedPart {
  /** Buttons beside the search box. */
  readonly tools?: readonly HTMLElement[];
  /** Element under the search box, which the part keeps up to date. */
  readonly line?: HTMLElement;
  readonly query?: FeedQuery;
  /** The user must enter something before the server is asked. `askUser` shows where. */
  readonly needsInput?: boolean;
  askUser?(): void;
  /** Filters rows on the device, without a request. */
  keeps?(row: FeedRow): boolean;
  /** Adds content and controls to the element of a row. */
  draw?(element: HTMLElement, row: FeedRow): void;
  /** Buttons for the rows that are chosen. */
  createButtons?(rows: readonly FeedRow[]): readonly HTMLElement[];
  /** Called when other rows are loaded or chosen. */
  onRowsChange?(): void;
  dispose?(): void;
}

type CreateFeedPart = (host: FeedHost) => FeedPart | Promise<FeedPart>;
const loaders: (() => Promise<CreateFeedPart>)[] = [];

/**
 * Registers a part from a feature's `contribution.ts`. `load` should use `import()`: it runs while the first feed loads
 * its object.
 */
export const registerFeedPart = (load: () => Promise<CreateFeedPart>): void => void loaders.push(load);

/**
 * Loads the registered parts, and returns a function that creates them for a feed page. A part that fails is reported
 * and left out.
 */
export function loadFeedParts(onError: (error: unknown) => void): (host: FeedHost) => Promise<FeedPart[]> {
  const loading = loaders.map((load) => load().catch(onError));
  return async (host) => {
    const creating = loading.map(async (loadedPart) => (await loadedPart)?.(host));
    const parts = await Promise.all(creating.map((part) => part.catch(onError)));
    return parts.filter((part) => part instanceof Object);
  };
}

/** A filter by which the user chooses the rows that a list shows. */
export interface RowFilter {
  /** Button that lets the user choose the rows. */
  readonly button: HTMLElement;
  /** Whether the user has chosen a filter, so that rows may be hidden. */
  readonly isActive: boolean;
  keeps(row: FeedRow): boolean;
  /** Called when other rows are loaded. */
  onRowsChange(): void;
}
/** Creates the filter of a list. The user's choice is remembered for each form, as long as `owner` lives. */
type CreateRowFilter = (list: RowList, owner: object) => RowFilter;
let loadRowFilter: (() => Promise<CreateRowFilter>) | undefined;

/** Registers the row filter, from the feature that provides it. */
export const registerRowFilter = (load: () => Promise<CreateRowFilter>): void => void (loadRowFilter = load);
export const createRowFilter = async (list: RowList, owner: object): Promise<RowFilter | undefined> =>
  (await loadRowFilter?.())?.(list, owner);
