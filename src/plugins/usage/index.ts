export { createDetailPanel } from './detail-list.ts';
export { VeltoUsagePlugin } from './usage-plugin.ts';
