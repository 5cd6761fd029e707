import { formatDate, VeltoConstants } from '../../base/index.ts';
import { readTransaction, type RowValues, type TransactionRow } from '../../contract/index.ts';
import { writeBlankForm, type ObjDetails } from '../../objects/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

/** What the server has put into its last new row of a form. */
interface Beginning {
  day: string;
  values: RowValues;
}

const keyOf = ({ objName }: ObjDetails, formNo: number) => `${objName}_${formNo}_BLANK_ROW`;
const today = () => formatDate(new Date(), VeltoConstants.applDateFormat);

/** Notes how the server begins a row of the form, for work without it. */
export const keepBeginning = (details: ObjDetails, { formNo, values }: TransactionRow): Promise<void> =>
  VeltoStorage.setItem(keyOf(details, formNo), JSON.stringify({ day: today(), values } satisfies Beginning));

/** A new row that the server has not been asked for. It begins like the server's last one, and with today's date. */
export async function beginRow(details: ObjDetails, formNo: number, domId: number): Promise<TransactionRow> {
  const layout = details.getLayout(formNo) ?? { fields: [], groupBoxes: [], keyFields: [] };
  const [blank] = readTransaction(writeBlankForm(details.objName, layout)).rows;
  const kept = await VeltoStorage.getItem(keyOf(details, formNo));
  const { day = '', values = {} } = kept ? (JSON.parse(kept) as Beginning) : {};
  const fresh = Object.entries(values).map(([name, value]) => [name, value && value === day ? today() : value]);
  return { ...blank!, formNo, domId, values: { ...blank!.values, ...(Object.fromEntries(fresh) as RowValues) } };
}
