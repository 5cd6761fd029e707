import { Injectable } from '@angular/core';
import { defer, type Observable } from 'rxjs';
import { messageOf, pageStore, writeLog } from '../../../../base/index.ts';

/** Reads JSON files that come with the bundle. */
@Injectable()
export class JsonAssetService {
  /** Address of the suite's server. The files do not come from there, but with the page. */
  readonly hostUrl = this.getHostURL();

  /**
   * Reads a file by its name without the ending. Fails with the response itself when the server does not have the file.
   */
  getJsonData<Data extends object>(name: string): Observable<Partial<Data>> {
    return defer(async () => {
      const response = await fetch(`angplugin/assets/${encodeURIComponent(name)}.json`);
      if (!response.ok) throw response;
      return this.extractData<Data>(response);
    });
  }

  /** The content of a file; an empty object when the file is empty. */
  async extractData<Data extends object>(response: Response): Promise<Partial<Data>> {
    return ((JSON.parse((await response.text()).trim() || 'null') as Data | null) ?? {}) as Partial<Data>;
  }

  /** A stream that fails with the reason in words: `getJsonData(name).pipe(catchError(assets.handleError))`. */
  readonly handleError = (error: unknown): Observable<never> =>
    defer(async () => {
      const text = error instanceof Response ? await failureTextOf(error) : messageOf(error);
      writeLog(`Service handleError: ${text}`);
      throw new Error(text);
    });

  getHostURL(): string {
    return pageStore().getItem('HOST_URL') ?? '';
  }
}

async function failureTextOf(response: Response): Promise<string> {
  const text = await response.text();
  let body: unknown = text;
  try {
    body = JSON.parse(text);
  } catch {
    // The answer is a web page, or empty.
  }
  const reason = (body as { error?: unknown } | null)?.error || JSON.stringify(body);
  return `${response.status} - ${response.statusText} ${String(reason)}`;
}
