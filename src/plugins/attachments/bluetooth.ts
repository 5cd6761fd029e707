import { messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';

type SentDocument = Pick<DocumentEntry, 'id' | 'name' | 'fileType'>;

/** Functions of the plugin that sends a document. */
export interface Sender {
  userId(): string;
  addressOf(document: SentDocument): string;
  show(document: SentDocument): void;
}

/** Data on the window with which the native shell repeats a transfer. */
interface Transfers {
  globalVal?: { DI: string; FN: string; FT: string };
  reconnect?: () => Promise<void>;
}
const page = window as { btle?: Transfers };

let sender: Sender | undefined;

/** Lets the shell load and send a document. The password stays empty, because the shell has the user's session. */
const send = ({ id, name, fileType }: SentDocument, from: Sender) =>
  nativeShell.exec('VideoPlayer', 'connect', [id, from.userId(), '', name, from.addressOf({ id, name, fileType })]);

/** Repeats the last transfer. If the shell answers "OpenFile", the document is opened on this device. */
async function reconnect(): Promise<void> {
  const { DI: id, FN: name, FT: fileType } = page.btle?.globalVal ?? {};
  if (!id || !name || !fileType || !sender) return;
  try {
    if ((await send({ id, name, fileType }, sender)) === 'OpenFile') sender.show({ id, name, fileType });
  } catch (error) {
    writeLog(`Exception in reconnect : ${messageOf(error)}`);
  }
}

/** Adds the function `btle.reconnect` to the window. The native shell calls it to repeat a transfer. */
export function installBLEReconnect(): void {
  (page.btle ??= {}).reconnect ??= reconnect;
}

/** Sends a document to the device that is connected by Bluetooth. Returns its answer; empty after a failure. */
export async function connectBLEDevice(document: SentDocument, from: Sender): Promise<string> {
  sender = from;
  (page.btle ??= {}).globalVal = { DI: document.id, FN: document.name, FT: document.fileType };
  try {
    return String((await send(document, from)) ?? '');
  } catch (error) {
    writeLog(`${document.name} was not sent by Bluetooth: ${messageOf(error)}`);
    return '';
  }
}
