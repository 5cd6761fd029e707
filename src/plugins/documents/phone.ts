import { messageOf } from '../../base/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import { extensionOf, readNewDocument } from '../core/index.ts';
import type { RecordDocuments } from './record-documents.ts';

/** Reads a message about a new document: its XML, followed by "~NAME~TYPE". */
function readPhoneDocument(text: string): DocumentEntry {
  const end = text.lastIndexOf('>') + 1;
  // The name of a file may hold a "~", too.
  const [, name = '', docType = ''] = /^~(.*)~([^~]*)$/.exec(text.slice(end).trim()) ?? [];
  const document = readNewDocument(text.slice(0, end));
  return { ...document, name, fileType: extensionOf(name), docType };
}

/** The user's phone, by which he can take a picture while he works at a computer. */
export class Phone {
  private stop = () => {};

  constructor(
    private readonly documents: RecordDocuments,
    private readonly docType: string,
  ) {}

  async isRegistered(): Promise<boolean> {
    const devices = await this.documents.askForData('GET_REGISTERED_DEVICE').catch(() => '');
    return devices.trim() !== '';
  }

  /**
   * Asks the phone for a picture, and returns a message for the user: whether the phone was reached. `onDocument` is
   * called when the picture has arrived.
   */
  async requestPicture(onDocument: (document: DocumentEntry) => void): Promise<string> {
    this.dispose();
    this.stop = this.documents.surroundings.listenToPhone!((text) => {
      if (!text) return;
      this.dispose();
      onDocument(readPhoneDocument(text));
    });
    try {
      const answer = await this.documents.ask('SEND_PUSH_NOTIFICATION', { DOC_TYPE_ATTACH: this.docType });
      return answer.trim() ? 'NOTIFICATION SENT ON YOUR DEVICE. PLEASE CHECK.' : 'No Notification send.';
    } catch (error) {
      return `Error: ${messageOf(error)}`;
    }
  }

  dispose(): void {
    this.stop();
    this.stop = () => {};
  }
}
