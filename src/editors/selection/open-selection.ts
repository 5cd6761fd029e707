import type { RowValues } from '../../contract/index.ts';
import { valueOfRow, PophelpSuggestOracle } from '../../widgets/index.ts';
import { lookupOf } from '../freeform/index.ts';
import { findLookupField, type OpenTransaction } from '../transaction/index.ts';

/** Opens the records of a form's lookup as a list to choose from, so that many rows can be added at once. */
export async function openSelection(transaction: OpenTransaction): Promise<boolean> {
  const { data, details, fields, selection, pages } = transaction;
  const { formNo, above } = pages.current;
  const field = findLookupField(details, formNo)!;
  const definition = details.pophelps.get(field.name)!;
  const owner = { transaction, formNo, domId: 0, host: fields.hostOf(formNo), reveal: () => {} };
  // The lookup's filter may name fields of the row above.
  const valueOf = (name: string) => above?.row.values[name] ?? data.getRows(1)[0]?.values[name] ?? '';
  const storedRecords = await new PophelpSuggestOracle(definition, valueOf).readModel();
  const answer = storedRecords ?? (await lookupOf(owner, field, definition).list!(() => {}));
  const formColumns = new Set((details.getLayout(formNo)?.fields ?? []).map(({ name }) => name));
  const records = answer.rows.map((record): RowValues => {
    // Values without a column in the form are only there to be searched. The mark "~" keeps them from being sent.
    const values = Object.entries(record).map(([name, value]) => [formColumns.has(name) ? name : `${name}~`, value]);
    return { ...(Object.fromEntries(values) as RowValues), [field.name]: valueOfRow(record, answer) };
  });
  return selection.open(records);
}
