import { setLogLevel, type LogLevel } from '../base/index.ts';
import { expectServices } from '../bridges/index.ts';
import { hostPlugins } from '../plugins/core/index.ts';
import { surroundingsFor } from './host/index.ts';
import { addModuleClassToPopups } from './look/index.ts';
import './look/look.css';
import { createNamespace } from './namespace/index.ts';
// These sheets come last, because they set the sizes that pages expect.
import './look/plugin.css';
import './look/share.css';

const logLevels: Record<string, LogLevel> = {
  ALL: 'debug', FINEST: 'debug', FINER: 'debug', FINE: 'debug', CONFIG: 'debug', INFO: 'normal', WARNING: 'none',
  SEVERE: 'none', OFF: 'none',
}; // prettier-ignore

/** Reads the log level from the parameter `logLevel` of the page's address. The default is INFO. */
function readLogLevel(): LogLevel {
  const level = new URLSearchParams(location.search).getAll('logLevel').at(-1)?.toUpperCase() ?? '';
  return logLevels[level] ?? 'normal';
}

const namespaceName = 'veltopluginext';

/** Passes on that the module's loader has heard the native shell's event, which is fired only once. */
function expectShell(): void {
  const { veltoriaExtServices } = window as { veltoriaExtServices?: Promise<unknown> };
  if (veltoriaExtServices) expectServices(veltoriaExtServices);
}

/**
 * Starts the plugins on a page outside the app, which has loaded `veltoriaExt.js`: adds their namespace to the page,
 * and calls the page's `onVeltoRIALoaded`.
 */
export function startModule(): void {
  setLogLevel(readLogLevel());
  expectShell();
  hostPlugins(surroundingsFor);
  addModuleClassToPopups();
  createNamespace(namespaceName);
  console.log(`defaultNamespace [${namespaceName}]`);
  const { onVeltoRIALoaded } = window as { onVeltoRIALoaded?: unknown };
  if (typeof onVeltoRIALoaded === 'function') onVeltoRIALoaded();
}
