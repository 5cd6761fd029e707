import { writeTaxLines, type FieldId, type TransactionRow } from '../../src/contract/index.ts';
import { rowsOf, type Column, type SuiteObject, type Transaction } from './definitions.ts';

const isFigure = ({ type }: Column) => type === 'decimal' || type === 'number';

/** Columns of a form that only the server works out. */
const fixedColumns = ({ forms }: SuiteObject, formNo: number): Column[] => {
  const columns = forms[formNo - 1]?.columns ?? [];
  return forms.some((form) => form.columns.some(({ recomputes }) => recomputes))
    ? columns.filter(({ fixed }) => fixed)
    : [];
};

const sumOf = (rows: readonly TransactionRow[], name: string) =>
  rows.reduce((sum, { state, values }) => sum + (state?.updateFlag === 'D' ? 0 : Number(values[name]) || 0), 0);

/** Columns of the first form that are sums over the lines, each with the column of the lines. */
function findSums(object: SuiteObject, worked: readonly TransactionRow[]): [total: string, amount: string][] {
  const lines = rowsOf([...worked], 2);
  const amounts = fixedColumns(object, 2).filter(isFigure);
  return fixedColumns(object, 1)
    .filter(isFigure)
    .flatMap(({ name }) => {
      const total = Number(rowsOf([...worked], 1)[0]?.values[name]);
      const amount = amounts.find((column) => Math.abs(sumOf(lines, column.name) - total) < 0.005);
      return amount ? [[name, amount.name] satisfies [string, string]] : [];
    });
}

/** Values that a field may have instead: none, a small figure, and one that is large enough for a discount. */
const otherValues = ['', '1', '1000'];

/** The rows as they would be with another value in a field. */
function withValue(
  transaction: Transaction,
  object: SuiteObject,
  sent: readonly TransactionRow[],
  field: FieldId,
  value: string,
): TransactionRow[] {
  const rows = structuredClone([...sent]);
  const row = rows.find(({ formNo, domId }) => formNo === field.formNo && domId === field.domId);
  if (row && field.name in row.values) row.values[field.name] = value;
  else if (row?.taxes) row.taxes = writeTaxLines([]);
  object.recompute?.({ ...transaction, rows });
  return rows;
}

/**
 * Fills in what follows from the entered values. If the company works literally, that is only what follows from the
 * field `asked`, and the sums over the lines: all other columns stay as the client has sent them. A price that is
 * missing then makes an amount of 0.
 */
export function workOut(transaction: Transaction, object: SuiteObject, asked?: FieldId): void {
  const { company, rows } = transaction;
  const sent = structuredClone(rows);
  object.recompute?.(transaction);
  if (!company.isLiteral) return;
  // With other values in that field, exactly the columns that follow from it are different.
  const variants = asked ? otherValues.map((value) => withValue(transaction, object, sent, asked, value)) : [];
  const sums = findSums(object, rows);
  rows.forEach((row, index) => {
    const before = sent[index];
    if (!before || before.formNo !== row.formNo) return;
    const isAsked = before.formNo === asked?.formNo && before.domId === asked.domId;
    const columns = fixedColumns(object, row.formNo).map((column) => ({
      ...column,
      follows: variants.some((variant) => row.values[column.name] !== variant[index]?.values[column.name]),
    }));
    const lacksPrice = columns.some(
      (column) =>
        !column.follows && isFigure(column) && Number(before.values[column.name]) !== Number(row.values[column.name]),
    );
    for (const column of columns)
      if (!column.follows) row.values[column.name] = before.values[column.name] ?? '';
      else if (lacksPrice && isFigure(column) && row.formNo > 1) row.values[column.name] = '0.00';
    if (!isAsked) row.taxes = before.taxes;
  });
  const [head] = rowsOf(rows, 1);
  for (const [total, amount] of sums) if (head) head.values[total] = sumOf(rowsOf(rows, 2), amount).toFixed(2);
}
