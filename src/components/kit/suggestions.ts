import { Injectable } from '@angular/core';
import { from, type Observable } from 'rxjs';
import { buildQueryString } from '../../base/index.ts';
import { lookupSearch, pastedList, wizardServlet } from '../../contract/index.ts';
import { nameOf, keyOf, readLookupRows, type LookupRow } from '../core/lookup-rows.ts';
import { page } from '../core/page.ts';

/** An entry that can be picked. Two are the same when their values are, whatever their letter case. */
export interface SuggestItem {
  value: string;
  displaySuggestText: string;
  displayChipText: string;
  /** Address of the entry's picture, "ERROR" after it has failed to load, or empty. */
  image: string;
}

/** Templates that turn rows into entries. Columns stand in angle brackets: `<strg_name>  (<locality_descr>)`. */
export interface DisplayMetadata {
  suggestMetadata?: string;
  chipMetadata?: string;
  /** The column that an entry stands for. */
  valueFields?: string;
}

export const isSameEntry = (one: string, other: string): boolean => one.toLowerCase() === other.toLowerCase();

/** Text of a column, whose name may differ in letter case between rows and metadata. */
function columnText(row: Record<string, unknown>, name: string): string {
  const key = Object.keys(row).find((column) => isSameEntry(column, name));
  return key ? String(row[key] ?? '') : '';
}

/** Makes entries of rows, and asks the server for those of an address. */
@Injectable({ providedIn: 'root' })
export class AutoSuggestService {
  /** Makes entries of rows. Without a template an entry shows as in a look-up: its name, and its key behind it. */
  transformData(rows: Record<string, unknown>[], isPophelp = false, metadata: DisplayMetadata = {}): SuggestItem[] {
    const { suggestMetadata, chipMetadata, valueFields } = metadata;
    return rows.map((row) => {
      const [first = '', second] = Object.values(row).map((value) => String(value ?? ''));
      const id = isPophelp && row.id ? String(row.id) : second ? `${second} (${first})` : first;
      const fill = (template: string | undefined, fallback: string) =>
        template?.replace(/<([^<>]+)>/g, (_, column: string) => columnText(row, column)) ?? fallback;
      return {
        value: valueFields ? columnText(row, valueFields) : isPophelp ? keyOf(id) : first,
        displaySuggestText: fill(suggestMetadata, id),
        displayChipText: fill(chipMetadata, nameOf(id)),
        image: columnText(row, 'image'),
      };
    });
  }

  /** Entries of a list that the server searches; `address` has its query already. */
  getChipListData(address: string, isPophelp = false, metadata?: DisplayMetadata): Observable<SuggestItem[]> {
    return from(this.load(address).then((rows) => this.transformData(rows, isPophelp, metadata)));
  }

  private async load(address: string): Promise<LookupRow[]> {
    const [servlet = '', query = ''] = address.split('?');
    const parameters = Object.fromEntries(new URLSearchParams(query));
    return readLookupRows(await page.askSuite({ servlet, parameters, quiet: true }));
  }
}

/** The look-up of a field, as the data source of a control with `isPophelp`. */
export const addressOfLookup = (object: string, field: string): string =>
  `/tarvex/${wizardServlet}?${buildQueryString(Object.entries(lookupSearch({ OBJ_NAME: object, FIELD_NAME: field })))}`;

/** Address of the entries that suit a typed text: a look-up takes it under its field's name. */
export function addressOfTyped(address: string, refId: string, text: string): string {
  const field = new URLSearchParams(address.split('?')[1]).get('FIELD_NAME')?.toUpperCase() ?? 'text';
  return `${address}&refid=${encodeURIComponent(refId)}&${field}=${encodeURIComponent(text)}`;
}
/** Address of the entries for a pasted list of values. */
export const addressOfList = (address: string, text: string): string =>
  `${address}&refid=${pastedList}&list=${encodeURIComponent(text)}`;
