import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  input,
  output,
  signal,
  viewChild,
} from '@angular/core';
import { parseDate } from '../../../base/index.ts';
import { familyDocuments, type FamilyForm, type FamilyMember } from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { FormWork, StoredWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { applDateFormat, page } from '../../core/page.ts';
import { unreadable } from '../../core/server.ts';
import { DynamicFormBuilderComponent } from '../../kit/forms/dynamic-form.ts';
import type { FormField } from '../../kit/forms/form-field.ts';
import { DoctorService } from './doctor-service.ts';

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789';
/** A random id that ties documents to a record that the server doesn't have yet. */
const makeUniqueId = (length: number): string =>
  [...crypto.getRandomValues(new Uint8Array(length))].map((number) => letters[number % letters.length]).join('');

const optionsOf = (...keys: string[]) => keys.map((key) => ({ key }));

/** The form of a new member of the patient's family, with documents. */
@Component({
  selector: 'patient-family',
  imports: [DynamicFormBuilderComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      max-width: 640px;
      margin: 0 auto;
      padding: var(--space-4) var(--space-3);
    }
    p {
      margin: 0 0 var(--space-3);
      color: var(--ink-soft);
    }
    h3 {
      font-size: var(--text-m);
    }
    #attachment:not(:empty) {
      margin-bottom: var(--space-4);
    }
  `,
  template: `
    @if (doctorAppoitmentStatus()) {
      <p>{{ doctorAppoitmentStatus() }}</p>
    }
    <h3 [hidden]="!hasDocuments()">Documents</h3>
    <div #documents id="attachment"></div>
    <dynamic-form-builder
      buttonLabel="Add"
      [hidden]="!isShown()"
      [fields]="getFields"
      [errorFlag]="errorFlag()"
      [work]="work"
      (onSubmit)="onSubmit($any($event))"
    />
    <qv-message [loading]="saving.isRunning()" [failure]="saving.failure()" />
  `,
})
export class PatientFamilyComponent {
  /** Names the appointment for which the member is added. */
  readonly doctorAppoitmentStatus = input('');
  /** Emits the new member after the server has saved him. */
  readonly patientStatus = output<FamilyMember>();

  protected readonly getFields: FormField[] = [
    { name: 'NAME', type: 'text', label: 'Name' },
    {
      name: 'RELATION',
      type: 'dropdown',
      label: 'Relation',
      options: optionsOf('Daughter', 'Son', 'Spouse', 'Parent', 'Other'),
    },
    { name: 'GENDER', type: 'dropdown', label: 'Gender', options: optionsOf('Female', 'Male', 'Other') },
    {
      name: 'BIRTH_DATE',
      type: 'date',
      label: 'Date of birth',
      findFault: (text) =>
        parseDate(text, applDateFormat()) > new Date() ? 'The date of birth lies in the future.' : undefined,
    },
  ];
  /** Keeps the entered values in the form until the server has accepted them. */
  protected readonly errorFlag = signal(false);
  protected readonly saving = new Attempt();
  protected readonly hasDocuments = signal(false);
  /** Whether the form shows. It waits for the documents above it, which would move it away from the finger. */
  protected readonly isShown = signal(false);
  private readonly documents = viewChild.required<ElementRef<HTMLElement>>('documents');
  private readonly service = inject(DoctorService);
  protected readonly work = new FormWork('patient-family');
  private readonly refIdWork = new StoredWork<string>('patient-family-documents');
  /**
   * The documents are stored under this id, because the member gets his number only when he is saved. The device keeps
   * it from the start, so that they still belong to him when the app has ended before.
   */
  private readonly refId = this.findRefId();
  /** Whether documents may have been added before the app ended. */
  private mayHaveDocuments = false;

  constructor() {
    afterNextRender(() => void this.showDocuments());
    inject(DestroyRef).onDestroy(() => this.refIdWork.end());
  }

  private async findRefId(): Promise<string> {
    const earlierId = await this.refIdWork.find();
    this.mayHaveDocuments = earlierId !== null;
    const refId = earlierId ?? makeUniqueId(10);
    this.refIdWork.keep(refId);
    return refId;
  }
  private async showDocuments(): Promise<void> {
    const { objName, refSeries } = familyDocuments;
    const refId = await this.refId;
    this.isShown.set(true);
    const documents = page.addAttachment(objName, refSeries, refId, this.mayHaveDocuments);
    if (documents) this.documents().nativeElement.append(documents);
    this.hasDocuments.set(Boolean(documents));
  }

  protected async onSubmit(entered: Omit<FamilyForm, 'REF_ID'>): Promise<void> {
    this.errorFlag.set(true);
    await this.saving.run(async () => {
      const member = { ...entered, REF_ID: await this.refId };
      const { PATIENT_REF_NO } = await this.service.addFamilyMember(member, this.work.reference);
      if (!PATIENT_REF_NO) throw unreadable();
      this.patientStatus.emit({ PATIENT_REF_NO, REL_NAME: `${entered.RELATION}: ${entered.NAME}` });
    });
  }
}
