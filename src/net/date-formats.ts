import { messageOf, VeltoConstants, writeLog } from '../base/index.ts';
import { readServerInfo, serverInfoQuestion, type ServerInfo } from '../contract/index.ts';
import { deviceValue } from '../storage/index.ts';
import { getHostUrl, originOf } from './address.ts';
import { askSuite } from './ask.ts';
import { SuiteFailure } from './failure.ts';

const dateFormat = deviceValue('APPL_DATE_FORMAT');
const dateTimeFormat = deviceValue('APPL_DATETIME_FORMAT');
/** Origin of the server that has named these formats. */
const formatsServer = deviceValue('APPL_FORMATS_SERVER');

/** Whether the app does not know yet in which form this session's server writes days. */
let isUnknown = false;
let asking: Promise<void> | undefined;

function setFormats(info: ServerInfo): void {
  VeltoConstants.applDateFormat = info.dateFormat || VeltoConstants.applDateFormat;
  VeltoConstants.applDateTimeFormat = info.dateTimeFormat || VeltoConstants.applDateTimeFormat;
  isUnknown = false;
}

/** Uses the formats in which the server writes days and times, and stores them for a start without a network. */
export async function keepDateFormats(info: ServerInfo, address: string): Promise<void> {
  setFormats(info);
  await dateFormat.keep(VeltoConstants.applDateFormat);
  await dateTimeFormat.keep(VeltoConstants.applDateTimeFormat);
  await formatsServer.keep(originOf(address));
}

const readStored = async (): Promise<ServerInfo> => ({
  dateFormat: (await dateFormat.read()) ?? '',
  dateTimeFormat: (await dateTimeFormat.read()) ?? '',
});

async function findDateFormats(): Promise<void> {
  const address = getHostUrl();
  const info = await askSuite({ ...serverInfoQuestion, quiet: true, patience: 20_000 })
    .then(readServerInfo)
    .catch((error) => void writeLog(`The server's date formats are not known: ${messageOf(error)}`));
  if (info) return keepDateFormats(info, address);
  const stored = await readStored();
  if ((await formatsServer.read()) !== originOf(address) || !stored.dateFormat)
    throw new SuiteFailure('network', {
      words: 'The form in which the suite writes dates is not known yet. Please connect to the network and try again.',
    });
  setFormats(stored);
}

/** Called when a session begins without the app's own sign-in, which asks for the formats. */
export function expectDateFormats(): void {
  isUnknown = true;
  asking = undefined;
}

/**
 * Uses the stored formats, for a connection to the server at `address`. If another server has named them, the next
 * editor asks this one before it opens.
 */
export async function useStoredDateFormats(address: string): Promise<void> {
  const server = await formatsServer.read();
  if (server && server !== originOf(address)) expectDateFormats();
  else setFormats(await readStored());
}

/**
 * Makes sure that days are written as the server reads them. Throws if it has not told that, and no earlier session
 * with it has either: a guess could exchange day and month.
 */
export async function ensureDateFormats(): Promise<void> {
  if (!isUnknown) return;
  asking ??= findDateFormats().finally(() => (asking = undefined));
  await asking;
}
