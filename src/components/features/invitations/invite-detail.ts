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
import { mdiChevronRight } from '@mdi/js';
import {
  userTypeOpt,
  type Invitation,
  type InvitationForm,
  type InvitationStatus,
  type UserLicence,
} from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { IconComponent } from '../../core/icon.ts';
import { FormWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { openOverlay } from '../../core/open-overlay.ts';
import { ConfigMap } from '../../core/plugin-config.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { isEmailAddress } from '../../kit/forms/form-field.ts';
import { openLookup } from '../../lookup/open-lookup.ts';
import { UserInvitationService } from './invitation-service.ts';
import { NewPasswordComponent, type NewPasswordData } from './new-password.ts';

type Column = keyof InvitationForm;

/** Ten digits; the first is 6 to 9. */
const mobilePattern = /^[6-9]\d{9}$/;

const texts: { column: Column; label: string; type: string; isOptional?: boolean }[] = [
  { column: 'firstName', label: 'First name', type: 'text' },
  { column: 'middleName', label: 'Middle name', type: 'text', isOptional: true },
  { column: 'lastName', label: 'Last name', type: 'text' },
  { column: 'emailId', label: 'E-mail', type: 'email' },
  { column: 'mobileNo', label: 'Mobile number', type: 'tel' },
];

/** Fields with a list of values. `userTypes` names who has them: P sales person, C customer, S supplier, E employee. */
const lookups: { column: Column; label: string; userTypes: string; isOptional?: boolean }[] = [
  { column: 'profileId', label: 'Profile', userTypes: 'PCSE' },
  { column: 'siteCode', label: 'Site', userTypes: 'PCSE' },
  { column: 'entityCode', label: 'Record', userTypes: 'PCSE' },
  { column: 'deptCode', label: 'Department', userTypes: 'E', isOptional: true },
  { column: 'grade', label: 'Grade', userTypes: 'PE', isOptional: true },
];

const emptyForm: InvitationForm = {
  userType: 'P',
  firstName: '',
  middleName: '',
  lastName: '',
  emailId: '',
  mobileNo: '',
  accessType: '',
  profileId: '',
  siteCode: '',
  entityCode: '',
  deptCode: '',
  grade: '',
};

/** The entered values of a new invitation, with the names of the records that were looked up. */
interface Entered {
  model: InvitationForm;
  names: Partial<Record<Column, string>>;
}

/** An invitation with its actions, or the form of a new one. */
@Component({
  selector: 'user-invite-detail',
  imports: [IconComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './invite-detail.html',
  styleUrl: './invite-detail.css',
})
export class UserInviteDetailComponent implements OnInit {
  /** The invitation to show; null for the form of a new one. */
  readonly inviteUser = input<Invitation | null>(null);
  /** The access types that are offered. */
  readonly UserLicence = input<UserLicence[]>([]);
  /** Reports a change on the server. */
  readonly updated = output<void>();
  readonly close = output<void>();

  protected readonly model = signal<InvitationForm>(emptyForm);
  /** The chosen access type, or the first one until the user has chosen. */
  protected readonly accessType = computed(
    () => this.model().accessType || (this.UserLicence()[0]?.User_Lic_Type ?? ''),
  );
  /** Names of the records that were looked up, by column. */
  protected readonly names = signal<Partial<Record<Column, string>>>({});
  protected readonly faults = signal<Partial<Record<Column, string>>>({});
  protected readonly saving = new Attempt();
  private readonly isChanged = signal(false);

  protected readonly userTypeOpt = userTypeOpt;
  protected readonly texts = texts;
  protected readonly lookups = computed(() =>
    lookups.filter(({ userTypes }) => userTypes.includes(this.model().userType)),
  );
  protected readonly arrow = mdiChevronRight;
  private readonly userTypeOption = computed(() => userTypeOpt.find(({ value }) => value === this.model().userType)!);
  private readonly service = inject(UserInvitationService);
  private readonly dialogs = inject(AlertDialogService);
  private readonly work = new FormWork<Entered>('user-invitation');

  /** Labels and values of an existing invitation. */
  protected readonly facts = computed(() => {
    const invitation = this.inviteUser();
    if (!invitation) return [];
    const licence = this.UserLicence().find(({ User_Lic_Type }) => User_Lic_Type === invitation.accessType);
    const rows: [string, string | undefined][] = [
      ['Invited as', userTypeOpt.find(({ value }) => value === invitation.userType)?.text],
      ['Access', licence?.User_Lic_Descr ?? invitation.accessType],
      ['E-mail', invitation.emailId],
      ['Mobile number', invitation.mobileNo],
      ...lookups.map(({ column, label }): [string, string] => [label, invitation.names[column] ?? invitation[column]]),
      ['User code', invitation.userCode],
      ['Last sent', invitation.sentOn],
    ];
    return rows.filter(([, text]) => text);
  });

  constructor() {
    effect(() => {
      const entered = { model: this.model(), names: this.names() };
      if (this.isUnsaved()) this.work.keep(entered);
    });
    inject(DestroyRef).onDestroy(() => this.work.end());
  }
  ngOnInit(): void {
    if (!this.inviteUser()) void this.resume();
  }
  /** Shows what the user had entered before the app or the session ended. */
  private async resume(): Promise<void> {
    const entered = await this.work.find();
    if (!entered) return;
    this.model.set(entered.model);
    this.names.set(entered.names);
    this.isChanged.set(true);
  }

  isUnsaved = (): boolean => !this.inviteUser() && this.isChanged();

  protected enter(column: Column, value: string): void {
    this.isChanged.set(true);
    this.model.update((model) => ({ ...model, [column]: value }));
    this.faults.update((faults) => ({ ...faults, [column]: '' }));
  }

  /** Changes the kind of user. Record, department and grade belong to one kind, and are emptied. */
  protected chooseType(userType: string): void {
    this.enter('userType', userType);
    for (const column of ['entityCode', 'deptCode', 'grade'] as const) this.setLookedUp(column, '', '');
  }
  /** Enters the key of a record that was looked up, and shows its name. */
  private setLookedUp(column: Column, key: string, name: string): void {
    this.enter(column, key);
    this.names.update((names) => ({ ...names, [column]: name }));
  }

  /** Lets the user choose from the list of values of a column. */
  protected async openPopHelp(column: Column): Promise<void> {
    const { dataModel: object } = this.userTypeOption();
    const title = lookups.find((one) => one.column === column)!.label;
    const answer = await openLookup({ object, field: column, title, values: { ...this.model() } });
    // The list belongs to a kind of user, which may have been changed while the look-up was open.
    if (answer?.keys[0] && this.userTypeOption().dataModel === object)
      this.setLookedUp(column, answer.keys[0], answer.value);
  }

  private findFaults(): Partial<Record<Column, string>> {
    const model = this.model();
    const faults: Partial<Record<Column, string>> = {};
    for (const { column, label, isOptional } of [...texts, ...this.lookups()])
      if (!isOptional && !model[column].trim()) faults[column] = `Please fill in "${label}".`;
    if (!faults.emailId && !isEmailAddress(model.emailId)) faults.emailId = 'This is not an e-mail address.';
    if (!faults.mobileNo && !mobilePattern.test(model.mobileNo.replace(/[\s-]/g, '')))
      faults.mobileNo = 'A mobile number has ten digits and begins with 6, 7, 8 or 9.';
    return faults;
  }

  protected async addNewInviteUser(): Promise<void> {
    const faults = this.findFaults();
    this.faults.set(faults);
    if (Object.keys(faults).length) return;
    const entered = Object.entries(this.model()).map(([column, value]: [string, string]) => [column, value.trim()]);
    const form = Object.fromEntries(entered) as InvitationForm;
    Object.assign(form, { mobileNo: form.mobileNo.replace(/[\s-]/g, ''), accessType: this.accessType() });
    await this.save(() => this.service.addInvitation(form, this.work.reference));
  }

  protected cancleNewInviteUser(): void {
    this.close.emit();
  }

  protected deleteInviteUser(): Promise<void> {
    return this.setStatus('C');
  }
  protected reInviteUser(): Promise<void> {
    return this.setStatus('P');
  }
  /** Status C withdraws the invitation, and P sends it again. */
  private setStatus(status: InvitationStatus): Promise<void> {
    return this.save(() =>
      this.service.updateInviteStatus(this.inviteUser()!.code, status, this.work.reference + status),
    );
  }

  /** Saves a change, and closes the invitation when the server has accepted it. */
  private async save(send: () => Promise<string>): Promise<void> {
    await this.saving.run(async () => {
      const sentence = await send();
      if (sentence) this.dialogs.alert('Invitation', sentence);
      this.isChanged.set(false);
      this.updated.emit();
      this.close.emit();
    });
    // The user may have scrolled the message in the form out of view. He sees the dialog in any case.
    if (this.saving.failure()) this.dialogs.alert('Error', this.saving.failure());
  }

  protected setPassword(): void {
    const { code, userCode, firstName, middleName, lastName } = this.inviteUser()!;
    const compData: NewPasswordData = { code, userCode, firstName, middleName, lastName };
    const overlay = openOverlay(NewPasswordComponent, {
      title: 'New Password',
      inputs: { pluginMetadata: new ConfigMap([['compData', compData]]) },
      outputs: { selected: () => overlay.close() },
      isForm: true,
    });
  }
}
