import { openScreen, VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { MenuEntry } from '../../src/contract/index.ts';
import { registerContributions } from '../../src/app/contributions.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import * as offline from '../../src/offline/index.ts';
import { openAttachments } from '../../src/plugins/host/index.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import { WallToWallPanel } from '../../src/widgets/index.ts';
import * as hands from './hands.ts';
import { signIn } from './sign-in.ts';

// The page of `npm run trial:offline`, which calls the functions on its window. With "#screen" in its address, it shows
// the sync screen.

interface TypedOrder extends Record<'order_date' | 'terms' | 'reference' | 'cust_code' | 'remarks', string> {
  lines: { item_code: string; qty: string }[];
  /** Contents of its documents. */
  files: string[];
}

const orders = MenuEntry.of({
  objName: 'sales_order',
  objType: 'T',
  title: 'Sales Orders',
  isOfflineEnabled: 'true',
});

/** Answers the questions that an order may bring. All others end the trial. */
function answerQuestion(question: HTMLDialogElement): boolean {
  const buttons = [...question.querySelectorAll('button')];
  // The server has refused a document, which says nothing of the order.
  const isRefusedFile = question.textContent.includes('sync screen keeps');
  // The first order of a device needs an answer.
  const isFirstOrder = question.textContent.includes('with which this form begins');
  // A killed request was the question for an amount, and the server is there again before the next try.
  const lacksAnswers = question.textContent.includes('has not worked out');
  if (isRefusedFile) buttons[0]!.click();
  else if (isFirstOrder || lacksAnswers) buttons.at(-1)!.click();
  return isRefusedFile || isFirstOrder || lacksAnswers;
}
const until = <Found>(what: string, find: () => Found | null | undefined) => hands.until(what, find, answerQuestion);

async function press(name: string): Promise<void> {
  (await until(name, () => hands.findButton(name))).click();
}

async function type(formNo: number, values: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    const id = `[id^="Detail${formNo}."][id$=".${name}"]`;
    hands.typeInto(await until(name, () => document.querySelector<HTMLInputElement>(id)), value);
  }
}

/** Drops a file where the user chooses his documents. */
async function attach(content: string): Promise<void> {
  await press('Add new attachment.');
  const page = await until('the choice of files', () => {
    // The last kind takes any number of files.
    [...document.querySelectorAll<HTMLElement>('.selectionFeed')].at(-1)?.click();
    return document.querySelector('.addPage');
  });
  const dataTransfer = new DataTransfer();
  dataTransfer.items.add(new File([content], 'note.pdf'));
  page.dispatchEvent(new DragEvent('drop', { dataTransfer }));
  await press('Done');
  await until('the document', () => !document.querySelector('.contentPluginPopup'));
}

/**
 * Enters an order on the editor's screens, with a pause before it is finished. It must be safe when this has resolved.
 */
async function enterOrder({ lines, files, ...head }: TypedOrder, pause = 0): Promise<void> {
  await openScreen('editor', orders, { mode: 'A' });
  await type(1, head);
  for (const content of files) await attach(content);
  await press('Next');
  for (const line of lines) {
    await press('Add');
    await type(2, line);
    await press('Done');
  }
  if (pause) await new Promise((resolve) => setTimeout(resolve, pause));
  await press('Finish');
  await until('the summary', () => document.querySelector('#summary_msgLabel'));
  await press('Close');
}

/**
 * Opens the orders again that were open when the app ended, as a sign-in does. Gives them up, and returns their
 * references.
 */
async function giveUpUnfinished(): Promise<string[]> {
  const state = VeltoGlobal.getInstance();
  const unfinished = offline.unfinishedTransactions();
  await unfinished.load();
  await offline.findUnfinishedChanges();
  const isExpected = unfinished.subjects.length > 0;
  state.events.emit('started', state);
  if (isExpected) await until('the unfinished order', () => state.currentScreen?.object);
  const references: string[] = [];
  while (state.currentScreen?.object) {
    const input = await until('the order', () => document.querySelector<HTMLInputElement>('[id$=".reference"]'));
    references.push(input.value);
    await until('its notice', () => document.querySelector('.editor-notice'));
    await press('Abort');
    await press('OK');
    await until('the end of the order', () => !input.isConnected);
  }
  return references;
}

/** Adds a document to a saved order, without a network. It must be safe when this has resolved. */
async function addFile(key: string, content: string): Promise<void> {
  const state = VeltoGlobal.getInstance();
  state.offline = true;
  try {
    openAttachments('sales_order', 'S-ORD', key, 'E');
    await until('the documents', () => document.querySelector('.attachmentFeed'));
    await attach(content);
    await press('Close');
  } finally {
    state.offline = false;
  }
}

/** Shows the sync screen with sample orders. */
async function showScreen(): Promise<void> {
  const deviceClass = deviceClassOf(navigator);
  setDeviceDetails(deviceClass === 'Other' ? 'browser' : 'Android', deviceClass, '14');
  await chooseTheme(deviceClass);
  localStorage.setItem('sales_order_OFFLINE-OBJTYPE', 'T');
  localStorage.setItem(
    'sales_order_OFFLINE-DISPMETADATA',
    '<html><b>{reference}</b><br>{cust_code} · {order_date}</html>',
  );
  for (const [reference, cust_code] of [
    ['Spring offer', 'C1002'],
    ['Harbour kiosk', 'nobody'],
    ['School canteen, weekly delivery to both buildings', 'C1001'],
  ]) {
    const order = new offline.MVeltoOffline('sales_order', reference!);
    const values = { order_date: '01/02/2026', terms: 'CASH', cust_code: cust_code!, reference: reference! };
    order.setRows(1, [{ formNo: 1, domId: 1, dbId: '', values }]);
    order.setRows(2, [{ formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } }]);
    await offline.writeOfflineDataToFile(order, 'Sales Orders');
  }
  await offline.sync().catch(() => {});
  await openScreen('sync');
}

await signIn();
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', autoSync: 'Y' });
registerContributions();
VeltoGlobal.getInstance().setSignedIn(true);
new WallToWallPanel('Home').enter();
if (location.hash === '#screen') await showScreen();
const waiting = async () => (await offline.listWaiting()).length + (await offline.listRefusedFiles()).length;
Object.assign(window, { enterOrder, addFile, giveUpUnfinished, sync: offline.sync, waiting });
