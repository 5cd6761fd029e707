/*
 * Builds the three forms of the follow-up overlay on one shared form component. Each outer form
 * supplies its field descriptions and passes the save state down; the shared form draws the
 * fields, the Cancel button and the progress or failure of the save. Submitted values travel back
 * up as a plain record, which the outer form completes with the object, and for messages also the
 * line, before it emits done. Nothing is sent from here: the opener saves, and reports back
 * through the state.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { followUpEvents, type EmailFormat, type FollowUpAction, type SmsFormat } from '../../../contract/index.ts';
import type { FormWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import { DynamicFormBuilderComponent } from '../../kit/forms/dynamic-form.ts';
import { isEmailAddress, type FormField } from '../../kit/forms/form-field.ts';

/** Receivers of a mail are separated by a comma or a semicolon. */
const findWrongReceiver = (receivers: string): string | undefined => {
  const wrong = receivers.split(/[,;]/).find((receiver) => !isEmailAddress(receiver));
  // Compared with undefined because a faulty piece can be an empty text, as after a trailing
  // comma, and a plain truth test would let that pass.
  return wrong === undefined ? undefined : `"${wrong.trim()}" is not an e-mail address.`;
};

/** The state of a form's save. */
export interface SaveState {
  /**
   * While this is true the form shows that it is loading, and the opener ignores a further save.
   */
  isSaving: boolean;
  /** The error message of a failed save. */
  failure: string;
  /** True after a failed save: everything stays as it was entered. */
  wasRefused: boolean;
  /** The entered values, with the reference of their save. */
  work: FormWork | null;
}
/**
 * Shared as the default of every form here, so it must not be changed in place; the opener spreads
 * it into a new object.
 */
export const noSave: SaveState = { isSaving: false, failure: '', wasRefused: false, work: null };

/** The fields of a form, with the error message of its save. */
@Component({
  selector: 'follow-up-form',
  imports: [DynamicFormBuilderComponent, MessageComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: block;
      padding: var(--space-3);
    }
    /* Beside the button that saves */
    .qv-follow-cancel {
      display: block;
      min-height: 44px;
      margin-top: -44px;
      padding: 0 var(--space-4);
      border: 0;
      color: var(--mat-sys-primary);
      background: none;
    }
  `,
  template: `
    <dynamic-form-builder
      buttonLabel="Save"
      [fields]="fields()"
      [errorFlag]="state().wasRefused"
      [work]="state().work"
      (onSubmit)="done.emit($any($event))"
    />
    <button type="button" class="qv-follow-cancel" (click)="cancel.emit()">Cancel</button>
    <qv-message [loading]="state().isSaving" [failure]="state().failure" />
  `,
})
export class FollowUpFormComponent {
  /**
   * The name of a field is also the key under which the outer form reads its value, so the two
   * must be renamed together.
   */
  readonly fields = input.required<FormField[]>();
  readonly state = input(noSave);
  readonly cancel = output<void>();
  /**
   * Carries the values as the form builder submits them; the outer form turns them into its own
   * type.
   */
  readonly done = output<Record<string, string>>();
}

/**
 * The key is what is stored as EVENT, and the label is what the user reads: A is shown as "Added".
 */
const options = Object.entries(followUpEvents).map(([key, label]) => ({ key, label }));

/** The form of a new action line. */
@Component({
  selector: 'add-actions',
  imports: [FollowUpFormComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<follow-up-form [fields]="fields()" [state]="state()" (cancel)="cancel.emit()" (done)="finish($event)" />`,
})
export class AddActionsComponent {
  /** The object whose records the action follows. */
  readonly objNameOnSrch = input.required<string>();
  readonly viewModeStr = input('Add');
  readonly detailsOnView = input<FollowUpAction | null>(null);
  /** Number that is proposed for the new line. */
  readonly maxValue = input(1);
  /**
   * Passed through unchanged, so the outer form holds no save state of its own.
   */
  readonly state = input(noSave);
  readonly cancel = output<void>();
  readonly done = output<FollowUpAction>();

