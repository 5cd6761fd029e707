import { messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';

type Sent = Pick<DocumentEntry, 'id' | 'name' | 'fileType'>;

/** The part of the page that has the document. */
export interface Sender {
  userId(): string;
  addressOf(document: Sent): string;
  show(document: Sent): void;
}

/** Data on the window with which the native shell repeats a transfer. */
interface Transfers {
  globalVal?: { DI: string; FN: string; FT: string };
  reconnect?: () => Promise<void>;
}
const page = window as { btle?: Transfers };

let sender: Sender | undefined;

/** The shell gets the document by its address. No password goes along: it has the user's session. */
const send = ({ id, name, fileType }: Sent, from: Sender) =>
  nativeShell.exec('VideoPlayer', 'connect', [id, from.userId(), '', name, from.addressOf({ id, name, fileType })]);

/** Repeats the last transfer. The shell may answer that the file is to be opened here. */
async function reconnect(): Promise<void> {
  const { DI: id, FN: name, FT: fileType } = page.btle?.globalVal ?? {};
  if (!id || !name || !fileType || !sender) return;
  try {
    if ((await send({ id, name, fileType }, sender)) === 'OpenFile') sender.show({ id, name, fileType });
  } catch (error) {
    writeLog(`Exception in reconnect : ${messageOf(error)}`);
  }
}

export function installBLEReconnect(): void {
  (page.btle ??= {}).reconnect ??= reconnect;
}

/** Hands a document to the device that is connected by Bluetooth. */
export async function connectBLEDevice(document: Sent, from: Sender): Promise<void> {
  sender = from;
  (page.btle ??= {}).globalVal = { DI: document.id, FN: document.name, FT: document.fileType };
  try {
    await send(document, from);
  } catch (error) {
    writeLog(`${document.name} was not sent by Bluetooth: ${messageOf(error)}`);
  }
}
