import type { ValidatorFn } from '@angular/forms';
import { FormControl, FormGroup, Validators } from '@angular/forms';
import type { DisplayMetadata } from '../suggestions.ts';

export interface FieldOption {
  key: string;
  /** Shows in a drop-down and beside a box; the key where there is none. */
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
  /** What the field begins with; for a file, the address of its picture. */
  value?: unknown;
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

/** What the user has not filled in, or not with something that can be read, keeps the form back. */
const required: ValidatorFn = (control) =>
  String(control.value ?? '').trim() ? Validators.required(control) : { required: true };

/** One control for each field, and a group of them for boxes. All but these must be filled in. */
export function createForm(fields: readonly FormField[]): FormGroup {
  const controls = fields.map(({ name, type, value, options = [] }) => [
    name,
    type === 'checkbox'
      ? new FormGroup(Object.fromEntries(options.map((option) => [option.key, new FormControl(option.value)])))
      : new FormControl(value || '', required),
  ]);
  return new FormGroup(Object.fromEntries(controls) as FormGroup['controls']);
}
