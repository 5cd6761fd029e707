import type { ActionInfoBean, FeedArgument, TransactionRow } from '../contract/index.ts';
import type { Widget } from '../kit/index.ts';
import type { KeptTransaction } from '../offline/index.ts';
import type { ObjDetails } from './obj-details.ts';

/** A record of the object, or what the user has saved of one and the server has not taken yet. */
export interface FeedRow extends TransactionRow {
  kept?: KeptTransaction;
}

/** What the server is asked for beside the search text. */
export interface FeedQuery {
  /** Filters in the language of `contract/filters.ts`; empty for all records. */
  expression: string;
  /** Search arguments of the object. */
  given: readonly FeedArgument[];
}

/** Rows of one form that are on the device, in a feed or in an editor. */
export interface RowList {
  readonly details: ObjDetails;
  readonly formNo: number;
  /** All of them, before any is kept back. */
  readonly rows: readonly FeedRow[];
  /** All rows show until the user chooses otherwise here, whatever he has saved for lists of this form. */
  readonly beginsWhole?: boolean;
  /** Other rows are to be kept now, or they are marked otherwise. */
  redraw(): void;
  /** Opens a panel beside the rows, on a phone over them; null closes it. The one before is disposed. */
  showPanel(panel: Widget | null): void;
}

/** The feed page, as those know it who put something into it. */
export interface FeedHost extends RowList {
  readonly objName: string;
  readonly chosen: readonly FeedRow[];
  readonly isOffline: boolean;
  /** The rows come from the device, and the query must still be applied to them. */
  readonly isUnfiltered: boolean;
  /** What the list was opened with. It counts until the user searches otherwise. */
  readonly firstQuery?: FeedQuery;
  /** Holds the rows' elements, for as long as the page lives: fingers are followed here. */
  readonly list: Widget;
  rowAt(target: EventTarget | null): FeedRow | undefined;
  /** The record's key, its values joined by ":"; empty for a new one that waits on the device. */
  keyOf(row: FeedRow): string;
  /** Runs an action of the object, after the user's yes. He hears what it was refused for. */
  performAction(action: ActionInfoBean, rows: readonly FeedRow[]): Promise<void>;
  openRow(row: FeedRow, mode?: 'V' | 'E'): Promise<void>;
  /** A part has another query. */
  ask(): Promise<void>;
}

/** What a feature puts into every feed page. All of it is asked for as often as the page draws. */
export interface FeedPart {
  /** Buttons beside the search box. */
  readonly tools?: readonly HTMLElement[];
  /** Stands under the search box; what it says of the list changes with it. */
  readonly line?: HTMLElement;
  readonly query?: FeedQuery;
  /** The user must tell something before the server is asked: `askUser` shows where. */
  readonly isWaiting?: boolean;
  askUser?(): void;
  /** Whether a row shows. It is on the device, and nobody is asked for it. */
  keeps?(row: FeedRow): boolean;
  /** Adds to the element of a row what there is to see or to press. */
  draw?(element: HTMLElement, row: FeedRow): void;
  /** Buttons for the rows that are chosen. */
  offer?(rows: readonly FeedRow[]): readonly HTMLElement[];
  /** Other rows are loaded or chosen now. */
  follow?(): void;
  dispose?(): void;
}

type Create = (host: FeedHost) => FeedPart | Promise<FeedPart>;
const loaders: (() => Promise<Create>)[] = [];

/** For a feature's `contribution.ts`: what it needs loads by `import()` while the first feed asks for its object. */
export const registerFeedPart = (load: () => Promise<Create>): void => void loaders.push(load);

/** A part that cannot be had leaves the others alone. Gives what creates them, as soon as the page is known. */
export function loadFeedParts(failed: (error: unknown) => void): (host: FeedHost) => Promise<FeedPart[]> {
  const loading = loaders.map((load) => load().catch(failed));
  return async (host) => {
    const creating = loading.map(async (maker) => (await maker)?.(host));
    const parts = await Promise.all(creating.map((part) => part.catch(failed)));
    return parts.filter((part) => part instanceof Object);
  };
}

/** Keeps those of a list's rows that the user wants to see. */
export interface RowFilter {
  /** Opens the choice. */
  readonly button: HTMLElement;
  /** Something was chosen, and rows may be hidden. */
  readonly isActive: boolean;
  keeps(row: FeedRow): boolean;
  /** Other rows are there now. */
  follow(): void;
}
/** What is chosen is remembered for as long as `owner` lives, form by form. */
type CreateRowFilter = (list: RowList, owner: object) => RowFilter;
let loadRowFilter: (() => Promise<CreateRowFilter>) | undefined;

/** For the feature that has it. */
export const registerRowFilter = (load: () => Promise<CreateRowFilter>): void => void (loadRowFilter = load);
export const createRowFilter = async (list: RowList, owner: object): Promise<RowFilter | undefined> =>
  (await loadRowFilter?.())?.(list, owner);
