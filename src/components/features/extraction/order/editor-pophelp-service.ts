import { inject, Injectable } from '@angular/core';
import type { PophelpMetadata, RowValues } from '../../../../contract/index.ts';
import { loadLookup, openLookup } from '../../../lookup/open-lookup.ts';
import { keyOf, nameOf } from '../../../lookup/pophelp-service.ts';
import { EditorRequestService } from './editor-request-service.ts';

/** The settings with which the editor was opened. All are texts. */
export interface EditorData {
  OBJ_NAME: string;
  OBJ_TYPE?: string;
  /** Number of the form that the editor begins with. */
  STARTFORM: string;
  /** Names the open editor to the suite, which holds the same order meanwhile. */
  EDITOR_ID: string;
  /** "A" adds an order, "E" edits one, "V" only shows it. */
  EDIT_FLAG: string;
  /** Key of the order; empty for a new one. */
  PK_VALUES: string;
  NO_OF_FORMS: string;
  /** Code by which documents name the object: "S-ORD". */
  REF_SER: string;
}

/** Looks records up for the order editor's fields. */
@Injectable()
export class EditorPophelpService {
  private readonly requests = inject(EditorRequestService);
  compData!: EditorData;
  /** Fields that have a look-up, with its definition. */
  pophelpDataList: readonly PophelpMetadata[] = [];

  findDefinition(fieldName: string): PophelpMetadata | undefined {
    return this.pophelpDataList.find((definition) => definition.fieldName.toLowerCase() === fieldName.toLowerCase());
  }

  /** Describes the look-up of a field. `paramData` are the values of its row. */
  private lookupOf(fieldName: string, typed: string, paramData: RowValues) {
    const { OBJ_NAME, STARTFORM, EDITOR_ID, EDIT_FLAG, PK_VALUES } = this.compData;
    return {
      object: OBJ_NAME,
      field: fieldName,
      typed,
      values: paramData,
      request: {
        SQL_INPUT: this.findDefinition(fieldName)?.sqlInput ?? '',
        // The suite expects the start form here, whichever form holds the field.
        FORM_NO: STARTFORM,
        EDITOR_ID,
        EDIT_FLAG,
        PKVLAUE: PK_VALUES && `${PK_VALUES}:`, // the suite's own spelling
      },
    };
  }

  /** Lets the user choose a record for a field. Returns its key, or null if he closes the list. */
  async openSuggest(fieldName: string, value: string, title: string, paramData: RowValues): Promise<string | null> {
    const lookup = this.lookupOf(fieldName, '', paramData);
    const answer = await openLookup({ ...lookup, title, chosen: value ? [value] : [] });
    return answer?.keys[0] ?? null;
  }

  /**
   * Returns the key of the record that a typed text names. If several records match, the user chooses one. Null if he
   * closes the list.
   */
  async findTyped(fieldName: string, typed: string, title: string, paramData: RowValues): Promise<string | null> {
    const lookup = this.lookupOf(fieldName, typed, paramData);
    const rows = await this.requests.untilStopped((signal) => loadLookup(lookup, signal));
    const lowerText = typed.trim().toLowerCase();
    const exact = rows.find(({ id }) => keyOf(id).toLowerCase() === lowerText);
    const named = rows.filter(({ id }) => nameOf(id).toLowerCase() === lowerText);
    const match = exact ?? (named.length === 1 ? named[0] : rows.length === 1 ? rows[0] : undefined);
    if (match) return keyOf(match.id);
    // A text without a matching record goes to the suite as it is, which reports the error.
    if (!rows.length) return typed;
    return (await openLookup({ ...lookup, title }))?.keys[0] ?? null;
  }
}
