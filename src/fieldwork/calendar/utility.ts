import { addDays, isEqual } from 'date-fns';
import {
  debugLog,
  formatDate,
  getRandomNumber,
  messageOf,
  openScreen,
  VeltoConstants,
  whileBusy,
} from '../../base/index.ts';
import {
  calendarServlet,
  entryKey,
  EntryObject,
  expectNoRefusal,
  MenuEntry,
  readCalendarActions,
  readCalendarDefinition,
  readEntryId,
  slotMark,
  viewOnlyObject,
  type Appointment,
  type CalendarActions,
} from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { askSuite, failureText, SuiteFailure, tellFailure, type Parameters } from '../../net/index.ts';
import { askCached, findCached, isObjOfflineEnabled, noteChange, type ObjectStart } from '../../objects/index.ts';
import { CalendarData, type Month } from './data.ts';
import { addTime, periodOf, periodText } from './dates.ts';
import type { CalendarState } from './state.ts';
import type { Move } from './page.ts';

const alertBox = () => VeltoAlertBox.getInstance();
const showAlert = (message: string) => alertBox().showAlert(message);
const noDeleteRight = 'You are not authorized user to delete transaction.';
const noUpdateRight = 'You are not authorized user to edit transaction.';

/** Why the entries of a closed plan cannot be changed, by the plan's state: "Y" confirmed, "F" submitted. */
const planRefusals: Record<string, { edit: string; remove: string }> = {
  Y: { edit: 'You cannot edit confirmed plan', remove: 'Confirmed plan cannot be deleted' },
  F: { edit: 'You cannot edit submitted plan', remove: 'Submitted plan cannot be deleted' },
};

/** True for the objects of open slots, in which the user can plan something. */
export const isSlot = (objName: string) => objName.toLowerCase().includes(slotMark);

/**
 * The reason why an entry cannot be moved; empty if it can. If `defaultTransMode` is "V", the calendar can only be
 * viewed.
 */
export function getLock({ id, readOnly }: Appointment, { confirmed = '', defaultTransMode = '' }: Partial<Month> = {}) {
  const { objName } = readEntryId(id);
  if (readOnly || defaultTransMode === 'V' || objName === viewOnlyObject || isSlot(objName)) return noUpdateRight;
  return planRefusals[confirmed]?.edit ?? '';
}

/** Asks which actions the user may perform. If the answer cannot be read, the server's last one counts. */
export async function askActions(name: string, parameters: Parameters, quiet = false): Promise<CalendarActions> {
  const question = { servlet: calendarServlet, parameters: { ACTION: 'GET_ACTIONS', ...parameters }, name, quiet };
  try {
    return readCalendarActions(await askCached({ ...question, holdsRights: true }));
  } catch (error) {
    const last = error instanceof SuiteFailure && error.reason === 'answer' && (await findCached(name));
    if (!last) throw error;
    return readCalendarActions(last);
  }
}

/** The user's actions on the entries of one calendar. */
export class VeltoCalendarUtility {
  readonly data: CalendarData;
  private isBusy = false;

  constructor(readonly state: CalendarState) {
    this.data = new CalendarData(state);
  }

  /** Loads the definition of the calendar: its object and views, and how the user finds the calendars of others. */
  async getBrowseDataDef(): Promise<void> {
    const { state } = this;
    const parameters = { calObjName: state.calObjName, ACTION: 'GET_BROW_DATA_DEF', VIEW_MODE: 'G' };
    const name = `${state.calObjName}_GET_BROW_DATA_DEF`;
    state.definition = readCalendarDefinition(await askCached({ servlet: calendarServlet, parameters, name }));
  }

  readonly canMove = (entry: Appointment): boolean =>
    this.state.definition?.editable !== 'N' && !getLock(entry, this.planOf(entry));

  /** The visible month, if it is loaded. */
  private get month(): Month | undefined {
    return this.data.monthOf(this.state.date);
  }

  /**
   * The plan to which an entry belongs: that of its own month. Until that month is loaded, the plan counts as open; the
   * entry itself may still be marked as read-only.
   */
  private planOf({ start }: Appointment): Partial<Month> {
    const ownMonth = this.data.monthOf(start);
    return ownMonth ?? { ...this.month, confirmed: '' };
  }

  /** The plan to which an entry belongs. Loads its month first, so that the state is certain before a change. */
  private async findPlan(entry: Appointment): Promise<Partial<Month>> {
    if (!this.data.monthOf(entry.start)) await this.data.load(entry.start);
    return this.planOf(entry);
  }

