import { getDefaultDisplayName, VeltoConstants } from '../../base/index.ts';
import { writeFieldId, type DataType, type EditStyle, type FormField } from '../../contract/index.ts';
import {
  ListField,
  LookupField,
  NumberField,
  RatingField,
  ScanTextBox,
  VeltoCheckBox,
  VeltoDateBox,
  VeltoTextBox,
  type FieldHost,
  type InputField,
  type TextSettings,
} from '../../widgets/index.ts';
import type { EditorSession } from '../core/session.ts';
import { addFieldAction, getFieldAction } from './field-actions.ts';
import { lookupOf } from './lookups.ts';

/** What fields stand in: the page of a form's row, or a line of a list. */
export interface RowOwner {
  readonly session: EditorSession;
  readonly formNo: number;
  readonly domId: number;
  /** Keeps the values. */
  readonly host: FieldHost;
  /** Brings one of its fields into view. */
  reveal(input: InputField): void;
}

export const labelOf = ({ label, name }: FormField): string => label || getDefaultDisplayName(name);

type Make = (settings: TextSettings, field: FormField, owner: RowOwner) => InputField;

const date: Make = (settings) => new VeltoDateBox(settings);
const dateAndTime: Make = (settings) => new VeltoDateBox({ ...settings, format: VeltoConstants.applDateTimeFormat });
const number: Make = (settings, { precision }) => new NumberField({ ...settings, precision });

/** Text, with whatever the field's lookup or format adds to it. */
const text: Make = (settings, field, owner) => {
  const definition = owner.session.details.pophelps.get(field.name);
  if (definition) return new LookupField({ ...settings, ...lookupOf(owner, field, definition) });
  const action = getFieldAction(field.format);
  const box = new VeltoTextBox({ ...settings, kind: action?.kind });
  if (action) addFieldAction(box, action);
  return box;
};

const byType: Partial<Record<DataType, Make>> = { number, decimal: number, date, datetime: dateAndTime };

/** A style that is missing here is edited as its type of data, and what has none as text. */
const byStyle: Partial<Record<EditStyle, Make>> = {
  textarea: (settings) => new VeltoTextBox({ ...settings, multiline: true }),
  checkbox: (settings) => new VeltoCheckBox({ ...settings, kind: 'device' }),
  date,
  datetime: dateAndTime,
  multi: (settings, field, owner) => text({ ...settings, separator: ',' }, field, owner),
  rating: (settings) => new RatingField(settings),
  scan: (settings) => new ScanTextBox(settings),
};

const list: Make = (settings, { options }) =>
  new ListField({ ...settings, options: new Map([...options!].map(([code, shown]) => [shown, code])) });

/** The input that a field's style, type of data and lookup call for, with the value that its row has. */
export function createInput(owner: RowOwner, field: FormField): InputField {
  const { session, formNo, domId, host } = owner;
  const readOnly = field.readOnly || session.isReadOnly;
  const settings: TextSettings = {
    fieldId: writeFieldId({ formNo, domId, name: field.name }),
    host,
    label: labelOf(field),
    required: field.required && !readOnly,
    readOnly,
    textCase: field.textCase as TextSettings['textCase'],
    maxLength: field.limit || undefined,
  };
  const make = field.options ? list : (byStyle[field.editStyle] ?? byType[field.dataType] ?? text);
  return make(settings, field, owner);
}
