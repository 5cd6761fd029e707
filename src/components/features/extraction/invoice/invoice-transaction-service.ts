import { Injectable } from '@angular/core';
import { getRandomNumber } from '../../../../base/index.ts';
import {
  componentCopies,
  expectContent,
  extractionServlet,
  readExtractedData,
  readOutcome,
  type ExtractedData,
  type SuiteFailure,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import type { ShownDocument } from '../documents/shown-document.ts';

/** Name under which the device keeps the reference of a document's rows until the server has confirmed them. */
const referenceKey = ({ id }: ShownDocument): string => `unconfirmed_rows_${id}`;

/** Asks the extraction service for the values of documents, and sends the corrected rows to the suite. */
@Injectable({ providedIn: 'root' })
export class InvoiceTransactionService {
  /** Returns the address of the extraction service. Empty if the company has none. */
  async getExtractionServiceConfiguration(signal?: AbortSignal): Promise<string> {
    const parameters = { ACTION: 'GET_EXTRACTION_SERVICE' };
    return (await page.askSuite({ servlet: extractionServlet, parameters, quiet: true, signal })).trim();
  }

  /** Extracts the values of a document. With an object name, they are named after the columns of that object. */
  async extract({ id }: ShownDocument, objName = '', signal?: AbortSignal): Promise<ExtractedData> {
    const servlet = await this.getExtractionServiceConfiguration(signal);
    if (!servlet) throw new Error('There is no service that reads documents. Please enter the values yourself.');
    const text = await page.askSuite({ servlet, parameters: { DOC_ID: id, OBJ_NAME: objName }, quiet: true, signal });
    try {
      return readExtractedData(text);
    } catch {
      throw new Error('The values of this document cannot be read. Please try again.');
    }
  }

  /**
   * Returns the reference under which a document's rows are sent. Rows whose answer got lost keep theirs, also when the
   * document is opened anew, since the server may have them.
   */
  referenceOf = (document: ShownDocument): string =>
    componentCopies.get(referenceKey(document)) ?? String(getRandomNumber());

  /** Sends the rows, and returns the server's message for the user. Requests with the same reference count once. */
  async uplodedDocumentsDetails(details: string, document: ShownDocument, reference: string): Promise<string> {
    const key = referenceKey(document);
    const wasSent = componentCopies.get(key) !== null;
    componentCopies.put(key, reference);
    try {
      const words = readOutcome(await this.send('UPLOAD_DOCUMENT_DETAILS', details, document, reference));
      componentCopies.remove(key);
      return words || `The rows of ${document.name} are sent.`;
    } catch (error) {
      const isRefused = (error as Partial<SuiteFailure>).reason === 'errors';
      if (isRefused && !wasSent) componentCopies.remove(key);
      throw error;
    }
  }

  /** Sends the rows, and returns a spreadsheet of them. */
  async downloadExcelFile(details: string, document: ShownDocument): Promise<Blob> {
    const address = expectContent(await this.send('DOWNLOAD_EXCEL', details, document));
    return page.askFile({ servlet: address.trim(), quiet: true });
  }

  private send(ACTION: string, DATA: string, { id, name, type }: ShownDocument, reference?: string): Promise<string> {
    const parameters = { ACTION, DATA, DOC_ID: id, DOC_NAME: name, FILE_TYPE: type };
    const isChange = reference !== undefined;
    const request = { servlet: extractionServlet, method: 'POST', parameters, reference, isChange } as const;
    return whileSaving((signal) => page.askSuite({ ...request, isRepeatable: true, quiet: true, signal }), 'Sending');
  }
}