  openEntry(entry: Appointment): Promise<void> {
    return this.run(async () => {
      const { objName, tranId } = readEntryId(entry.id);
      if (!entry.canOpen) return;
      const { confirmed = '', defaultTransMode = '' } = await this.findPlan(entry);
      const open = (mode: 'E' | 'V', notice = '') =>
        this.openEditor(this.findObject(objName), { mode, keyValues: `${tranId}:`, notice, isViewOnly: mode === 'V' });
      if (objName === viewOnlyObject || defaultTransMode.includes('V')) return open('V');
      if (isSlot(objName)) return this.fillSlot(entry);
      const rights = await this.getRightsChars(objName);
      const refusal = planRefusals[confirmed]?.edit;
      if (rights.has('E') && !refusal) return open('E');
      if (rights.has('V')) return open('V', rights.has('E') ? refusal : '');
      await showAlert((rights.has('E') && refusal) || 'You are not authorized user to view transaction.');
    });
  }

  /** Loads the rights for new entries, so that the device has them when there is no network. */
  async prepare(): Promise<void> {
    const object = this.month?.objects[0];
    if (object) await this.getRightsChars(object.objName, true).catch((error) => debugLog(messageOf(error)));
  }

  /** Opens the editor for a new entry, if the user may add one. */
  addEntry(start: Date): Promise<void> {
    return this.run(async () => {
      const month = this.month ?? this.data.anyMonth;
      if (!month) throw new Error('The calendar is not on this device yet.');
      const [object] = month.objects;
      if (object && (await this.getRightsChars(object.objName)).has('A')) await this.openNewEntry(object, start);
      else await showAlert('You are not authorized user to add transaction.');
    });
  }

  /** Moves an entry, or changes its length. */
  updateCalendarEntry({ entry, start, end }: Move): Promise<void> {
    return this.run(async () => {
      const { objName } = readEntryId(entry.id);
      const lock =
        getLock(entry, await this.findPlan(entry)) ||
        ((await this.getRightsChars(objName)).has('E') ? '' : noUpdateRight);
      if (lock) return showAlert(lock);
      if (!(await alertBox().showConfirm(`Are you sure you want to update the calendar entry"${entry.title}"`))) return;
      const answer = await this.change(
        'SAVE_DATA',
        this.objName,
        {
          id: entryKey(readEntryId(entry.id)),
          eventStartDate: this.write(start),
          eventEndDate: this.write(entry.allDay ? addDays(end, -1) : end),
        },
        objName,
      );
      const refusal = `${entry.title} could not be moved.`;
      // Without a word from the server the entry stays where it was.
      if (answer.trim()) await this.tellOutcome(answer, refusal);
      else await showAlert(refusal);
      await this.data.renew();
    });
  }

  deleteCalendarEntry(entry: Appointment): Promise<void> {
    return this.run(async () => {
      const { objName, tranId } = readEntryId(entry.id);
      const { confirmed = '', defaultTransMode = 'V' } = await this.findPlan(entry);
      if (objName === viewOnlyObject || isSlot(objName)) return;
      if (!defaultTransMode || defaultTransMode === 'V') return showAlert(noDeleteRight);
      if (planRefusals[confirmed]) return showAlert(planRefusals[confirmed].remove);
      if (!(await this.getRightsChars(objName)).has('D')) return showAlert(noDeleteRight);
      if (!(await alertBox().showConfirm(`Are you sure you want to delete calendar entry"${entry.title}"`))) return;
      const answer = await this.change(
        'DEL_TRAN',
        this.objName,
        {
          OBJ_NAME: objName,
          id: entryKey({ objName, tranId }),
          pkValues: entry.pkValues || `${this.writeDay(entry.start)},${this.state.userArg || VeltoConstants.userId}`,
          lineNo: entry.linenoFldValues || undefined,
        },
        objName,
      );
      await this.tellOutcome(answer, `${entry.title} could not be deleted.`);
      await this.data.renew();
    });
  }

  /** Submits the plan of the shown month ("F"), or confirms it ("C"). */
  closePlan(action: 'C' | 'F'): Promise<void> {
    return this.run(async () => {
      const { date, userArg } = this.state;
      const verb = action === 'C' ? 'confirm' : 'submit';
      if (
        !(await alertBox().showConfirm(
          `Are you sure you want to ${verb} the plan of ${periodText('MONTHLY', periodOf('MONTHLY', date), date)}`,
        ))
      )
        return;
      const parameters = { YEAR: date.getFullYear(), month: date.getMonth() + 1, USER_ARG: userArg };
      const answer = await this.change(
        action === 'C' ? 'CONFIRM_PLAN' : 'SUBMIT_PLAN',
        this.state.calObjName,
        parameters,
      );
      const refusal = `The plan could not be ${action === 'C' ? 'confirmed' : 'submitted'}.`;
      await this.tellOutcome(answer, refusal, answer.trim());
      await this.data.renew();
    });
  }

