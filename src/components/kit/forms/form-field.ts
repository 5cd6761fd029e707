import type { ValidatorFn } from '@angular/forms';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { DisplayMetadata } from '../suggestions.ts';

export interface FieldOption {
  key: string;
  /** Text in a drop-down or beside a box. Without it the key shows. */
  label?: string;
  /** Whether a box is ticked at first. */
  value?: unknown;
}

/** A field of a form, as its page describes it. */
export interface FormField {
  /** Names the field in the form's value. */
  name: string;
  /** A kind of `field-builder`, or a kind of text: "text", "email", "number", "tel", "password". */
  type: string;
  label?: string;
  /** First value of the field; for a file, the address of its picture. */
  value?: unknown;
  /** Says what is wrong with an entered value. Without a text, the value is right. */
  findFault?(value: string): string | undefined;
  options?: FieldOption[];
  /** The first option is chosen from the start. */
  defaultVal?: unknown;
  /** Choices of a drop-down that is searched by typing. */
  dataArray?: FieldOption[];
  /** Source of an auto-search field, as for `qv-autosuggest`. */
  dataSource?: Record<string, unknown>[] | string;
  displayMetadata?: DisplayMetadata;
  isPophelp?: boolean;
  /** Takes the files that were chosen or dropped. */
  onUpload?(files: FileList): void;
}

/** Reports an error for an empty field or an unreadable entry, so that the form cannot be submitted. */
const required: ValidatorFn = (control) =>
  String(control.value ?? '').trim() ? Validators.required(control) : { required: true };

const emailPattern = /^[\w+-]+(\.[\w+-]+)*@[a-z\d-]+(\.[a-z\d-]+)*\.[a-z]{2,}$/i;
export const isEmailAddress = (text: string): boolean => emailPattern.test(text.trim());

/** Reports what the field itself finds wrong with its value. */
const checkValue =
  ({ findFault }: Pick<FormField, 'findFault'>): ValidatorFn =>
  (control) => {
    const fault = control.value ? findFault?.(String(control.value)) : undefined;
    return fault ? { fault } : null;
  };

/** Creates a control for each field, and a group of controls for boxes. All fields but boxes must be filled in. */
export function createForm(fields: readonly FormField[]): FormGroup {
  const controls = fields.map(({ name, type, value, options = [], ...field }) => [
    name,
    type === 'checkbox'
      ? new FormGroup(Object.fromEntries(options.map((option) => [option.key, new FormControl(option.value)])))
      : new FormControl(value || '', [required, checkValue(field)]),
  ]);
  return new FormGroup(Object.fromEntries(controls) as FormGroup['controls']);
}
