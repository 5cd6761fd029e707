export { createDetailPanel } from './detail-list.ts';
export { VeltoUsagePlugin, type UsageSettings } from './usage-plugin.ts';
export { SizedPopup } from './sized-popup.ts';
