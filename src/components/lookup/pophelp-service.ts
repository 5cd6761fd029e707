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

/** Reads the rows of look-ups, and keeps them for the next time. */
@Injectable({ providedIn: 'root' })
export class PophelpService {
  async load(request: LookupRequest, typed = '', refresh = false): Promise<LookupRow[]> {
    const { FIELD_NAME } = request;
    const key = `${userName()}_${request.OBJ_NAME}.${FIELD_NAME}_${typed}`;
    const copy = componentCopies.get(key);
    if (copy && !refresh && asked().has(key)) return this.read(copy);
    const parameters = { ACTION: 'AUTO_SEARCH_POPHELP', ...request, [FIELD_NAME.toUpperCase()]: typed };
    try {
      const text = await page.askSuite({ servlet: 'RIAWizardHandlerServlet', parameters, quiet: true });
      const rows = this.read(text);
      componentCopies.put(key, text);
      asked().add(key);
      return rows;
    } catch (error) {
      if (copy && isOutOfReach(error)) return this.read(copy);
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
