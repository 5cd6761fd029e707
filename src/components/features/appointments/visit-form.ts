/*
 * Shows a doctor's visiting hours and contact details in one form, but saves them separately, each
 * with its own record of what the server lacks. Loading fills the signals from the server, and
 * then from the device if it holds unsaved hours. User actions set signals and mark the hours as
 * changed; the computed visits gathers them into one object, which an effect keeps on the device
 * and save sends. Both saves compare what was sent with what is there when the answer comes, so
 * entries made in between remain unsaved.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  inject,
  input,
  output,
  signal,
  type OnInit,
} from '@angular/core';
import { messageOf, writeLog } from '../../../base/index.ts';
import {
  createPlace,
  writeCoordinates,
  type DoctorContact,
  type DoctorVisits,
  type Locality,
  type Place,
  type PlaceTimeEntity,
  type PluginConfig,
  type State,
} from '../../../contract/index.ts';
import { FormsModule } from '@angular/forms';
import { Attempt } from '../../core/attempt.ts';
import { FormWork, StoredWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { DynamicFormBuilderComponent } from '../../kit/forms/dynamic-form.ts';
import type { FormField } from '../../kit/forms/form-field.ts';
import { QVMapComponent, QVMarkerComponent } from '../../kit/map.ts';
import { QVTimePickerComponent } from '../../kit/time-picker.ts';
import { PlaceSearchComponent } from '../places/place-search.ts';
import { DoctorFormService } from './doctor-form-service.ts';
import { to24Hours, weekDays } from './times.ts';
import { visitPlaceOf } from './visit-place.ts';

/** Today at a time, "HH:MM". */
function todayAt(time: string): Date {
  // "17:00" gives 17 and 0, and so today at 17:00 in the device's time zone.
  const [hours = 0, minutes = 0] = time.split(':').map(Number);
  const date = new Date();
  date.setHours(hours, minutes, 0, 0);
  return date;
}