  /**
   * Computed because the proposed line comes from an input, which has no value yet while the class
   * is being constructed.
   */
  protected readonly fields = computed<FormField[]>(() => [
    { name: 'LINE_NO', type: 'number', label: 'Line', value: String(this.maxValue()) },
    { name: 'DESCR', type: 'text', label: 'What to do' },
    { name: 'EVENT', type: 'dropdown', label: 'When the record is', options, defaultVal: true },
  ]);
  /**
   * A field that is missing from the record becomes an empty text, so the emitted action has no
   * undefined parts.
   */
  protected finish({ LINE_NO = '', DESCR = '', EVENT = '' }: Record<string, string>): void {
    // The object comes from the opener and not from a field, so the user cannot move the action to
    // another object. The line is made text even if the number field delivers a number.
    this.done.emit({ OBJ_NAME: this.objNameOnSrch(), LINE_NO: String(LINE_NO), DESCR, EVENT });
  }
}

/**
 * One description is used by both message forms, so a change here affects the two of them.
 */
const codeField: FormField = { name: 'FORMAT_CODE', type: 'text', label: 'Code of the format' };

/** The form of an e-mail that an action sends. */
@Component({
  selector: 'app-email-format',
  imports: [FollowUpFormComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<follow-up-form [fields]="fields" [state]="state()" (cancel)="cancel.emit()" (done)="finish($event)" />`,
})
export class EmailFormatComponent {
  /**
   * Required, because a message belongs to an existing action, whose object and line are read when
   * the form is submitted.
   */
  readonly detailsOfFeed = input.required<FollowUpAction>();
  readonly state = input(noSave);
  readonly cancel = output<void>();
  readonly done = output<EmailFormat>();

  /**
   * Needs no computed, unlike the fields of a new action, since nothing in it depends on an input.
   */
  protected readonly fields: FormField[] = [
    codeField,
    { name: 'SEND_TO', type: 'email', label: 'To', findFault: findWrongReceiver },
    { name: 'SUBJECT', type: 'text', label: 'Subject' },
    { name: 'BODY', type: 'textarea', label: 'Text' },
  ];
  protected finish({ FORMAT_CODE = '', SEND_TO = '', SUBJECT = '', BODY = '' }: Record<string, string>): void {
    // These two tie the format to its action. They are not shown in the form and are taken over as
    // they are.
    const { OBJ_NAME, LINE_NO } = this.detailsOfFeed();
    this.done.emit({ FORMAT_CODE, OBJ_NAME, LINE_NO, SEND_TO, SUBJECT, BODY });
  }
}

/** The form of a text message that an action sends. */
@Component({
  selector: 'app-sms-format',
  imports: [FollowUpFormComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `<follow-up-form [fields]="fields" [state]="state()" (cancel)="cancel.emit()" (done)="finish($event)" />`,
})
export class SmsFormatComponent {
  readonly detailsOfFeed = input.required<FollowUpAction>();
  readonly state = input(noSave);
  readonly cancel = output<void>();
  readonly done = output<SmsFormat>();

  /**
   * The receiver has no fault finder of its own here, unlike the one of an e-mail.
   */
  protected readonly fields: FormField[] = [
    codeField,
    { name: 'SEND_TO', type: 'tel', label: 'To' },
    { name: 'MESSAGE', type: 'textarea', label: 'Text' },
  ];
  protected finish({ FORMAT_CODE = '', SEND_TO = '', MESSAGE = '' }: Record<string, string>): void {
    // As with the e-mail, the action supplies the object and line, and the form supplies the rest.
    const { OBJ_NAME, LINE_NO } = this.detailsOfFeed();
    this.done.emit({ FORMAT_CODE, OBJ_NAME, LINE_NO, SEND_TO, MESSAGE });
  }
}
