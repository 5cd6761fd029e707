import { Injectable } from '@angular/core';
import { extractionServlet, readExtractedData, type ExtractedData } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { whileSaving } from '../../../core/server.ts';
import type { ShownDocument } from '../documents/shown-document.ts';

/** Returns the text of an answer. Throws when the answer is empty or "false". */
const refuse = (answer: string): string => {
  const text = answer.trim();
  if (!text || text === 'false') throw new Error('The server has not taken the rows. Please try again.');
  return text;
};

/** Has documents read by the extraction service, and sends the rows that were made of them. */
@Injectable({ providedIn: 'root' })
export class InvoiceTransactionService {
  /** Address of the extraction service; empty without one. */
  async getExtractionServiceConfiguration(): Promise<string> {
    const parameters = { ACTION: 'GET_EXTRACTION_SERVICE' };
    return (await page.askSuite({ servlet: extractionServlet, parameters, quiet: true })).trim();
  }

  /** Reads the values out of a document. With the name of an object, they have the names of its columns. */
  async extract({ id }: ShownDocument, objName = ''): Promise<ExtractedData> {
    const servlet = await this.getExtractionServiceConfiguration();
    if (!servlet) throw new Error('There is no service that reads documents. Please enter the values yourself.');
    const text = await page.askSuite({ servlet, parameters: { DOC_ID: id, OBJ_NAME: objName }, quiet: true });
    try {
      return readExtractedData(text);
    } catch {
      throw new Error('The values of this document cannot be read. Please try again.');
    }
  }

  /** Sends the rows, and resolves to the server's words for the user. The same reference counts once. */
  async uplodedDocumentsDetails(details: string, document: ShownDocument, reference: string): Promise<string> {
    return refuse(await this.send('UPLOAD_DOCUMENT_DETAILS', details, document, reference));
  }

  /** Sends the rows, and resolves to a spreadsheet of them. */
  async downloadExcelFile(details: string, document: ShownDocument): Promise<Blob> {
    const address = refuse(await this.send('DOWNLOAD_EXCEL', details, document));
    return page.askFile({ servlet: address, quiet: true });
  }

  private send(ACTION: string, DATA: string, { id, name, type }: ShownDocument, reference?: string): Promise<string> {
    const parameters = { ACTION, DATA, DOC_ID: id, DOC_NAME: name, FILE_TYPE: type };
    const question = { servlet: extractionServlet, method: 'POST', parameters, reference } as const;
    return whileSaving((signal) => page.askSuite({ ...question, isRepeatable: true, quiet: true, signal }), 'Sending');
  }
}
