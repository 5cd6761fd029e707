import { Injectable } from '@angular/core';
import type { PophelpMetadata, RowValues } from '../../../../contract/index.ts';
import { loadLookup, openLookup } from '../../../lookup/open-lookup.ts';
import { keyOf, nameOf } from '../../../lookup/pophelp-service.ts';

/** The settings that the editor was opened with; all are texts. */
export interface EditorData {
  OBJ_NAME: string;
  STARTFORM: string;
  EDITOR_ID: string;
  EDIT_FLAG: string;
  PK_VALUES: string;
  NO_OF_FORMS: string;
  REF_SER: string;
}

/** Look-ups of the order editor's fields. */
@Injectable()
export class EditorPophelpService {
  compData!: EditorData;
  /** Fields that have a look-up, with its definition. */
  pophelpDataList: readonly PophelpMetadata[] = [];

  findDefinition(fieldName: string): PophelpMetadata | undefined {
    return this.pophelpDataList.find((definition) => definition.fieldName.toLowerCase() === fieldName.toLowerCase());
  }

  private questionOf(fieldName: string, typed: string, paramData: RowValues) {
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
        PKVLAUE: PK_VALUES && `${PK_VALUES}:`,
      },
    };
  }

  /** Lets the user choose a record for a field. Gives its key; null when he has left it. */
  async openSuggest(fieldName: string, value: string, title: string, paramData: RowValues): Promise<string | null> {
    const question = this.questionOf(fieldName, '', paramData);
    const answer = await openLookup({ ...question, title, chosen: value ? [value] : [] });
    return answer?.keys[0] ?? null;
  }

  /** Key of the record that a typed text means. The user is asked where several suit it; null when he has left that. */
  async findTyped(fieldName: string, typed: string, title: string, paramData: RowValues): Promise<string | null> {
    const question = this.questionOf(fieldName, typed, paramData);
    const rows = await loadLookup(question);
    const wanted = typed.trim().toLowerCase();
    const exact = rows.find(({ id }) => keyOf(id).toLowerCase() === wanted);
    const named = rows.filter(({ id }) => nameOf(id).toLowerCase() === wanted);
    const found = exact ?? (named.length === 1 ? named[0] : rows.length === 1 ? rows[0] : undefined);
    if (found) return keyOf(found.id);
    // A text without a matching record goes to the suite as it is, which reports the error.
    if (!rows.length) return typed;
    return (await openLookup({ ...question, title }))?.keys[0] ?? null;
  }
}
