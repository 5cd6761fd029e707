import { messageOf } from '../../base/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import { readNewDocument } from '../core/index.ts';
import type { RecordDocuments } from './record-documents.ts';

/** XML of the stored document, its file's name, and its document type. */
function readDelegated(text: string): DocumentEntry {
  const end = text.lastIndexOf('>') + 1;
  const [, name = '', docType = ''] = text.slice(end).split('~');
  const document = readNewDocument(text.slice(0, end));
  return { ...document, name, fileType: name.slice(name.lastIndexOf('.') + 1), docType };
}

/** The user's phone, which takes a picture for somebody who sits at a computer. */
export class Phone {
  private stop = () => {};

  constructor(
    private readonly documents: RecordDocuments,
    private readonly docType: string,
  ) {}

  async isThere(): Promise<boolean> {
    const devices = await this.documents.ask('GET_REGISTERED_DEVICE').catch(() => '');
    return devices.trim() !== '';
  }

  /**
   * Asks the phone for a picture, and gives a text about the result for the user. `arrived` gets the document later.
   */
  async ask(arrived: (document: DocumentEntry) => void): Promise<string> {
    this.dispose();
    this.stop = this.documents.surroundings.listenToPhone!((text) => {
      if (!text) return;
      this.dispose();
      arrived(readDelegated(text));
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
