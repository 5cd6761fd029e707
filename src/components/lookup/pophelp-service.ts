import { Injectable } from '@angular/core';
import { escapeHtml, perSession } from '../../base/index.ts';
import { componentCopies, lookupSearch, wizardServlet, type LookupRequest } from '../../contract/index.ts';
import { readLookupRows, type LookupRow } from '../core/lookup-rows.ts';
import { page, userName } from '../core/page.ts';
import { isOutOfReach } from '../core/server.ts';

export { keyOf, keysOf, nameOf, type LookupRow } from '../core/lookup-rows.ts';

/** Puts a row's texts into a template, `<b>{{ NAME }}</b> {{CODE}}`: each once, and never as markup. */
export const fillTemplate = (template: string, row: Record<string, unknown>): string =>
  template.replace(/\{\{\s*([^{}]*?)\s*\}\}/g, (placeholder, name: string) =>
    Object.hasOwn(row, name) ? escapeHtml(String(row[name] ?? '')) : placeholder,
  );

/** Look-ups that were loaded in this session. Copies of earlier sessions are used only without a network. */
const loadedLookups = perSession(() => new Set<string>());

/** A stored answer (`text`), and the form values of its request (`about`): others bring other rows. */
interface Copy {
  about: string;
  text: string;
}

/** Reads a stored copy. Earlier versions of the app stored the answer alone, which belongs to no request. */
function readCopy(key: string): Copy | null {
  try {
    return JSON.parse(componentCopies.get(key) ?? 'null') as Copy | null;
  } catch {
    return null;
  }
}

/** Reads the rows of look-ups, and keeps them for the next time. */
@Injectable({ providedIn: 'root' })
export class PophelpService {
  async load(request: LookupRequest, typed = '', refresh = false, signal?: AbortSignal): Promise<LookupRow[]> {
    const { OBJ_NAME, FIELD_NAME, EDITOR_ID: _, ...form } = request;
    const key = `${userName()}_${OBJ_NAME}.${FIELD_NAME}_${typed}`;
    const about = JSON.stringify(form);
    const storedCopy = readCopy(key);
    const copy = storedCopy?.about === about ? storedCopy.text : undefined;
    if (copy !== undefined && !refresh && loadedLookups().has(key + about)) return readLookupRows(copy);
    const parameters = lookupSearch(request, typed);
    try {
      const text = await page.askSuite({ servlet: wizardServlet, parameters, quiet: true, signal });
      const rows = readLookupRows(text);
      componentCopies.put(key, JSON.stringify({ about, text } satisfies Copy));
      loadedLookups().add(key + about);
      return rows;
    } catch (error) {
      if (copy !== undefined && isOutOfReach(error)) return readLookupRows(copy);
      throw error;
    }
  }
}
