import {
  ListField,
  LookupField,
  NumberField,
  VeltoDateBox,
  VeltoTextBox,
  type FieldHost,
  type InputField,
  type LookupSettings,
} from '../../widgets/index.ts';

/** A value that a report asks the user for: a filter in a dashboard, or a parameter of a report that becomes a PDF. */
export interface Parameter extends Pick<LookupSettings, 'definition' | 'query' | 'list' | 'isListSearched'> {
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
}

export function createParameterInput(parameter: Parameter, fieldId: string, host: FieldHost): InputField {
  const { label, kind, required, readOnly, precision, options = [], isMultiple } = parameter;
  const { definition, query, list, isListSearched } = parameter;
  const settings = { fieldId, host, label, required, readOnly };
  const separator = isMultiple ? ',' : undefined;
  if (kind === 'date') return new VeltoDateBox(settings);
  if (kind === 'number') return new NumberField({ ...settings, precision });
  const lookup = { definition, query, list, isListSearched, isAlwaysLookedUp: true };
  if (kind === 'lookup') return new LookupField({ ...settings, ...lookup, separator });
  if (kind === 'list') {
    // With the empty option the user can undo an optional choice.
    const emptyOptions = required ? [] : [['', ''] as const];
    return new ListField({
      ...settings,
      options: [...emptyOptions, ...options.map(([code, text]) => [text, code] as const)],
    });
  }
  return new VeltoTextBox({ ...settings, separator });
}
