import type { PophelpAnswer } from '../../contract/index.ts';
import {
  ListField,
  LookupField,
  NumberField,
  VeltoDateBox,
  VeltoTextBox,
  type FieldHost,
  type InputField,
} from '../../widgets/index.ts';

/** What a report asks the user for. */
export interface Parameter {
  name: string;
  label: string;
  kind: 'text' | 'number' | 'date' | 'list' | 'lookup';
  required?: boolean;
  readOnly?: boolean;
  precision?: number;
  /** Code and text. */
  options?: readonly (readonly [code: string, text: string])[];
  /** Several values may be chosen. */
  isMultiple?: boolean;
  /** The records of its look-up. */
  list?(): Promise<PophelpAnswer>;
}

export function createParameterInput(parameter: Parameter, fieldId: string, host: FieldHost): InputField {
  const { label, kind, required, readOnly, precision, options = [], isMultiple, list } = parameter;
  const settings = { fieldId, host, label, required, readOnly };
  const separator = isMultiple ? ',' : undefined;
  if (kind === 'date') return new VeltoDateBox(settings);
  if (kind === 'number') return new NumberField({ ...settings, precision });
  if (kind === 'lookup') return new LookupField({ ...settings, separator, list });
  if (kind === 'list') {
    // Who need not choose can take his choice back.
    const none = required ? [] : [['', ''] as const];
    return new ListField({ ...settings, options: [...none, ...options.map(([code, text]) => [text, code] as const)] });
  }
  return new VeltoTextBox({ ...settings, separator });
}
