import { Injectable } from '@angular/core';
import { page } from '../../core/page.ts';

/** Asks the suite for tagged records. */
@Injectable({ providedIn: 'root' })
export class TagDetailsService {
  getHostURL(): string {
    return page.getQVHostURL();
  }

  getEncodedParamString(parameters: ReadonlyMap<string, string>): string {
    return [...parameters].map((pair) => pair.map(encodeURIComponent).join('=')).join('&');
  }

  /** Returns the answer as text. `parameters` come from `getEncodedParamString`. */
  getTagDetailsResponse(parameters: string): Promise<string> {
    return page.askSuite({ servlet: `WEBQXTRIARequestHandlerServlet?${parameters}`, quiet: true });
  }
}
