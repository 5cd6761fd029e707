import { Injectable } from '@angular/core';
import {
  expectContent,
  expectNoRefusal,
  extractionServlet,
  readExtractedData,
  type ExtractedData,
} from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import type { ShownDocument } from '../documents/shown-document.ts';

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

  /** Sends the rows, and returns the server's message for the user. Requests with the same reference count once. */
  async uplodedDocumentsDetails(details: string, document: ShownDocument, reference: string): Promise<string> {
    const answer = await this.send('UPLOAD_DOCUMENT_DETAILS', details, document, reference);
    return expectNoRefusal(answer) || `The rows of ${document.name} are sent.`;
  }

  /** Sends the rows, and returns a spreadsheet of them. */
  async downloadExcelFile(details: string, document: ShownDocument): Promise<Blob> {
    const address = expectContent(await this.send('DOWNLOAD_EXCEL', details, document));
    return page.askFile({ servlet: address.trim(), quiet: true });
  }

  private send(ACTION: string, DATA: string, { id, name, type }: ShownDocument, reference?: string): Promise<string> {
    const parameters = { ACTION, DATA, DOC_ID: id, DOC_NAME: name, FILE_TYPE: type };
    const request = { servlet: extractionServlet, method: 'POST', parameters, reference } as const;
    return whileSaving((signal) => page.askSuite({ ...request, isRepeatable: true, quiet: true, signal }), 'Sending');
  }
}
