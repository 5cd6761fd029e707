import { getDefaultDisplayName, VeltoConstants } from '../../base/index.ts';
import { writeFieldId, type DataType, type EditStyle, type FormField } from '../../contract/index.ts';
import {
  AnswerOptionsInput,
  failureNote,
  findFormat,
  FormatInput,
  InputListWidget,
  ListField,
  LookupField,
  NumberField,
  NumberIncrementerBox,
  RatingField,
  ScanTextBox,
  VeltoCheckBox,
  VeltoCustomWidgetPanel,
  VeltoDateBox,
  VeltoTextBox,
  VeltoTimeBox,
  type FieldHost,
  type InputField,
  type TextSettings,
} from '../../widgets/index.ts';
import { loadOptions } from '../../objects/index.ts';
import type { OpenTransaction } from '../transaction/index.ts';
import { ArgumentField } from './argument-field.ts';
import { AttachmentField } from './attachment-field.ts';
import { DocumentField } from './document-field.ts';
import { addFieldAction, getFieldAction } from './field-actions.ts';
import { addFieldPicture } from './field-picture.ts';
import { VeltoMultiLayoutWidget } from './parts-field.ts';
import { LinkField } from './link-field.ts';
import { lookupOf } from './lookups.ts';
import { RouteField } from './route-field.ts';
import { SwitchesField } from './switches-field.ts';
import { createWeighField } from './weigh-field.ts';

/** The owner of a row's fields: the page of a form's row, or a line of a list. */
export interface RowOwner {
  readonly transaction: OpenTransaction;
  readonly formNo: number;
  /** Number of the row in its form. */
  readonly domId: number;
  /** Reads and writes the values of the fields. */
  readonly host: FieldHost;
  /** Whether the fields stand in a table, whose header has their labels. */
  readonly isInTable?: boolean;
  /** Brings one of its fields into view. */
  reveal(input: InputField): void;
  /** Moves the focus from a field to another row after Enter. Returns false if Enter leads to the row's next field. */
  focusNextRow?(field: FormField): boolean;
}

export const labelOf = ({ label, name }: FormField): string => label || getDefaultDisplayName(name);

/** Longest answer, in characters, if the field has no limit of its own. */
const longestAnswer = 4000;

type InputFactory = (settings: TextSettings, field: FormField, owner: RowOwner) => InputField;

const date: InputFactory = (settings) => new VeltoDateBox(settings);
const dateAndTime: InputFactory = (settings) =>
  new VeltoDateBox({ ...settings, format: VeltoConstants.applDateTimeFormat });
const number: InputFactory = (settings, { precision }) => new NumberField({ ...settings, precision });

/** A text field, with a lookup or an action if the field has one. */
const text: InputFactory = (settings, field, owner) => {
  const definition = owner.transaction.details.pophelps.get(field.name);
  if (definition) {
    const box = new LookupField({ ...settings, ...lookupOf(owner, field, definition) });
    // Employees are shown with their picture, even if the lookup names none.
    const pictureObject = definition.thumbObj || (field.name.startsWith('employee') && 'employee');
    if (pictureObject) addFieldPicture(box, owner, pictureObject);
    return box;
  }
  const action = getFieldAction(field);
  if (action && settings.readOnly) return new LinkField({ ...settings, action });
  const box = new VeltoTextBox({ ...settings, kind: action?.kind });
  if (action) addFieldAction(box, action);
  return box;
};

const byType: Partial<Record<DataType, InputFactory>> = { number, decimal: number, date, datetime: dateAndTime };

/**
 * Inputs by edit style. Fields of other styles get an input by their type of data, or else a text field. Some styles
 * read a setting from `format`: "steps" the number of pieces in a pack, "weigh" the code of the weighing machine.
 */
