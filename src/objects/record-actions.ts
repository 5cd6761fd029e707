import type { Widget } from '../kit/index.ts';
import type { ObjDetails } from './obj-details.ts';

/** A saved record, as what hangs on it knows it. */
export interface RecordReference {
  objName: string;
  /** The record's key, its values joined by ":". */
  key: string;
  /** Of a page with room beside its records: shows something there, and null closes it. */
  showPanel?(panel: Widget | null): void;
}

/**
 * What can be done with the records of any object, beside the object's own actions: looking at their documents, for
 * instance. Feed rows, link popups and action links offer all that suit.
 */
export interface RecordAction {
  id: string;
  title: string;
  /** Path of its picture, as `icon()` draws it. */
  picture: string;
  /** Where there is little room, it stands behind "More". */
  isFurther?: boolean;
  suits(details: ObjDetails): boolean;
  run(record: RecordReference): void;
}

const actions: RecordAction[] = [];

/** For higher floors, at start. */
export function registerRecordAction(action: RecordAction): void {
  actions.push(action);
}

export const recordActionsOf = (details: ObjDetails): RecordAction[] =>
  actions.filter((action) => action.suits(details));
