import { buildQueryString, openScreen, VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { passwordDigest } from '../../src/contract/index.ts';
import { contribute as contributeHome } from '../../src/home/contribution.ts';
import { contribute as contributeKit } from '../../src/kit/contribution.ts';
import { plainRequest } from '../../src/net/index.ts';
import { contribute as contributeOffline } from '../../src/offline/contribution.ts';
import * as offline from '../../src/offline/index.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { chooseTheme } from '../../src/styles/index.ts';

const state = VeltoGlobal.getInstance();

/** Saves an order as an editor does that does not reach the server. It must be safe when this has resolved. */
async function saveOrder(reference: string, custCode = 'C1001'): Promise<void> {
  const editor = offline.offlineStates.open('sales_order');
  const order = { order_date: '01/02/2026', terms: 'CASH', cust_code: custCode, reference };
  editor.putRows([
    { formNo: 1, domId: 1, dbId: '', values: order },
    { formNo: 2, domId: 1, dbId: '', values: { item_code: 'I2001', qty: '3' } },
  ]);
  state.editorIds.delete('sales_order');
  await offline.writeOfflineDataToFile(editor, 'Sales Orders');
  offline.offlineStates.close();
}

/** The sync screen with something on it. */
async function showScreen(): Promise<void> {
  const deviceClass = deviceClassOf(navigator);
  setDeviceDetails(deviceClass === 'Other' ? 'browser' : 'Android', deviceClass, '14');
  contributeKit();
  contributeHome();
  await chooseTheme(deviceClass);
  localStorage.setItem('sales_order_OFFLINE-OBJTYPE', 'T');
  localStorage.setItem(
    'sales_order_OFFLINE-DISPMETADATA',
    '<html><b>{reference}</b><br>{cust_code} · {order_date}</html>',
  );
  await saveOrder('Spring offer', 'C1002');
  await saveOrder('Harbour kiosk', 'nobody');
  await saveOrder('School canteen, weekly delivery to both buildings');
  await offline.sync().catch(() => {});
  await openScreen('sync');
}

const user = { USER: 'MAYA', PASSWORD: passwordDigest('welcome'), action: 'MVLOGIN', conApplNm: 'SFA' };
await plainRequest('POST', '/tarvex/AuthenticateServlet', { body: buildQueryString(Object.entries(user)) });
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0' });
if (location.hash === '#screen') {
  contributeOffline();
  state.setSignedIn(true);
  await showScreen();
}
Object.assign(window, { saveOrder, sync: offline.sync, waiting: async () => (await offline.listKept()).length });
