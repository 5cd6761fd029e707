import { inject, Injectable } from '@angular/core';
import { writeLog } from '../../../base/index.ts';
import {
  newShippingCodesPath,
  shippingCodesPath,
  type ContentRecord,
  type ShippingCodes,
} from '../../../contract/index.ts';
import { askForJson } from '../../core/server.ts';
import { ContentSandbox } from '../content/sandbox.ts';

/** Asks the suite's warehouse system (WMS) for the codes of shipping notices. Failures go to the caller. */
@Injectable({ providedIn: 'root' })
export class WMSService {
  private readonly library = inject(ContentSandbox);
  /** The document that was selected in the library when the last request began. */
  content: ContentRecord | null = null;

  getQRData(asnNo: string): Promise<ShippingCodes> {
    return this.ask(`${shippingCodesPath}?asnNo=${encodeURIComponent(asnNo)}`);
  }
  regenrateQrData(asnNo: string, line: string, reference: string): Promise<ShippingCodes> {
    return this.ask([newShippingCodesPath, ...[asnNo, line, reference].map(encodeURIComponent)].join('/'));
  }

  private ask(path: string): Promise<ShippingCodes> {
    this.content = this.library.getSelectedContent();
    writeLog(`##### htmlPage rest service ==>${this.library.getHostUrl()}/tarvex/${path}`);
    return askForJson({ servlet: path });
  }
}
