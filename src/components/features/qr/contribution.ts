/*
 * Maps each plugin name to a function that imports its component on demand.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'employee-qr': () => import('./employee-qr.ts').then(({ EmployeeQrComponent }) => EmployeeQrComponent),
  'asn-qr': () => import('./asn-qr.ts').then(({ AsnQrComponent }) => AsnQrComponent),
};
