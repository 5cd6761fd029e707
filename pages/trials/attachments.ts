/*
 * Shows the attachments plugin five times in one page, each under a heading, with options that
 * vary one record. Sign-in, device details, hosted mode, contributions and theme come first, and
 * the plugins are built after them. A device of the class Other counts as a browser, and hosted
 * mode follows from that.
 */
import { VeltoConstants, VeltoGlobal } from '../../src/base/index.ts';
import { h } from '../../src/kit/index.ts';
import { contribute as contributeKit } from '../../src/kit/contribution.ts';
import { AttachmentsPlugin } from '../../src/plugins/attachments/index.ts';
import { contribute } from '../../src/plugins/contribution.ts';
import type { PluginOptions } from '../../src/plugins/index.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import { signIn } from './sign-in.ts';

// The documents of the newest order, as its editor, its feed row and a viewer show them.
await signIn();
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', GEO_POS_OPTION: '0' });
const deviceClass = deviceClassOf(navigator);
const isHosted = deviceClass === 'Other';
setDeviceDetails(isHosted ? 'browser' : 'Android', deviceClass, '14');
VeltoGlobal.getInstance().setHostedMode(isHosted);
contributeKit();
contribute();
await chooseTheme(deviceClass);

const record: PluginOptions = {
  OBJ_NAME: 'sales_order',
  REF_SERIES: 'S-ORD',
  REF_ID: 'SO-1140',
  IS_HOSTED_MODE: isHosted,
  PLUGIN_MODE: 'AUTO',
};
function show(title: string, options: PluginOptions, ui: 'getEditUI' | 'getViewUI' = 'getEditUI'): void {
  const plugin = new AttachmentsPlugin();
  // Later options win: for NEW1 the REF_ID replaces SO-1140 and the rest of the record stays.
  plugin.init({ ...record, ...options });
  // The mere presence of the parameter counts, so ?offline=0 is offline too.
  plugin.setOffline(new URLSearchParams(location.search).has('offline'));
  document.body.append(h('h2', {}, title), plugin[ui]().element);
}
show('Edited', {});
show('Viewed', {}, 'getViewUI');
show('A new record', { REF_ID: 'NEW1' });
show('The full list', { LAYOUT: 'FULLVIEW' });
show('Cards', { LAYOUT: 'CARD' }, 'getViewUI');
