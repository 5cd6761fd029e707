import {
  debugLog,
  equalsIgnoreCase,
  messageOf,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  writeTraceLog,
} from '../base/index.ts';
import { NativeFailure, nativeShell } from '../bridges/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { deviceValue } from '../storage/index.ts';
import { SuiteFailure } from './failure.ts';

/** Milliseconds for which the outcome of a search is valid, so that not every request waits for the device. */
const searchValidity = 60_000;

/** Time at which the position was found last, and time of the last search in vain. */
let lastFound = -Infinity;
let lastMissed = -Infinity;
let search: Promise<void> | undefined;
let question: Promise<boolean> | undefined;
/** The user has agreed to work without a position. */
let isPositionWaived = false;

/** Called at each sign-in, so that the app looks for the position again, and asks the user again if there is none. */
export function forgetPosition(): void {
  lastFound = lastMissed = -Infinity;
  isPositionWaived = false;
}

/**
 * Whether a request has to wait for the position before it is sent. `GEO_POS_OPTION` is "0" for no positions, "1" if
 * the user may go on without one, "2" or "3" if they are required.
 */
export const isPositionWanted = (): boolean =>
  VeltoConstants.GEO_POS_OPTION !== '0' && !VeltoGlobal.getInstance().isHostedMode() && !isPositionWaived;

const sixDecimals = (degrees: number) => String(Number(degrees.toFixed(6)));

async function readPosition(): Promise<void> {
  const { latitude, longitude, place, accuracy } = await nativeShell.position();
  if (!Number.isFinite(latitude) || !Number.isFinite(longitude)) throw new Error('no coordinates');
  VeltoConstants.currentGeoPos = `${sixDecimals(latitude)}, ${sixDecimals(longitude)}`;
  VeltoConstants.currentGeoPosName = place.slice(0, 250);
  VeltoConstants.geoPosAccuracy = accuracy;
  VeltoConstants.geoPosStatus = true;
  lastFound = performance.now();
  void deviceValue('CURRENT_GEO_POS').keep(VeltoConstants.currentGeoPos);
  void deviceValue('CURRENT_GEO_POS_NAME').keep(VeltoConstants.currentGeoPosName);
  void deviceValue('GEOPOS_ACCURACY').keep(VeltoConstants.geoPosAccuracy);
}

/**
 * Makes sure that the current position is not older than a minute. Requests at the same time share one search. Quiet
 * ones that may go on without a position don't search again for a minute after a search in vain.
 */
export async function findPosition(isQuiet = false): Promise<void> {
  const isFresh = (time: number) => performance.now() - time < searchValidity;
  if (isFresh(lastFound) || (isQuiet && isFresh(lastMissed))) return;
  await (search ??= readPosition().finally(() => (search = undefined)));
}

/** Looks for the position without holding up the request at hand. Later requests send it. */
export async function followPosition(): Promise<void> {
  if (VeltoGlobal.getInstance().deviceOS === 'Other') return;
  try {
    if (!(await nativeShell.isLocationOn())) return;
    VeltoConstants.geoPosStatus = true;
    await findPosition();
  } catch (error) {
    if (!(error instanceof NativeFailure)) plainAlert(`Exception while parsing GeoPos:${messageOf(error)}`);
  }
}

const failures = [
  'An unknown error occurred.',
  'User denied the request for Geolocation.',
  'Location information is unavailable.',
  'The request to get user location timed out.',
];

/** Returns the question or message for the user when there is no position. */
function missingPositionText(error: unknown): string {
  const failure = failures[Number(error instanceof NativeFailure && error.reason)] ?? failures[0]!;
  const option = VeltoConstants.GEO_POS_OPTION;
  if (option === '1') return `Message : ${failure}\nDescription: Do you want to continue without GPS ?`;
  const isRequired = option === '2' || option === '3';
  return isRequired ? `${failure}\nPlease turn ON GPS and Try Again.` : 'Application Error : GPS Configuration';
}

async function ask(error: unknown): Promise<boolean> {
  const words = missingPositionText(error);
  if (VeltoConstants.GEO_POS_OPTION === '1') return VeltoAlertBox.getInstance().showConfirm(words);
  plainAlert(words);
  return false;
}

/** Tells the user that there is no position. Returns whether requests may be sent without one. */
export async function confirmMissingPosition(error: unknown): Promise<boolean> {
  isPositionWaived = await (question ??= ask(error).finally(() => (question = undefined)));
  return isPositionWaived;
}

/** Lets a quiet request go on without a position. Throws if the suite requires one. */
export function goOnQuietly(error: unknown): void {
  if (VeltoConstants.GEO_POS_OPTION !== '1') throw new SuiteFailure('gps', { words: missingPositionText(error) });
  lastMissed = performance.now();
}

/** Shows the device's location settings if the suite requires a position, and returns the device's answer. */
export async function checkGpsShowSetting(): Promise<unknown> {
  const state = VeltoGlobal.getInstance();
  const option = VeltoConstants.GEO_POS_OPTION;
  writeTraceLog(`In VeltoGlobal checkGpsShowSetting GPS_ENFORCED [${option}]`);
  const required = option === '2' || option === '3';
  if (!equalsIgnoreCase(state.callerInterface, 'MOBILE') || state.isHostedMode() || !required) return true;
  debugLog('In VeltoGlobal befor calling showGPSSettings');
  return nativeShell.exec('GpsTracking', 'showGPSSettings', [option]);
}
