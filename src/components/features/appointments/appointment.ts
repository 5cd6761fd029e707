import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  Injector,
  input,
  output,
  signal,
  type OnInit,
  type WritableSignal,
} from '@angular/core';
import { mdiAccount } from '@mdi/js';
import { messageOf } from '../../../base/index.ts';
import type {
  DoctorAppointment,
  ChosenVisit,
  Doctor,
  FamilyMember,
  Locality,
  Patient,
  PluginConfig,
  Speciality,
} from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { ExpansionRowComponent } from '../../kit/expansion-row.ts';
import { AppointmentTimeComponent, visitDaysOf } from './appointment-time.ts';
import { alertMessage, DoctorService } from './doctor-service.ts';
import { PatientFamilyComponent } from './patient-family.ts';
import { to24Hours } from './times.ts';
import { findUnconfirmedBookings, whileUnconfirmed } from './unconfirmed-bookings.ts';

const patientSelf: FamilyMember = { REL_NAME: 'Self', PATIENT_REF_NO: '0' };

/** The screen on which a patient finds a doctor and books an appointment. */
@Component({
  selector: 'doctor-appointment',
  imports: [AppointmentTimeComponent, ExpansionRowComponent, MessageComponent, QVAutosuggestComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './appointment.html',
  styleUrl: './appointment.css',
})
export class DoctorAppointmentComponent implements OnInit, PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  protected readonly speciality_list = signal<Speciality[]>([]);
  /** Localities in which doctors can be found. */
  protected readonly country_lis = signal<Locality[]>([]);
  /** Codes of the chosen speciality and locality, which narrow the list of doctors. Empty for all. */
  protected readonly speciality = signal('');
  protected readonly locality = signal('');
  protected readonly doctor_lis = signal<Doctor[]>([]);
  protected readonly noDataFound = signal(false);
  protected readonly isLoading = signal(false);
  /** The last failed loading: its error message, and the function that tries again. */
  protected readonly loadFailure = signal<{ message: string; retry: () => void } | null>(null);

  /** The doctor whose visiting hours are open. */
  protected readonly selectedDoc = signal<Doctor | null>(null);
  /** The appointment that can be booked. Null until the user has chosen visiting hours. */
  protected readonly appointmentjSon = signal<DoctorAppointment | null>(null);
  protected readonly isDocVisitHrsSelected = computed(() => this.appointmentjSon() !== null);
  private readonly patient = signal<Patient | null>(null);
  protected readonly patientFamilyInfo = computed(() => [...(this.patient()?.PATIENT_FAMILY ?? []), patientSelf]);
  /** Number of the person for whom the appointment is: the patient himself or a member of his family. */
  protected readonly patientRefNo = signal(patientSelf.PATIENT_REF_NO);
  protected readonly booking = new Attempt();

  protected readonly personIcon = mdiAccount;
  protected readonly to24Hours = to24Hours;
  private readonly service = inject(DoctorService);
  private readonly dialogs = inject(AlertDialogService);
  private readonly injector = inject(Injector);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /** Number of the last search. Answers to earlier ones are dropped. */
  private lastSearch = 0;

  ngOnInit(): void {
    void this.start();
  }
  isUnsaved = (): boolean => this.isDocVisitHrsSelected();

  private async start(): Promise<void> {
    await Promise.all([this.specialityList(), this.localityList(), this.patientInfoFn(), this.doctorList()]);
    await this.showUnconfirmedBooking();
  }

  /** Opens the doctor of the latest unconfirmed booking, unless the user has opened another one. */
  private async showUnconfirmedBooking(): Promise<void> {
    const [latest] = await findUnconfirmedBookings();
    const doctor = this.doctor_lis().find(({ SC_CODE }) => SC_CODE === latest?.appointment.SC_CODE);
    if (!latest || !doctor || this.selectedDoc()) return;
    const { APPOINT_DATE, VISIT_REF_NO } = latest.appointment;
    const day = visitDaysOf(doctor).find(({ date }) => date === APPOINT_DATE);
    if (!day?.hours.some((hours) => hours.VISIT_REF_NO === VISIT_REF_NO)) return;
    this.selectedDoc.set(doctor);
    this.appointmentjSon.set(latest.appointment);
    this.patientRefNo.set(latest.patientRefNo);
    this.booking.failure.set(
      'The server has not confirmed this appointment. Press "Book" to make sure of it: it counts once.',
    );
  }

  /** Loads data into a signal. An empty list leaves the earlier rows. */
  private async load<Value>(ask: () => Promise<Value>, target: WritableSignal<Value>): Promise<void> {
    try {
      const value = await ask();
      if (!Array.isArray(value) || value.length) target.set(value);
    } catch (error) {
      this.loadFailure.set({ message: messageOf(error), retry: () => this.retry() });
    }
  }
  private retry(): void {
    this.loadFailure.set(null);
    void this.start();
  }
  protected specialityList(): Promise<void> {
    return this.load(() => this.service.getSpecialityList(), this.speciality_list);
  }
  protected localityList(): Promise<void> {
    return this.load(() => this.service.getlocalityList(), this.country_lis);
  }
  protected patientInfoFn(): Promise<void> {
    return this.load(async () => (await this.service.getPatientInfo())[0] ?? null, this.patient);
  }

  protected async doctorList(): Promise<void> {
    const search = ++this.lastSearch;
    this.isLoading.set(true);
    this.noDataFound.set(false);
    try {
      const doctors = await this.service.getDoctorList(this.locality(), this.speciality());
      if (search !== this.lastSearch) return;
      this.closeDoctor();
      this.doctor_lis.set(doctors);
      this.noDataFound.set(!doctors.length);
    } catch (error) {
      if (search !== this.lastSearch) return;
      this.loadFailure.set({ message: messageOf(error), retry: () => this.retry() });
    }
    this.isLoading.set(false);
  }

  /** Limits the list of doctors to a speciality or a locality. An empty code ends that. */
  protected narrow(by: WritableSignal<string>, code: string): void {
    if (by() === code) return;
    by.set(code);
    if (this.loadFailure()) this.retry();
    else void this.doctorList();
  }

  protected toggleDoctor(doctor: Doctor): void {
    const isOpen = this.selectedDoc() === doctor;
    this.closeDoctor();
    if (!isOpen) this.selectedDoc.set(doctor);
  }
  private closeDoctor(): void {
    this.selectedDoc.set(null);
    this.hidePatientBtn();
  }

  /** Prepares the appointment at the chosen visiting hours, a `ChosenVisit` as JSON. */
  protected getDoctorVistHrJson(text: string): void {
    const { SC_CODE, SC_NAME, DATE, SPL_CODE, SPECIALITY, EMAIL_ID, STRG_VISIT_INFO } = JSON.parse(text) as ChosenVisit;
    const doctor = { SC_CODE, SC_NAME, SPL_CODE, SPECIALITY, DOC_EMAIL_ID: EMAIL_ID };
    this.booking.failure.set('');
    this.appointmentjSon.set({ ...doctor, APPOINT_DATE: DATE, ...STRG_VISIT_INFO });
  }
  /** Scrolls to the rest of the form, which may begin below the screen on a phone. */
  protected dateTimeSelected(): void {
    const showFoot = () => this.element.querySelector('.qv-doctor-foot')?.scrollIntoView({ block: 'nearest' });
    afterNextRender(showFoot, { injector: this.injector });
  }
  protected hidePatientBtn(): void {
    this.appointmentjSon.set(null);
    this.booking.failure.set('');
  }
  protected onCancel(): void {
    this.closeDoctor();
  }

  protected createPatientOverlay(): void {
    const { SC_NAME, APPOINT_DATE } = this.appointmentjSon()!;
    const overlay = openOverlay<FamilyMember>(PatientFamilyComponent, {
      title: 'Add Family Member',
      size: 'page',
      inputs: { doctorAppoitmentStatus: `For the appointment with ${SC_NAME} on ${APPOINT_DATE}` },
      outputs: { patientStatus: (member: FamilyMember) => overlay.close(member) },
      isForm: true,
    });
    overlay.element.querySelector('.qv-overlay-title')!.id = 'patient-header-name';
    void overlay.closed.then((member) => member && this.patientStatus(member));
  }
  /** Adds a new member of the family, and chooses him for the appointment. */
  private patientStatus(member: FamilyMember): void {
    this.patient.update((patient) => patient && { ...patient, PATIENT_FAMILY: [...patient.PATIENT_FAMILY, member] });
    this.patientRefNo.set(member.PATIENT_REF_NO);
  }

  protected async book(): Promise<void> {
    const [appointment, patient] = [this.appointmentjSon(), this.patient()];
    if (!appointment || this.booking.isRunning()) return;
    if (!patient) return this.booking.failure.set('Your details have not arrived yet. Please try again in a moment.');
    const isBooked = await this.booking.run(async () => {
      const { PATIENT_CODE, PATIENT_NAME, EMAIL_ID } = patient;
      const person = { PATIENT_CODE, PATIENT_NAME, EMAIL_ID, PATIENT_REF_NO: this.patientRefNo() };
      const answer = await whileUnconfirmed(appointment, person.PATIENT_REF_NO, (reference) =>
        this.service.book({ ...appointment, ...person }, reference),
      );
      this.closeDoctor();
      this.dialogs.alert('Appointment', alertMessage(answer) || 'Your appointment is booked.');
    });
    if (!isBooked) this.dateTimeSelected();
  }
}
