/*
 * Checks which tax lines a van sale sends after its quantity was changed. A shared helper opens
 * the sale on its first line and returns functions that change the quantity and read the taxes
 * from the last validation request. Reading them saves the line and ends the transaction, so it
 * has to be a test's last step.
 */
import { expect, test } from 'vitest';
import { rewriteAnswers } from '../../../test/answers.ts';
import { startSession } from '../../../test/session.ts';
import { MenuEntry, readTaxLines, readTransaction } from '../../contract/index.ts';
import { OpenTransaction } from './open-transaction.ts';

const qty = 'Detail2.1.qty';

/** A van sale with one line, and the taxes that are sent when it is saved. */
async function openSale() {
  const suite = startSession();
  const transaction = new OpenTransaction({
    entry: MenuEntry.of({ objName: 'van_sale', objType: 'T' }),
    mode: 'E',
    key: 'VS-1001',
  });
  expect(await transaction.open()).toBe(true);
  await transaction.mainForms.next();
  await transaction.rows.open(1);
  // Setting the field alone asks nothing of the server; the item change brings the new taxes.
  const change = async (value: string) => {
    transaction.fields.set(qty, value);
    await transaction.fields.itemChange(qty);
  };
  const readSentTaxes = async () => {
    expect(await transaction.rows.save()).toBe(true);
    // Searched from the end, because saving the list of tax lines sends a VALIDATE request too.
    const sent = suite.requests.findLast(({ body }) => body.includes('ACTION=VALIDATE'))!;
    const [row] = readTransaction(new URLSearchParams(sent.body).get('DETAIL_XML')!).rows;
    transaction.end();
    return readTaxLines(row!.taxes).map(({ values }) => [values.taxable_amt, values.tax_perc]);
  };
  return { suite, transaction, change, readSentTaxes };
}

test('a line is sent with the taxes of its new quantity', async () => {
  const { transaction, change, readSentTaxes } = await openSale();
  const [before] = readTaxLines(transaction.data.getRow(2, 1)!.taxes);
  // The taxable amount of one piece, read before the change: 200.00 for 4 pieces would give 50.00,
  // which a quantity of 1 must then show.
  const worth = Number(before!.values.taxable_amt) / Number(transaction.fields.get(qty));
  await change('1');
  expect(await readSentTaxes()).toEqual([
    [worth.toFixed(2), '7.00'],
    [worth.toFixed(2), '1.50'],
  ]);
});

test('an answer without taxes leaves them as they are', async () => {
  const { suite, transaction, change } = await openSale();
  const { taxes } = transaction.data.getRow(2, 1)!;
  rewriteAnswers(suite, (text) => text.replace(/<Taxes>[^]*?<\/Taxes>/g, ''));
  await change('1');
  expect(transaction.data.getRow(2, 1)!.taxes).toBe(taxes);
  transaction.end();
});

// Entered percentages are remembered under a key that contains the tax line's number, so both
// spellings of the attribute have to be understood.
test.each(['domID', 'domId'])(
  'a percentage that the user has entered stays when the quantity changes, in lines numbered by %s',
  async (attribute) => {
    const { suite, transaction, change, readSentTaxes } = await openSale();
    // The server begins from its own percentages with each item change.
    rewriteAnswers(suite, (text, request) => {
      const numbered = text.replace(/<Detail-1 domID=/g, `<Detail-1 ${attribute}=`);
      // With a single group, "$17.00" means group 1 followed by "7.00", so a percentage of 14
      // comes back as 7.00.
      return request.includes('ITEM_CHANGE') ? numbered.replace(/(<tax_perc>.*?)14/g, '$17.00') : numbered;
    });
    await change('2');
    expect(await transaction.subForms.open(-1)).toBe(true);
    expect(await transaction.rows.open(1)).toBe(true);
    transaction.fields.set('Detail-1.1.tax_perc', '14');
    // Here 14 differs from the percentage the list opened with, and is noted as the user's entry.
    expect(await transaction.rows.save()).toBe(true);
    transaction.pages.close();
    await change('3');
    // The noted 14 replaces the server's 7.00 again, while the second line, which nobody edited,
    // keeps 1.50.
    expect((await readSentTaxes()).map(([, percentage]) => percentage)).toEqual(['14', '1.50']);
  },
);
