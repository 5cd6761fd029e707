import { perSession } from '../../base/index.ts';
import type { CalendarAction, CalendarDefinition, TargetView } from '../../contract/index.ts';

/** What screen, requests and views share of one object's calendar. The user finds it again as he has left it. */
export class CalendarHolder {
  targetView: TargetView = 'MONTHLY';
  /** What shows is the month, week or day around it. */
  date = new Date();
  /** Day that the user has tapped. */
  highlightedDate: Date | null = null;
  /** Whose calendar it is; the empty text for the user's own. */
  userArg = '';
  /** His name. */
  calendarFor = '';
  actions: CalendarAction[] = [];
  planMode = '';
  frame = '';
  definition: CalendarDefinition | null = null;

  constructor(readonly calObjName: string) {}

  has(action: string): boolean {
    return this.actions.some(({ id }) => id === action);
  }
}

const holders = perSession(() => new Map<string, CalendarHolder>());

export function holderOf(calObjName: string): CalendarHolder {
  let holder = holders().get(calObjName);
  if (!holder) holders().set(calObjName, (holder = new CalendarHolder(calObjName)));
  return holder;
}
