import { Injectable } from '@angular/core';
import { page } from '../../core/page.ts';

/** Asks the suite for tags, and for the records that have them. */
@Injectable({ providedIn: 'root' })
export class TagDetailsService {
  getHostURL(): string {
    return page.getQVHostURL();
  }

  getEncodedParamString(parameters: ReadonlyMap<string, string>): string {
    return [...parameters].map((pair) => pair.map(encodeURIComponent).join('=')).join('&');
  }

  /** Takes encoded parameters. */
  getTagDetailsResponse(parameters: string): Promise<string> {
    return page.askSuite({ servlet: `WEBQXTRIARequestHandlerServlet?${parameters}`, quiet: true });
  }
}
