import { openScreen, VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { MenuEntry, passwordDigest } from '../../src/contract/index.ts';
import { registerContributions } from '../../src/app/contributions.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { askSuite } from '../../src/net/index.ts';
import * as offline from '../../src/offline/index.ts';
import { openAttachments } from '../../src/plugins/host/index.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import { WallToWallPanel } from '../../src/widgets/index.ts';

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

const isAtHand = (button: HTMLElement) => !button.closest('[inert]') && button.checkVisibility();
const findButton = (name: string) =>
  [...document.querySelectorAll('button')].find(
    (button) => (button.ariaLabel ?? button.textContent.trim()) === name && isAtHand(button),
  );

/**
 * Waits until `find` finds something on the screen. Where documents could not be loaded or added, it tries again. An
 * unexpected question ends the trial.
 */
async function until<Found>(what: string, find: () => Found | null | undefined): Promise<Found> {
  for (let tries = 0; tries < 3000; tries++) {
    const found = find();
    if (found) return found;
    const question = document.querySelector('dialog:modal:not(.contentPluginPopup, .attachPopupWindow)');
    // The server has refused a document, which says nothing of the order.
    if (question?.textContent.includes('sync screen keeps')) question.querySelector('button')!.click();
    // The first order of a device needs an answer.
    else if (question?.textContent.includes('with which this form begins'))
      [...question.querySelectorAll('button')].at(-1)!.click();
    else if (question) throw new Error(`A message in the way of ${what}: ${question.textContent}`);
    // Once in a while, as a user would.
    if (tries % 50 === 49) findButton('Try again')?.click();
    await new Promise((resolve) => setTimeout(resolve, 5));
  }
  throw new Error(`${what} did not come: ${document.body.innerText.slice(0, 300)}`);
}

async function press(name: string): Promise<void> {
  (await until(name, () => findButton(name))).click();
}

async function type(formNo: number, values: Record<string, string>): Promise<void> {
  for (const [name, value] of Object.entries(values)) {
    const id = `[id^="Detail${formNo}."][id$=".${name}"]`;
    const input = await until(name, () => document.querySelector<HTMLInputElement>(id));
    input.focus();
    input.value = value;
    for (const event of ['input', 'change']) input.dispatchEvent(new Event(event, { bubbles: true }));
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

const password = { PASSWORD: passwordDigest('welcome'), isSHA256Appld: 'true' };
const user = { USER: 'MAYA', ...password, action: 'MVLOGIN', conApplNm: 'SFA' };
await askSuite({ servlet: 'AuthenticateServlet', method: 'POST', parameters: user, quiet: true });
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0', autoSync: 'Y' });
registerContributions();
VeltoGlobal.getInstance().setSignedIn(true);
new WallToWallPanel('Home').enter();
if (location.hash === '#screen') await showScreen();
const waiting = async () => (await offline.listWaiting()).length + (await offline.listRefusedFiles()).length;
Object.assign(window, { enterOrder, addFile, giveUpUnfinished, sync: offline.sync, waiting });
