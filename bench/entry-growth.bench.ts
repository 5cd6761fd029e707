import { findObject, savedRow } from '../server/company/index.ts';
import { startSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { nativeShell } from '../src/bridges/index.ts';
import { MenuEntry, PophelpMetadata } from '../src/contract/index.ts';
import { openEditor } from '../src/editors/screen/index.ts';
import type { VeltoEditorContainer } from '../src/editors/screen/index.ts';
import { FieldValues, LookupField } from '../src/widgets/index.ts';
import type { BenchRow } from './row.ts';

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
/** A busy machine only makes runs longer. */
const best = (times: number[]) => Math.min(...times);

/** Time that the stand-in has taken: it runs in the same page. */
let serving = 0;

function start() {
  const suite = startSuite();
  const answer = suite.answer.bind(suite);
  suite.answer = async (request) => {
    const begin = performance.now();
    // Adds the time also when an answer fails, since finally runs in both cases.
    return answer(request).finally(() => (serving += performance.now() - begin));
  };
  suite.signIn('OMAR');
  localStorage.setItem('GEO_POS_OPTION', '0');
  Object.assign(VeltoConstants, { userId: 'OMAR', conApplNm: 'SFA', hostUrl: location.origin });
  VeltoGlobal.getInstance().setSignedIn(true);
  return suite;
}

/**
 * Looks before it waits, so something already there costs no frame. Otherwise it looks once a
 * frame, which makes the measured times exact to about a frame.
 */
async function until<T>(find: () => T | null | undefined | false): Promise<T> {
  for (;;) {
    const found = find();
    if (found) return found;
    await nextFrame();
  }
}

/** Milliseconds from "Done" on a line until the list shows, in an order with so many of them. */
async function timeDone(count: number): Promise<number> {
  const suite = start();
  const order = findObject(suite.company, 'sales_order')!;
  const record = suite.company.records.get('sales_order')!.at(-1)!;
  const lines = Array.from({ length: count }, (_, index) =>
    savedRow(2, index + 1, { item_code: `I${2001 + (index % 24)}`, qty: '3' }, ['item_code']),
  );
  // Keeps the first row, whose key opens the order below, and replaces all others by the new
  // lines. The order is recomputed only afterwards, from the complete record.
  record.splice(1, Infinity, ...lines);
  order.recompute!({ company: suite.company, user: suite.company.users[0]!, rows: record });
  const entry = MenuEntry.of({ objName: 'sales_order', objType: 'T' });
  const screen = openEditor(entry, { mode: 'E', keyValues: `${record[0]!.dbId}:` }) as VeltoEditorContainer;
  screen.enter();
  const button = (name: string) => document.querySelector<HTMLButtonElement>(`button[aria-label="${name}"]`);
  (await until(() => button('Next'))).click();
  const times: number[] = [];
  for (let run = 0; run < 9; run++) {
    (await until(() => document.querySelector<HTMLElement>('.line-texts'))).click();
    await until(() => document.querySelector('[id="Detail2.1.qty"]'));
    // The quantities run from 5 to 13. They differ from the saved 3 and from one another, so each
    // "Done" has a change to save.
    screen.transaction.fields.fill({ 'Detail2.1.qty': String(run + 5) });
    const done = await until(() => button('Done'));
    // Lets the page settle from the new quantity before the clock starts.
    await nextFrame();
    const [begin, served] = [performance.now(), serving];
    done.click();
    await until(() => !document.querySelector('[id="Detail2.1.qty"]'));
    // Takes off what the server used in the meantime. If 180 ms have passed and the counter went
    // from 400 to 450, the run counts as 130 ms.
    times.push(performance.now() - begin - (serving - served));
  }
  screen.close();
  suite.stop();
  return best(times);
}

/** Milliseconds until the items show when the item field of a line is tapped that is not the first one. */
async function timeLookup(count: number): Promise<number> {
  const suite = start();
  const rows = Array.from({ length: count }, (_, index) => ({ item_code: `I${index}`, item_descr: `Item ${index}` }));
  // The items lie in a file of the shell, under the name that the definition below gives as its
  // data model. The second measurement writes its larger list to the same path.
  await nativeShell.files.write('scopeData/OMAR/items.json', JSON.stringify({ DETAILS: rows }));
  const definition = PophelpMetadata.read(
    new DOMParser().parseFromString(PophelpMetadata.write({ dataModelName: 'items' }), 'text/xml').documentElement,
  );
  const times: number[] = [];
  for (let line = 0; line < 9; line++) {
    // A new field with its own line number and empty values for each run, so nothing chosen before
    // can shorten the search.
    const field = new LookupField({ fieldId: `Detail2.${line}.item_code`, host: new FieldValues(), definition });
    document.body.replaceChildren(field.element);
    await nextFrame();
    const begin = performance.now();
    field.control.focus();
    field.control.click();
    await until(() => field.element.querySelector('[role=option]'));
    // The first line is left out, because only the taps after it are to count. Eight times remain.
    if (line) times.push(performance.now() - begin);
    field.dispose();
  }
  suite.stop();
  return best(times);
}

export const rows: BenchRow[] = [
  {
    name: 'Done on a line of an order: 2,000 lines against 100',
    limit: 2,
    unit: 'times',
    async figure() {
      // The small order runs first, and its time is the divisor: 150 ms for 100 lines and 240 ms
      // for 2,000 give 1.6, below the limit of 2.
      const few = await timeDone(100);
      return (await timeDone(2000)) / few;
    },
  },
  {
    name: 'Tap on the item field of a second line: 100,000 items against 1,000',
    limit: 1.7,
    unit: 'times',
    async figure() {
      // Same ratio as above, here for a list that is a hundred times as long.
      const few = await timeLookup(1000);
      return (await timeLookup(100_000)) / few;
    },
  },
];
