import { Injectable } from '@angular/core';
import { escapeHtml, perSession } from '../../base/index.ts';
import { componentCopies, readPophelpAnswer } from '../../contract/index.ts';
import { page, userName } from '../core/page.ts';
import { isOutOfReach } from '../core/server.ts';

/** A row of a look-up; its `id` says what was chosen, with the keys at its end: "Albion Stores (C100)". */
export type LookupRow = Record<string, string> & { id: string };

export interface LookupRequest {
  OBJ_NAME: string;
  FIELD_NAME: string;
  SQL_INPUT?: string;
  EDITOR_ID?: string;
  FORM_NO?: string;
  /** Values of the form as XML. */
  PARAMXML?: string;
  PKVLAUE?: string;
  EDIT_FLAG?: string;
}

/** Keys of a chosen row. The name in front of them may have parentheses of its own. */
export const keysOf = (id: string): string[] =>
  (/\(([^()]*)\)\s*$/.exec(id)?.[1] ?? '')
    .split(',')
    .map((key) => key.trim())
    .filter(Boolean);
/** The one that a filter takes; a row without keys stands for itself. */
export const keyOf = (id: string): string => keysOf(id)[0] ?? id;
export const nameOf = (id: string): string => id.replace(/\s*\([^()]*\)\s*$/, '') || id;

/** Puts a row's texts into a layout, `<b>{{ NAME }}</b> {{CODE}}`: each once, and never as markup. */
export const fillLayout = (template: string, row: Record<string, unknown>): string =>
  template.replace(/\{\{\s*([^{}]*?)\s*\}\}/g, (placeholder, name: string) =>
    Object.hasOwn(row, name) ? escapeHtml(String(row[name] ?? '')) : placeholder,
  );

/** Look-ups that this session has asked the server for. An older copy is for times without a network only. */
const asked = perSession(() => new Set<string>());

/** The last answer of a look-up, and the request that it belongs to: other form values bring other rows. */
interface Copy {
  about: string;
  text: string;
}

/** Reads the rows of look-ups, and keeps them for the next time. */
@Injectable({ providedIn: 'root' })
export class PophelpService {
  async load(request: LookupRequest, typed = '', refresh = false): Promise<LookupRow[]> {
    const { OBJ_NAME, FIELD_NAME, EDITOR_ID, ...form } = request;
    const key = `${userName()}_${OBJ_NAME}.${FIELD_NAME}_${typed}`;
    const about = JSON.stringify(form);
    const kept = JSON.parse(componentCopies.get(key) ?? 'null') as Copy | null;
    const copy = kept?.about === about ? kept.text : undefined;
    if (copy !== undefined && !refresh && asked().has(key + about)) return this.read(copy);
    const parameters = {
      ...{ OBJ_NAME, ACTION: '', FIELD_NAME, ...form, EDITOR_ID: EDITOR_ID ?? '' },
      [FIELD_NAME.toUpperCase()]: typed,
      // Whatever the field is called.
      ACTION: 'AUTO_SEARCH_POPHELP',
    };
    try {
      const text = await page.askSuite({ servlet: 'RIAWizardHandlerServlet', parameters, quiet: true });
      const rows = this.read(text);
      componentCopies.put(key, JSON.stringify({ about, text } satisfies Copy));
      asked().add(key + about);
      return rows;
    } catch (error) {
      if (copy !== undefined && isOutOfReach(error)) return this.read(copy);
      throw error;
    }
  }

  /** The key stands in the first column, and the name in the one that goes into the field, or behind the key. */
  private read(text: string): LookupRow[] {
    const { rows, defaultCol } = readPophelpAnswer(text);
    return rows.map((row) => {
      const values = Object.values(row);
      const name = (defaultCol > 1 ? values[defaultCol - 1] : values[1]) ?? values[0] ?? '';
      return { ...row, id: row.id ?? `${name} (${values[0] ?? ''})` };
    });
  }
}