  /** Runs one action at a time, so that a second tap does nothing. */
  private async run(work: () => Promise<unknown>): Promise<void> {
    if (this.isBusy) return;
    this.isBusy = true;
    try {
      await work();
    } catch (error) {
      tellFailure(error, 'Error while getting object details:- ');
    } finally {
      this.isBusy = false;
    }
  }

  private get objName(): string {
    return this.state.definition?.objName || this.state.calObjName;
  }

  private write(date: Date): string {
    return formatDate(date, VeltoConstants.applDateTimeFormat);
  }

  private writeDay(date: Date): string {
    return formatDate(date, VeltoConstants.applDateFormat);
  }

  /** Tells the user `refusal` if the server has refused a change, else its sentence, or else `success`. */
  private async tellOutcome(answer: string, refusal: string, success = ''): Promise<void> {
    let words: string;
    try {
      words = expectNoRefusal(answer) || success;
    } catch (error) {
      words = `${refusal}\n${failureText(error)}`;
    }
    if (words) await showAlert(words);
  }

  /** Asks the server to perform an action. Returns its answer. */
  private send(ACTION: string, calObjName: string, parameters: Parameters): Promise<string> {
    const common = { calObjName, ACTION, VIEW_MODE: 'G', VIEW_TYPE: this.state.targetView };
    return askSuite({ servlet: calendarServlet, method: 'POST', parameters: { ...common, ...parameters } });
  }

  /**
   * Changes the calendar on the server; `objName` is the object of the changed record. After a failure, which may be a
   * lost answer, the calendar is loaded anew.
   */
  private async change(action: string, calObjName: string, parameters: Parameters, objName = ''): Promise<string> {
    try {
      if (objName) await noteChange(objName);
      return await this.send(action, calObjName, parameters).finally(() => objName && noteChange(objName));
    } catch (error) {
      void this.data.renew();
      throw error;
    }
  }

  /** Letters of what the user may do with an object's records: "A" add, "E" edit, "V" view, "D" delete. */
  async getRightsChars(editorObjName: string, quiet = false): Promise<Set<string>> {
    const { calObjName } = this.state;
    const parameters = { CalledFrm: 'CompHandler', calObjName, editorObjName };
    const { actions } = await askActions(`${calObjName}_${editorObjName}_actionList`, parameters, quiet);
    return new Set(actions.map(({ id }) => id));
  }

  private findObject(objName: string): EntryObject {
    const ownObject = this.month?.objects.find((object) => object.objName === objName);
    return ownObject ?? EntryObject.of({ objName, title: objName });
  }

  /** Opens a new entry in an open slot, of the object that the server names, unless another entry begins then. */
  private async fillSlot({ id, start }: Appointment): Promise<void> {
    const { objName } = readEntryId(id);
    const others = this.month?.entries ?? [];
    if (others.some((other) => readEntryId(other.id).objName !== objName && isEqual(other.start, start)))
      return showAlert('Something is planned at this time already.');
    const dates = { currDate: this.write(this.state.date), eventDate: this.write(start) };
    const answer = await this.send('GET_OBJNAME', this.objName, dates);
    const [object] = EntryObject.readAll(new DOMParser().parseFromString(answer, 'text/xml'));
    if (!object) throw new Error('There is nothing to add here.');
    await this.openNewEntry(object, start);
  }

  private openNewEntry(object: EntryObject, start: Date): Promise<void> {
    const { startColumn, endColumn, wholeDays } = object;
    const write = (time: Date) => (wholeDays ? this.writeDay(time) : this.write(time));
    const presets: Record<string, string> = { [startColumn]: write(start), [endColumn]: write(addTime(start, 60)) };
    const { userArg, definition } = this.state;
    if (userArg && definition) presets[definition.searchField] = userArg;
    return this.openEditor(object, { mode: 'A', presets });
  }

  private async openEditor(
    { objName, title, objType }: EntryObject,
    start: ObjectStart & { notice?: string; isViewOnly?: boolean },
  ): Promise<void> {
    const id = `ID001~${getRandomNumber()}`;
    const isOfflineEnabled = String(isObjOfflineEnabled(objName));
    await whileBusy(() => openScreen('editor', MenuEntry.of({ id, objName, title, objType, isOfflineEnabled }), start));
  }
}
