import type { RowValues } from '../../contract/index.ts';
import { valueOfRow, PophelpSuggestOracle } from '../../widgets/index.ts';
import { lookupOf } from '../freeform/index.ts';
import { findSource, type OpenTransaction } from '../transaction/index.ts';

/** Opens the records of a form's lookup as a list to choose from: many rows come at once, instead of one by one. */
export async function openSelection(transaction: OpenTransaction): Promise<boolean> {
  const { data, details, fields, selection, way } = transaction;
  const { formNo, above } = way.place;
  const field = findSource(details, formNo)!;
  const definition = details.pophelps.get(field.name)!;
  const owner = { transaction, formNo, domId: 0, host: fields.hostOf(formNo), reveal: () => {} };
  // Its filter may name fields of the row above.
  const valueOf = (name: string) => above?.row.values[name] ?? data.getRows(1)[0]?.values[name] ?? '';
  const model = await new PophelpSuggestOracle(definition, valueOf).readModel();
  const answer = model ?? (await lookupOf(owner, field, definition).list!(() => {}));
  const known = new Set((details.getLayout(formNo)?.fields ?? []).map(({ name }) => name));
  const records = answer.rows.map((record): RowValues => {
    // Values without a column in the form can be searched. The mark "~" keeps them from being sent.
    const named = Object.entries(record).map(([name, value]) => [known.has(name) ? name : `${name}~`, value]);
    return { ...(Object.fromEntries(named) as RowValues), [field.name]: valueOfRow(record, answer) };
  });
  return selection.open(records);
}