const byStyle: Partial<Record<EditStyle, InputFactory>> = {
  textarea: (settings) => new VeltoTextBox({ ...settings, multiline: true }),
  checkbox: (settings) => new VeltoCheckBox(settings),
  date,
  datetime: dateAndTime,
  multi: (settings, field, owner) => {
    const several = { ...settings, separator: ',' };
    // Each picked date joins a list below the box.
    return field.dataType === 'date' ? new VeltoDateBox(several) : text(several, field, owner);
  },
  rating: (settings) => new RatingField(settings),
  scan: (settings) => new ScanTextBox(settings),
  attach: (settings, _, { transaction, isInTable }) =>
    new AttachmentField({ ...settings, transaction, isCell: isInTable }),
  time: (settings) => new VeltoTimeBox(settings),
  steps: (settings, { format, name }, { host }) => {
    // The row may have a column with the number of pieces in a pack.
    const pack = host.getValue(settings.fieldId.slice(0, -name.length) + 'item_integral_qty');
    return new NumberIncrementerBox({ ...settings, integralQuantity: pack || format });
  },
  weigh: (settings, { format, precision }, { transaction }) =>
    createWeighField({ ...settings, precision }, format, transaction),
  tokens: (settings, { options }) => {
    // A comma would end the text.
    const texts = Array.from(options ?? [], ([code, shown]) => `${shown} - ${code}`.replaceAll(',', ' '));
    return new InputListWidget({ ...settings, separator: ',', suggestions: texts });
  },
  answers: (settings, { format, limit }) =>
    new AnswerOptionsInput({ ...settings, maxLength: limit || longestAnswer, single: format === 'single' }),
  table: (settings) => new VeltoCustomWidgetPanel(settings),
  route: (settings) => new RouteField(settings),
  document: (settings, _, { transaction }) => new DocumentField(settings, transaction),
  switches: (settings, { options }) => new SwitchesField({ ...settings, questions: options ?? new Map() }),
  layout: (settings, { options }) => new VeltoMultiLayoutWidget({ ...settings, parts: options ?? new Map() }),
  argument: (settings, field, owner) => {
    const { textCase } = settings;
    const createPart = (part: TextSettings) => text({ ...part, textCase }, field, owner);
    return new ArgumentField({ ...settings, types: field.options ?? new Map(), createPart });
  },
};
/** Edit styles whose options are not a list to choose from. */
const stylesWithOptions: EditStyle[] = ['tokens', 'layout', 'switches', 'argument'];

/** Inputs for the formats that are built in. Other formats are registered by the features that draw them. */
const byFormat: Record<string, InputFactory> = {
  '[datetime]': (settings) =>
    new VeltoDateBox({ ...settings, format: VeltoConstants.applDateTimeFormat, minuteStep: 5 }),
  multiInput: byStyle.multi!,
  '[multiInput]': byStyle.multi!,
};
/** Whether the field has several texts as its value. Enter ends one of them. */
export const hasSeveralValues = ({ editStyle, format }: FormField): boolean =>
  editStyle === 'multi' || byFormat[format] === byStyle.multi;

const optionsOf = ({ options }: FormField) => Array.from(options ?? [], ([code, shown]) => [shown, code] as const);

const list: InputFactory = (settings, field) => {
  if (field.options) return new ListField({ ...settings, options: optionsOf(field) });
  // The options could not be loaded with the form. Until they are there, the field shows the code that it has.
  const value = settings.host.getValue(settings.fieldId);
  const box = new ListField({ ...settings, options: value ? [[value, value]] : [] });
  let note: HTMLElement | undefined;
  const load = async () => {
    note?.remove();
    try {
      await loadOptions(field);
      box.setOptions(optionsOf(field));
    } catch (error) {
      note = failureNote('This list could not be loaded.', error, load);
      note.classList.add('answer-note-short');
      box.element.append(note);
    }
  };
  void load();
  return box;
};

/** Whether a field holds the key of a record that the server has. The server would not take another key for it. */
const isSavedKey = ({ formNo, transaction }: RowOwner, { name }: FormField) =>
  formNo === 1 && transaction.isInDatabase && transaction.details.getKeyColumns(1).includes(name);

/** The input that a field's style, type of data and lookup call for, with the value that its row has. */
export function createInput(owner: RowOwner, field: FormField): InputField {
  const { transaction, formNo, domId, host } = owner;
  const isFixed = field.readOnly || isSavedKey(owner, field);
  const readOnly = isFixed || transaction.isReadOnly;
  const settings: TextSettings = {
    fieldId: writeFieldId({ formNo, domId, name: field.name }),
    host,
    label: owner.isInTable ? undefined : labelOf(field),
    required: field.required && !readOnly,
    readOnly,
    textCase: field.textCase as TextSettings['textCase'],
    maxLength: field.limit || undefined,
  };
  const load = findFormat(field);
  if (load) return new FormatInput({ ...settings, field, load });
  const make =
    byFormat[field.format] ??
    ((field.options || field.optionList) && !stylesWithOptions.includes(field.editStyle)
      ? list
      : (byStyle[field.editStyle] ?? byType[field.dataType] ?? text));
  const input = make(settings, field, owner);
  // Tab leads through what can be filled in, as Enter does; long texts are scrolled by keys.
  if (isFixed && !transaction.isReadOnly && input.control instanceof HTMLInputElement) input.control.tabIndex = -1;
  return input;
}
