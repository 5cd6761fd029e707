/*
 * Compares a form page of 60 fields with the same inputs put straight into the body. One list of
 * columns feeds both sides: the page reads them from a written layout and a data row, the bare
 * inputs from a FieldValues host with the same values. Both sides end with a forced layout, and
 * tidy empties the body.
 */
import { MenuEntry, writeLayoutElement, writeOptions, type DataType, type EditStyle } from '../src/contract/index.ts';
import { OpenTransaction } from '../src/editors/transaction/index.ts';
import { FreeFormPage } from '../src/editors/freeform/index.ts';
import { ObjDetails } from '../src/objects/index.ts';
import {
  FieldValues,
  ListField,
  NumberField,
  VeltoCheckBox,
  VeltoDateBox,
  VeltoTextBox,
} from '../src/widgets/index.ts';
import type { BenchRow } from './row.ts';

const terms = { CASH: 'Cash', D14: '14 days' };
/**
 * Turns the terms around, from code and text to text and code: "14 days" leads to D14.
 */
const options = new Map(Object.entries(terms).map(([code, text]) => [text, code]));
type Settings = { fieldId: string; host: FieldValues; label: string; options: typeof options };
type Kind = [
  Input: new (settings: Settings) => { element: HTMLElement },
  type: DataType,
  editStyle: EditStyle,
  value: string,
];
const kinds: Kind[] = [
  [VeltoTextBox, 'char', 'edit', 'Blue'],
  [VeltoTextBox, 'char', 'edit', 'Green'],
  [NumberField, 'number', 'edit', '12'],
  [VeltoDateBox, 'date', 'date', '05/06/2026'],
  [ListField, 'char', 'list', 'D14'],
  [VeltoCheckBox, 'char', 'checkbox', 'true'],
];
/**
 * The six kinds take turns, ten fields each. field_7 gets kind 1, the text box with "Green".
 */
const columns = Array.from({ length: 60 }, (_, at) => ({ name: `field_${at}`, kind: kinds[at % 6]! }));
const values = Object.fromEntries(columns.map(({ name, kind }) => [name, kind[3]]));
const host = new FieldValues(Object.entries(values).map(([name, value]) => [`Detail1.1.${name}`, value]));

/**
 * Each column needs three elements: its label, its place in the form and its data type. Only a
 * list also carries options.
 */
const layout = columns.map(({ name, kind: [, type, editStyle] }) =>
  [
    writeLayoutElement('TextObject', { name: `${name}_t`, text: name }),
    writeLayoutElement('ColumnObject', { name, editStyle }),
    writeLayoutElement('table_column', { name, type, values: editStyle === 'list' ? writeOptions(terms) : '' }),
  ].join(''),
);
let transaction: OpenTransaction;
/**
 * Asking for the rectangle makes the browser lay out at once, so this work falls inside the
 * measured time.
 */
const layOut = () => document.body.getBoundingClientRect();

export const rows: BenchRow[] = [
  {
    name: 'A form of 60 fields opens, against its inputs alone',
    limit: 1.5,
    runs: 40,
    prepare() {
      transaction = new OpenTransaction({ entry: MenuEntry.of({ objName: 'trial' }), mode: 'A' });
      // The layout and the row have to be there before a page is made from the transaction, so
      // both belong to the preparation.
      ObjDetails.of('trial').setLayout(1, layout.join(''));
      transaction.data.putRow({ formNo: 1, domId: 1, dbId: '', values });
    },
    ours() {
      document.body.append(new FreeFormPage(transaction, 1, 1).element);
      layOut();
    },
    baseline() {
      const inputs = columns.map(
        ({ name, kind: [Input] }) => new Input({ fieldId: `Detail1.1.${name}`, host, label: name, options }).element,
      );
      document.body.append(...inputs);
      layOut();
    },
    tidy: () => document.body.replaceChildren(),
  },
];
