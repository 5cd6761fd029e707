import { isToday } from 'date-fns';
import { perSession } from '../../base/index.ts';
import type { CalendarAction, CalendarDefinition, TargetView } from '../../contract/index.ts';

/**
 * The state of an object's calendar, shared by its screen, requests and views. The user finds it again as he has left
 * it.
 */
export class CalendarState {
  targetView: TargetView = 'MONTHLY';
  /** The calendar shows the month, week or day around this date. */
  date = new Date();
  /** Day that the user has tapped. */
  highlightedDate: Date | null = null;
  /** The code of the calendar's owner; empty for the user's own calendar. */
  userArg = '';
  /** The name of the calendar's owner. */
  calendarFor = '';
  actions: CalendarAction[] = [];
  /** "baseline": the plan can only be viewed. */
  planMode = '';
  /** Argument for the summary of the month, which floats over the calendar; empty if there is none. */
  frame = '';
  definition: CalendarDefinition | null = null;
  private lastOpened = new Date();

  constructor(readonly calObjName: string) {}

  has(action: string): boolean {
    return this.actions.some(({ id }) => id === action);
  }

  /** Goes to today when the calendar is opened on another day than before. Returns false on the same day. */
  beginDay(): boolean {
    if (isToday(this.lastOpened)) return false;
    this.lastOpened = this.date = new Date();
    this.highlightedDate = null;
    return true;
  }
}

const states = perSession(() => new Map<string, CalendarState>());

export function stateOf(calObjName: string): CalendarState {
  let state = states().get(calObjName);
  if (!state) states().set(calObjName, (state = new CalendarState(calObjName)));
  return state;
}