/** The form in which a doctor enters on which days, where and when he receives patients, and how they reach him. */
@Component({
  selector: 'doctor-visit-form',
  imports: [
    DynamicFormBuilderComponent,
    FormsModule,
    MessageComponent,
    PlaceSearchComponent,
    QVAutosuggestComponent,
    QVMapComponent,
    QVMarkerComponent,
    QVTimePickerComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './visit-form.html',
  styleUrl: './visit-form.css',
})
export class DoctorVisitFormComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly availableDays = weekDays;
  /** Ids of the chosen days. */
  protected readonly visitDays = signal<number[]>([]);
  /** States with their cities. */
  protected readonly state = signal<State[]>([]);
  /** Names of the chosen state and city. */
  protected readonly stateValue = signal('');
  protected readonly cityValue = signal('');
  /** Entries of the lists from which state and city are chosen. */
  protected readonly states = computed(() => this.state().map(({ state: { label } }) => ({ label })));
  /**
   * The cities follow from the chosen state. A state that is not in the list gives no cities, and
   * of two with the same label the last one counts.
   */
  protected readonly city = computed(() => {
    const cities = this.state().findLast(({ state }) => state.label === this.stateValue())?.city ?? [];
    return cities.map((label) => ({ label }));
  });

  /** "HH:MM" on the 24-hour clock. */
  protected readonly fromTime = signal('');
  protected readonly toTime = signal('');
  protected readonly isStartEndTimeSame = computed(() => Boolean(this.fromTime()) && this.fromTime() === this.toTime());
  /**
   * Comparing texts works because to24Hours pads the hour: "09:15" comes before "17:00", but
   * "9:15" would not. Hours that run past midnight, such as "18:00" to "00:00", are not valid, and
   * neither is a missing end.
   */
  protected readonly isVisitTimeValid = computed(() => Boolean(this.fromTime()) && this.fromTime() < this.toTime());

  /** Part of the town, "," and town. */
  protected readonly visitPlace = signal('');
  /** Address of the place. */
  protected readonly currentVisitLocation = signal('');
  /** Localities by which patients find doctors. */
  protected readonly localities = signal<Locality[]>([]);
  protected readonly localityCode = signal('');
  /** The place as the server stores it, with its coordinates. */
  protected readonly pte = signal<PlaceTimeEntity>(createPlace());
  /**
   * Reads geoPos as latitude, "," and longitude. The pair 0,0 counts as no place and gives null,
   * as does text that is not a number; a single 0 is a valid coordinate.
   */
  protected readonly marker = computed(() => {
    const [lat = 0, lng = 0] = this.pte().geoPos.split(',').map(Number);
    return lat || lng ? { lat, lng } : null;
  });

  /** The visiting hours as they are entered. */
  private readonly visits = computed((): DoctorVisits => ({
    visitDays: this.visitDays(),
    state: this.stateValue(),
    city: this.cityValue(),
    localityCode: this.localityCode(),
    visitPlace: this.visitPlace(),
    visitPlaceAddress: this.currentVisitLocation(),
    fromTime: this.fromTime(),
    toTime: this.toTime(),
    pte: this.pte(),
  }));

  protected readonly loading = new Attempt();
  protected readonly saving = new Attempt();
  protected readonly isChanged = signal(false);
  /** Texts that stand in the fields for state, city and place, but for which nothing was chosen. */
  protected typed = { state: '', city: '', place: '' };

  protected readonly getFields = signal<FormField[]>([]);
  /** Keeps the entered contact details in the form until the server has accepted them. */
  protected readonly errorFlag = signal(false);
  protected readonly contactFailure = signal('');
  /** Number of changes of the contact details that the server does not have. */
  protected contactChanges = 0;
  protected readonly contactWork = new FormWork('doctor-contact');
  /**
   * Keeps the visiting hours apart from the contact details, so that saving one half does not
   * discard unsaved entries of the other.
   */
  private readonly visitWork = new StoredWork<DoctorVisits>('doctor-visits');

  private readonly service = inject(DoctorFormService);
  private readonly dialogs = inject(AlertDialogService);

  constructor() {
    // While isChanged is false, visits is not read, so loaded values are not stored as if the
    // doctor had entered them. Once it is true, each further change runs the effect again.
    effect(() => {
      if (this.isChanged()) this.visitWork.keep(this.visits());
    });
    inject(DestroyRef).onDestroy(() => this.visitWork.end());
  }

  ngOnInit(): void {
    void this.initializeField();
  }
  /**
   * Either half is enough, because each is saved by a button of its own.
   */
  isUnsaved = (): boolean => this.isChanged() || this.contactChanges > 0;

  protected async initializeField(): Promise<void> {
    this.pte.set(createPlace());
    await this.loading.run(async () => {
      // The states are loaded in the same step because loadStates sets the default state and city.
      // It has to finish before showVisits, or the defaults could overwrite what the doctor has
      // saved. If one of the three requests fails, no details are shown.
      const [{ contact, visits }, localities] = await Promise.all([
        this.service.getDoctorDetails(),
        this.service.getlocalityList(),
        this.loadStates(),
      ]);
      this.localities.set(localities);
      this.showContact(contact);
      // Hours kept on the device go before those of the server, because they are newer entries
      // that were never confirmed. If there are neither, the defaults stay in the fields.
      const unsavedVisits = await this.visitWork.find();
      const shownVisits = unsavedVisits ?? visits;
      if (shownVisits) this.showVisits(shownVisits);
      // Restored hours count as changed, so they are still reported as unsaved and further changes
      // are kept too.
      this.isChanged.set(unsavedVisits !== null);
    });
  }

  private showVisits(visits: DoctorVisits): void {
    this.visitDays.set(visits.visitDays);
    this.stateValue.set(visits.state);
    this.cityValue.set(visits.city);
    // Stored times may have AM or PM: "5:00 PM" is shown as "17:00". An invalid one becomes empty,
    // and findFault then asks for it.
    this.fromTime.set(to24Hours(visits.fromTime));
    this.toTime.set(to24Hours(visits.toTime));
    this.localityCode.set(visits.localityCode);
    this.visitPlace.set(visits.visitPlace);
    this.currentVisitLocation.set(visits.visitPlaceAddress);
    // The new place comes first, so that fields which the stored one lacks still have a value.
    this.pte.set({ ...createPlace(), ...visits.pte });
  }

  /** Loads the states with their cities, and chooses the server's defaults. Later entries of the answer win. */
  private async loadStates(): Promise<void> {
    try {
      // An entry need not have all three values. One that is missing or empty leaves what an
      // earlier entry has set.
      for (const entry of await this.service.getStateList()) {
        if (entry.state?.length) this.state.set(entry.state);
        if (entry.default_state) this.stateValue.set(entry.default_state);
        if (entry.default_city) this.cityValue.set(entry.default_city);
      }
    } catch (error) {
      writeLog(`error while getStateList ${messageOf(error)}`);
      // Passed on so that the whole loading fails. Without the states, the doctor could not choose
      // a state or city.
      throw error;
    }
  }

  protected toggleDay(id: number): void {
    this.isChanged.set(true);
    // Makes a new array, because a signal ignores a change inside the same one. With days 2 and 6
    // chosen, 4 gives 2, 4, 6, and pressing 6 again leaves 2 and 4.
    this.visitDays.update((days) =>
      days.includes(id) ? days.filter((day) => day !== id) : [...days, id].toSorted((one, other) => one - other),
    );
  }

  protected synchCityData(state: string): void {
    this.typed.state = '';
    // Choosing the same state again must not clear the city.
    if (state === this.stateValue()) return;
    this.isChanged.set(true);
    this.stateValue.set(state);
    // The city belongs to the previous state's list. While it is empty, findFault refuses to save.
    this.cityValue.set('');
  }
  protected chooseCity(city: string): void {
    this.typed.city = '';
    this.isChanged.set(true);
    this.cityValue.set(city);
  }

  protected getCurrentVisitLocation(place: Place): void {
    this.isChanged.set(true);
    this.currentVisitLocation.set(place.address);
    this.visitPlace.set(visitPlaceOf(place));
    const parts = this.visitPlace().split(',');
    // "Dock,Norwick" is compared as two names, "Dock" and "Norwick". The first locality in the
    // server's order that has either name wins. If none does, the code chosen before stays.
    const locality = this.localities().find(({ DESCR }) => parts.includes(DESCR));
    if (locality) this.localityCode.set(locality.LOCALITY_CODE);
    this.pte.update((pte) => ({ ...pte, geoPos: writeCoordinates(place), descr: this.visitPlace() }));
  }
  protected chooseLocality(code: string): void {
    this.isChanged.set(true);
    this.localityCode.set(code);
  }

  protected Converttimeformat(text: string, field: 'frdate' | 'todate'): void {
    this.isChanged.set(true);
    // An invalid text empties the time and does not keep the previous one, so the hours cannot be
    // saved with a value that the doctor has replaced.
    (field === 'frdate' ? this.fromTime : this.toTime).set(to24Hours(text));
  }

  /** Returns a message about the first missing or wrong value, or an empty text. */
  private findFault(): string {
    if (!this.visitDays().length) return 'Please choose the days on which you receive patients.';
    const { state, city, place } = this.typed;
    // Text that equals the chosen value is no fault. Any other text would be lost without notice,
    // since the value chosen before would be saved in its place.
    const hasUnchosenText = (state && state !== this.stateValue()) || (city && city !== this.cityValue());
    if (hasUnchosenText || !this.stateValue() || !this.cityValue())
      return 'Please choose your state and city from the lists.';
    if (place) return `Please find "${place}" and choose the place, or clear the text.`;
    if (!this.marker()) return 'Please find the place where you receive patients.';
    if (!this.localityCode()) return 'Please choose the locality in which patients find you.';
    if (!this.fromTime() || !this.toTime()) return 'Please enter from when to when you receive patients.';
    // Has to come before the next check, which equal times fail as well and which would then give
    // the wrong reason.
    if (this.isStartEndTimeSame()) return 'The visiting hours begin and end at the same time.';
    return this.isVisitTimeValid() ? '' : 'The visiting hours end before they begin.';
  }

  protected async save(): Promise<void> {
    const fault = this.findFault();
    // The fault takes the place of a server failure in the form, and nothing is sent.
    if (fault) return this.saving.failure.set(fault);
    // The computed returns this same object until one of its signals changes. The comparison after
    // the save relies on that, so entered must be neither copied nor changed here.
    const entered = this.visits();
    const { fromTime, toTime } = entered;
    // The place carries the hours a second time, as dates. They are added to copies, which leaves
    // the object in the signal as it was.
    const visits = { ...entered, pte: { ...entered.pte, fromTime: todayAt(fromTime), toTime: todayAt(toTime) } };
    await this.saving.run(async () => {
      const message = await this.service.saveDoctorDetails({ visits });
      // Entries that were changed during the save are not saved yet.
      if (this.visits() === entered) {
        // Reset before the stored work is dropped, so that the effect has no reason to store the
        // hours again.
        this.isChanged.set(false);
        void this.visitWork.drop();
      }
      this.dialogs.alert('Visiting Hours', message || 'Your visiting hours are saved.');
    });
  }

  private showContact({ SC_NAME, EMAIL_ID, MOBILE_NO }: DoctorContact): void {
    this.getFields.set([
      { name: 'SC_NAME', type: 'text', label: 'Name', value: SC_NAME },
      { name: 'EMAIL_ID', type: 'email', label: 'E-mail', value: EMAIL_ID },
      { name: 'MOBILE_NO', type: 'tel', label: 'Mobile number', value: MOBILE_NO },
    ]);
  }
  /** Saves the doctor's contact details. */
  protected async onSubmit(contact: DoctorContact): Promise<void> {
    this.contactFailure.set('');
    // Set before sending, so that the entered values also stay if the save fails. It is reset only
    // after a save that covers all changes.
    this.errorFlag.set(true);
    // With 3 changes at sending and 2 more during the save, 5 - 3 leaves 2. The form then keeps
    // its text and its stored work. After a failure nothing is subtracted, so the details still
    // count as unsaved.
    const sentChanges = this.contactChanges;
    try {
      const message = await this.service.saveDoctorDetails({ contact });
      this.contactChanges -= sentChanges;
      // Details that were typed during the save stay in the form.
      if (!this.contactChanges) {
        // What was sent becomes the fields' starting value before the flag stops holding the
        // entered text.
        this.showContact(contact);
        this.errorFlag.set(false);
        void this.contactWork.drop();
      }
      this.dialogs.alert('Your Details', message || 'Your details are saved.');
    } catch (error) {
      this.contactFailure.set(messageOf(error));
    }
  }
}
