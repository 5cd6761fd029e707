import { writeTransaction, type PophelpMetadata, type PophelpRow } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { cacheKey, type ObjDetails } from '../../objects/index.ts';
import {
  autoSearchPath,
  FieldValues,
  getMVPopUpXmlString,
  ListField,
  LookupField,
  NumberField,
  VeltoDateBox,
  VeltoTextBox,
  type InputField,
  type LookupSettings,
} from '../../widgets/index.ts';
import { mainForm } from '../model/scope.ts';
import type { TypedNames } from './typed-names.ts';

/** Settings for the lookup of a column's values. The request contains an empty row, as no record is open. */
function lookupOf({ objName }: ObjDetails, fieldName: string, definition: PophelpMetadata): Partial<LookupSettings> {
  const paramXml = writeTransaction({ rows: [{ formNo: mainForm, domId: 1, dbId: '', values: {} }] });
  const request = { objName, formNo: mainForm, fieldName, paramXml, sqlInput: definition.sqlInput, objType: 'T' };
  const key = (kind: string) => cacheKey(`${objName}_${fieldName}_SEARCH_${kind}`);
  return {
    definition,
    // Only with "?" does the server search for a typed text. The mode "S" asks it even if the device has an answer.
    query:
      definition.sqlStr === '?'
        ? (typed) => ({ path: autoSearchPath(request, typed), storageKey: key('AUTO'), sourceMode: 'S' })
        : undefined,
    list: (renewed) => getMVPopUpXmlString(request, key('ALL'), renewed),
  };
}

export interface ValueInputSettings {
  details: ObjDetails;
  /** Name of the column in the rows, and its type. */
  column: string;
  type: string;
  label: string;
  value?: string;
  /** Several values may be entered. */
  multiple?: boolean;
  /** The input is added here if its value comes from a lookup. */
  names: TypedNames;
  /** The user enters only a part of the value, so the input offers no values to choose. */
  isPart?: boolean;
  changed(value: string): void;
  /** Called with the name of each record that the user has chosen. */
  named?(code: string, name: string): void;
}

let inputCount = 0;

/** Creates the input for a value to search for. It depends on the column: its options, its lookup or its type. */
export function createValueInput(settings: ValueInputSettings): InputField {
  const { details, column, type, label, value = '', multiple, isPart, names, changed } = settings;
  const fieldId = `Search1.${++inputCount}.${column}`;
  // The field contains the code; the name of the record shows below.
  const note = h('small', { class: 'searchValue-name' });
  const recordNames = new Map<string, string>();
  const showName = () => (note.textContent = recordNames.get(host.getValue(fieldId)) ?? '');
  const valueChanged = () => {
    showName();
    changed(host.getValue(fieldId));
  };
  const host = Object.assign(new FieldValues([[fieldId, value]], valueChanged), {
    recordNamed(code: string, record: PophelpRow) {
      const name = Object.values(record).find((text) => text && text !== code) ?? code;
      recordNames.set(code, name);
      showName();
      settings.named?.(code, name);
    },
    findRecord: names.findRecord,
  });
  const base = { fieldId, host, label, ...(multiple && { separator: ',' }) };
  const options = details.getOptions(mainForm, column);
  if (isPart) return new VeltoTextBox(base);
  if (options) return new ListField({ ...base, options: Array.from(options, ([code, text]) => [text, code] as const) });
  if (type.startsWith('date')) return new VeltoDateBox(base);
  const definition = details.pophelps.get(column);
  if (definition) {
    const field = new LookupField({ ...base, ...lookupOf(details, column, definition), isAlwaysLookedUp: true });
    if (!multiple) field.element.append(note);
    names.add(field);
    return field;
  }
  if (type === 'number' || type === 'decimal')
    return new NumberField({ ...base, precision: details.getField(mainForm, column)?.precision ?? 2 });
  return new VeltoTextBox(base);
}
