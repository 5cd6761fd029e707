import {
  debugLog,
  equalsIgnoreCase,
  messageOf,
  nullToEmpty,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
  writeLog,
} from '../base/index.ts';
import { NativeFailure, nativeShell } from '../bridges/index.ts';
import { plainPophelpAnswer, wizardServlet, type PophelpRow } from '../contract/index.ts';
import { askForChange, tellFailure } from '../net/index.ts';
import { MVeltoPopHelp } from '../widgets/inputs/index.ts';

/** Services of the device that page scripts and components ask for by name. */

interface ServiceCallbacks {
  onSuccess(text: string): void;
  onFailure(text: string): void;
}

const scanners: Record<'ios' | 'other', [service: string, options: unknown]> = {
  ios: [
    'BarcodeScanner',
    {
      showFlipCameraButton: true,
      showTorchButton: true,
      formats: 'QR_CODE,PDF_417',
      orientation: 'landscape',
      disableAnimations: true,
      disableSuccessBeep: false,
    },
  ],
  other: ['CsZBar', { flash: 'off' }],
};

/** Reads a barcode with the camera. */
export async function scanBarcode(system: string, { onSuccess, onFailure }: ServiceCallbacks): Promise<void> {
  const [service, options] = scanners[equalsIgnoreCase(system, 'ios') ? 'ios' : 'other'];
  let text;
  try {
    const read = await nativeShell.exec<string | { text: string }>(service, 'scan', [options]);
    text = typeof read === 'object' ? read.text : String(read);
  } catch (error) {
    plainAlert(`Scanning failed: ${messageOf(error)}`);
    return onFailure(messageOf(error));
  }
  onSuccess(text);
}

type WatchFace = Partial<{
  isWatchConnected(success: () => void, failure: () => void): void;
  shareCredentialForWatch(texts: string[]): void;
}>;

/**
 * Sends three texts to the connected watch, if there is one. The caller decides what they are. The watch gets the last
 * one first.
 */
export function shareWithWatch(a: string, b: string, c: string): void {
  const { WatchPlugin: watch } = (window as { plugins?: { WatchPlugin?: WatchFace } }).plugins ?? {};
  if (!watch) return writeLog('This device knows no watch.');
  if (!watch.isWatchConnected || !watch.shareCredentialForWatch)
    return writeLog('Either isWatchConnected or shareCredentialForWatch or both function(s) not available !');
  watch.isWatchConnected(
    () => watch.shareCredentialForWatch?.([c, a, b]),
    () => writeLog('Inside on failure !'),
  );
}

type CallEntry = Record<string, string | number>;

/** Reads the device's calls with numbers that begin with +91, as JSON. */
export function getCallLog({ onSuccess, onFailure }: ServiceCallbacks): void {
  const filter = { name: 'number', operator: 'like', value: '+91%' };
  nativeShell.exec('CallLog', 'getCallLog', [[filter]]).then(
    (entries) => onSuccess(JSON.stringify(entries)),
    (error) => onFailure(JSON.stringify(error instanceof NativeFailure ? error.reason : messageOf(error))),
  );
}

async function sendCalls(entries: CallEntry[]): Promise<void> {
  const parameters = { ACTION: 'CALL_LOG_DATA', RESULT: JSON.stringify(entries) };
  try {
    await askForChange({ servlet: wizardServlet, parameters, method: 'POST' }, 'unknown');
  } catch (error) {
    tellFailure(error, 'Exception ');
  }
}

/** Lets the user choose among the device's calls, and sends them to the suite. */
export function uploadCallLog(): void {
  getCallLog({
    onFailure: (reason) => plainAlert(`The calls cannot be read: ${reason}`),
    onSuccess(json) {
      const entries = new Map<PophelpRow, CallEntry>();
      for (const entry of JSON.parse(json) as CallEntry[]) {
        const { cachedName: name, number, date, duration } = entry;
        const time = date ? new Date(Number(date)).toLocaleString() : '';
        entries.set(
          { name: nullToEmpty(name), number: nullToEmpty(number), time, seconds: nullToEmpty(duration) },
          entry,
        );
      }
      const answer = { ...plainPophelpAnswer, title: 'Calls', multiple: true, rows: [...entries.keys()] };
      const columns = ['number', 'name', 'time', 'seconds'];
      const onChosen = (chosen: PophelpRow[]) => {
        if (chosen.length) void sendCalls(chosen.map((row) => entries.get(row)!));
      };
      new MVeltoPopHelp(answer, { columns, onChosen }).show();
    },
  });
}

/** Sends the positions that the shell has recorded to the suite. */
export async function storeGpsTrackingRecords(records: string, updateSource: string): Promise<void> {
  if (records === 'false') return debugLog('No GeoFence Record found');
  if (nativeShell.networkType() === 'none' && !VeltoGlobal.getInstance().offline) return plainAlert('Poor Network');
  const parameters = {
    ACTION: 'STORE_GPSTRACKING_RECORDS',
    RESULT: records,
    DEVICEID: VeltoConstants.deviceUuid,
    UPDATE_SOURCE: updateSource,
  };
  try {
    await askForChange({ servlet: 'WEBQXTRIARequestHandlerServlet', parameters, quiet: true }, 'unknown');
  } catch (error) {
    tellFailure(error, 'Error :getGeoFenceRecord :: ');
  }
}

/** Reads the recorded positions between two times and sends them to the suite. */
export async function getGeoFenceRecord(from: string, to: string, updateSource: string): Promise<void> {
  try {
    const records = await nativeShell.exec('GpsTracking', 'getGeoFenceRecords', [from, to]);
    await storeGpsTrackingRecords(String(records), updateSource);
  } catch (error) {
    debugLog(`No GeoFence records: ${messageOf(error)}`);
  }
}
