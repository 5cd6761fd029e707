import { startSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry } from '../src/contract/index.ts';
import { OpenTransaction } from '../src/editors/transaction/index.ts';
import type { BenchRow } from './row.ts';

/** True while the stand-in server works. It parses XML in the same page, which does not count. */
let isServers = false;

/** XML documents that the app parses until the work is done. */
async function countParsed(work: () => Promise<unknown>): Promise<number> {
  const { prototype } = DOMParser;
  const { parseFromString } = prototype;
  let count = 0;
  prototype.parseFromString = function (text, type) {
    if (!isServers && type !== 'text/html') count++;
    return parseFromString.call(this, text, type);
  };
  try {
    if (!(await work())) throw new Error('The step did not succeed.');
    return count;
  } finally {
    prototype.parseFromString = parseFromString;
  }
}

/** Counts the parsed documents of each step in an order that also works offline, while the server can be reached. */
async function countSteps(): Promise<Record<'Next' | 'Done' | 'Finish', number>> {
  const suite = startSuite();
  const answer = suite.answer.bind(suite);
  suite.answer = async (request) => {
    isServers = true;
    return answer(request).finally(() => (isServers = false));
  };
  suite.signIn('MAYA');
  Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0' });
  VeltoGlobal.getInstance().setSignedIn(true);
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T', isOfflineEnabled: 'true' });
  const transaction = new OpenTransaction({ entry, mode: 'A' });
  await transaction.open();
  transaction.fields.fill({ 'Detail1.1.cust_code': 'C1001' });
  const Next = await countParsed(() => transaction.mainForms.next());
  await transaction.rows.add();
  const row = `Detail2.${transaction.pages.current.domId}.`;
  transaction.fields.fill({ [`${row}item_code`]: 'I2001', [`${row}qty`]: '3' });
  const Done = await countParsed(() => transaction.rows.save());
  const Finish = await countParsed(() => transaction.finish());
  transaction.end();
  suite.stop();
  return { Next, Done, Finish };
}

let steps: ReturnType<typeof countSteps> | undefined;

export const rows: BenchRow[] = (['Next', 'Done', 'Finish'] as const).map((step) => ({
  name: `XML documents parsed for ${step} of an offline-enabled order`,
  // The answer to a save is short, and is read three times.
  limit: step === 'Finish' ? 3 : 1,
  unit: 'documents',
  figure: async () => (await (steps ??= countSteps()))[step],
}));
