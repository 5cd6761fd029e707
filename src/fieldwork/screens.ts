import type { MenuEntry } from '../contract/index.ts';
import type { ObjectStart } from '../objects/index.ts';
import type { MVeltoOffline } from '../offline/index.ts';

/** How a calendar is opened. */
export interface CalendarStart extends ObjectStart {
  /** The day that shows first. */
  date?: Date;
}

/** How surveys are opened. */
export interface SurveyStart extends ObjectStart {
  /** A survey that waits on the device and is opened again. */
  waiting?: MVeltoOffline;
}

declare module '../base/screens.ts' {
  interface Screens {
    calendar: [entry: MenuEntry, start?: CalendarStart];
    survey: [entry: MenuEntry, start?: SurveyStart];
    surveyTracking: [entry: MenuEntry, start?: ObjectStart];
    surveySummary: [entry: MenuEntry, start?: ObjectStart];
  }
}
