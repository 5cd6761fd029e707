import type { RowValues } from '../contract/index.ts';
import type { Widget } from '../kit/index.ts';
import type { ObjDetails } from './obj-details.ts';

/** Reference to a saved record, for features that add something to it. */
export interface RecordReference {
  objName: string;
  /** The record's key, its values joined by ":". */
  key: string;
  /** The record's values. They are only set when the user has chosen the action in a menu. */
  values?: RowValues;
  /** Shows a panel beside the records, on pages that have room for it; null closes it. */
  showPanel?(panel: Widget | null): void;
}

/**
 * An action that a feature adds to the records of all objects for which `suits` is true: one shows their documents, for
 * instance. Feed rows, link popups and action links offer these actions.
 */
export interface RecordAction {
  id: string;
  title: string;
  /** Path of its picture, as `icon()` draws it. */
  picture: string;
  /** Whether the action moves behind "More" where there is little room. */
  isFurther?: boolean;
  suits(details: ObjDetails): boolean;
  run(record: RecordReference): void;
}

const actions: RecordAction[] = [];

/** Registers an action of a higher floor when the app starts. */
export function registerRecordAction(action: RecordAction): void {
  actions.push(action);
}

export const recordActionsOf = (details: ObjDetails): RecordAction[] =>
  actions.filter((action) => action.suits(details));
