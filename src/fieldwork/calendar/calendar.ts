import type { ShownObject } from '../../base/index.ts';
import { readEntryId, type MenuEntry } from '../../contract/index.ts';
import { h, VeltoAlertBox } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import { objectNews } from '../../objects/index.ts';
import { offlineNews } from '../../offline/index.ts';
import { failureNote, NavigationGrid, offerOptions, WallToWallPanel } from '../../widgets/index.ts';
import type { CalendarStart } from '../screens.ts';
import { VisitMapView } from '../visits/index.ts';
import './calendar.css';
import { CalendarComponent } from './component.ts';
import { createCurrentEvent, downloadExcelFiles, syncHeaderDataFiles } from './exports.ts';
import { stateOf, type CalendarState } from './state.ts';
import { askActions, isSlot, VeltoCalendarUtility } from './utility.ts';

/** Milliseconds to wait after a change. A sync makes many, and the calendar is loaded again only after the last one. */
const syncPause = 500;

/** The calendar of an object: plans and visits, or the map of them. */
export class MVeltoCalendar extends WallToWallPanel {
  override readonly isWide = true;
  readonly object: ShownObject;
  private readonly state: CalendarState;
  private readonly utility: VeltoCalendarUtility;
  /** True if something was saved since the calendar was last loaded. */
  private isStale = false;
  private renewal = 0;

  constructor(
    private readonly entry: MenuEntry,
    { date }: CalendarStart = {},
  ) {
    super(entry.title);
    this.object = { objName: entry.objName, objType: entry.objType };
    this.state = stateOf(entry.objName);
    this.state.beginDay();
    if (date) this.state.date = this.state.highlightedDate = date;
    this.utility = new VeltoCalendarUtility(this.state);
    this.content.element.classList.add('cal-contents');
    this.onDispose(objectNews.on('saved', () => this.renewSoon()));
    this.onDispose(offlineNews.on('gone', () => this.renewSoon()));
    this.onDispose(() => clearTimeout(this.renewal));
    // A phone sleeps over night with the calendar open.
    this.listen(document, 'visibilitychange', () => this.element.checkVisibility() && this.beginDay());
    void this.getRightsChars(entry.objName);
  }

  override enter(): void {
    super.enter();
    this.beginDay();
    this.renew();
  }

  private beginDay(): void {
    if (this.state.beginDay()) this.initCalender(this.entry);
  }

  private renewSoon(): void {
    this.isStale = true;
    clearTimeout(this.renewal);
    this.renewal = window.setTimeout(() => this.element.checkVisibility() && this.renew(), syncPause);
  }

  private renew(): void {
    if (this.isStale) void this.utility.data.renew();
    this.isStale = false;
  }

  /** Loads the user's rights and the definition of the calendar, then shows it. */
  private async getRightsChars(calObjName: string): Promise<void> {
    const { state } = this;
    try {
      const { actions, planMode, frame } = await askActions(`${calObjName}_actionList`, { calObjName });
      Object.assign(state, { actions, planMode, frame });
      await this.utility.getBrowseDataDef();
      this.initCalender(this.entry);
    } catch (error) {
      tellFailure(error, '1543 Error while getting object details: ');
      this.clear();
      const again = () => this.getRightsChars(calObjName);
      this.addToContent(failureNote('The calendar could not be loaded.', null, again));
    }
  }

  private initCalender({ objType }: MenuEntry): void {
    this.clear();
    // The type "M" is a map of the visits.
    if (objType.trim().toUpperCase() === 'M') {
      const { calObjName, date, userArg, calendarFor } = this.state;
      const map = new VisitMapView({ calObjName, userArg, calendarFor, date });
      this.addSubHeader(map.bar);
      return void this.addToContent(map);
    }
    const component = new CalendarComponent(this.utility);
    this.addSubHeader(component.bar);
    this.addToContent(component);
    component.open();
    // "C" confirms a plan, "F" submits it. With the kind "S", the calendar has buttons for this in its footer.
    const canClosePlan = this.state.actions.some(({ id, kind }) => 'CF'.includes(id) && kind === 'S');
    this.setFooter(canClosePlan ? this.createCalFooterComponent(component) : null);
  }

  /** Creates the footer. Its buttons stand in slots: 1 is on the right, 2 on the left, 3 in the middle. */
  private createCalFooterComponent(component: CalendarComponent): NavigationGrid {
    const { state, utility } = this;
    const grid = new NavigationGrid(3);
    const button = (name: string, run: (event: Event) => unknown, id: string | null = null) =>
      h('button', { type: 'button', id, class: 'nextButtonIcon', onclick: run }, name);
    if (state.planMode === 'baseline') {
      grid.setWidget(
        button('Refresh', () => utility.data.refreshCalendar()),
        2,
      );
      return grid;
    }
    const titleOf = (action: string) => state.actions.find(({ id }) => id === action)?.title || 'Plan';
    const createClosingButton = (action: 'C' | 'F', id: string) => {
      const closing = button(titleOf(action), () => utility.closePlan(action), id);
      // A plan is submitted once ("F"), and confirmed once ("Y").
      const updateButton = () => {
        const { confirmed = '' } = utility.data.monthOf(state.date) ?? {};
        closing.disabled = confirmed === 'Y' || (confirmed === 'F' && action === 'F');
      };
      grid.onDispose(utility.data.events.on('change', updateButton));
      return closing;
    };
    if (state.has('C')) grid.setWidget(createClosingButton('C', 'calConfirmButton'), 3);
    else if (state.has('F')) grid.setWidget(createClosingButton('F', 'calSubmitButton'), 3);
    grid.setWidget(
      button('Synchronise', () => this.synchronise()),
      1,
    );
    const offer = (event: Event) => this.offerExports(component, event.currentTarget as Element);
    // "B" exports the calendar.
    if (state.has('B')) grid.setWidget(button('Export', offer), 2);
    return grid;
  }

  private async synchronise(): Promise<void> {
    const { data } = this.utility;
    try {
      await syncHeaderDataFiles(data.monthOf(this.state.date)?.files ?? []);
      await data.renew();
      // The calendar itself shows that it could not be loaded.
      if (!data.failuresOf([this.state.date]).length)
        await VeltoAlertBox.getInstance().showAlert('Syncing data complete');
    } catch (error) {
      tellFailure(error);
    }
  }

  /** Offers to export the visible entries to a spreadsheet, or to the device's own calendar. */
  private offerExports(component: CalendarComponent, anchor: Element): void {
    const { state, utility } = this;
    const { data } = utility;
    const showAlert = (text: string) => VeltoAlertBox.getInstance().showAlert(text);
    const { name, entries } = component.exportSource;
    const exportFunctions: Record<string, () => Promise<void>> = {
      Spreadsheet: async () => {
        // The server's files hold the entries that were requested last, so these are requested again.
        const { date } = state;
        if (!(await data.refreshCalendar(date)))
          return showAlert('Nothing was exported, because the calendar could not be loaded.');
        await downloadExcelFiles(data.monthOf(date)?.files ?? [], state.calObjName, name);
      },
      'Calendar of this device': async () => {
        const planned = entries.filter(({ id }) => !isSlot(readEntryId(id).objName));
        if (!planned.length) return showAlert('Nothing is planned here yet.');
        const refused = await createCurrentEvent(planned, name);
        if (refused.length) await showAlert(`The device's calendar has refused: ${refused.join(', ')}`);
      },
    };
    offerOptions(
      anchor,
      Object.entries(exportFunctions).map(([title, run]) => ({ title, run })),
    );
  }
}
