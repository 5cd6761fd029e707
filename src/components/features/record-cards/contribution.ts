/*
 * Maps component names to functions that import a card's code only when called. All master record
 * kinds share one loader, as RecordCardComponent can find its kind from the metadata.
 */
import { masterRecordKinds } from '../../../contract/index.ts';
import type { PluginTable } from '../../core/plugin-host.ts';

const loadCard = () => import('./record-card.ts').then(({ RecordCardComponent }) => RecordCardComponent);

export const plugins: PluginTable = {
  ...Object.fromEntries(masterRecordKinds.map((kind) => [`${kind}-details`, loadCard])),
  'sundry-details': () => import('./sundry-details.ts').then(({ SundryDetailsComponent }) => SundryDetailsComponent),
  'terminal-details': () =>
    import('./terminal-details.ts').then(({ TerminalDetailsComponent }) => TerminalDetailsComponent),
};
