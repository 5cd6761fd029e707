import { xmlElement } from '../../base/index.ts';
import type { LookupRequest } from '../../contract/index.ts';
import { currentApplication } from '../core/application.ts';
import { openOverlay } from '../core/open-overlay.ts';
import type { TreeLayout } from '../kit/treeview.ts';
import { PophelpPickerComponent } from './pophelp-picker.ts';
import { keyOf, nameOf, PophelpService, type LookupRow } from './pophelp-service.ts';

/** The field whose look-up is asked, and what its form holds so far. */
export interface LookupQuestion {
  object: string;
  field: string;
  /** The text that stands in the field so far. */
  typed?: string;
  /** Values of the form, by field. */
  values?: Record<string, unknown>;
  /** Further fields of the request, as far as the form has them. */
  request?: Partial<Omit<LookupRequest, 'OBJ_NAME' | 'FIELD_NAME' | 'PARAMXML'>>;
}

/** How the look-up shows its rows, and which of them the user may choose. */
interface LookupView {
  title?: string;
  /** True when the user may choose more than one row. */
  several?: boolean;
  /** Keys of the rows that are chosen already. */
  chosen?: readonly string[];
  /** Template of a row, with placeholders: `<b>{{NAME}}</b> {{CITY}}`. */
  layout?: string;
  /** Shows rows under the ones that they name: `{ value: 'cust_code', parent: 'head_office' }`. */
  tree?: TreeLayout;
}

export interface LookupAnswer {
  /** Names of the chosen rows, joined by ", ". */
  value: string;
  /** One key for each row; `keysOf(row.id)` has all parts of a composite one. */
  keys: string[];
  rows: LookupRow[];
}

function requestOf({ object, field, values, request }: LookupQuestion): LookupRequest {
  const fields = Object.entries(values ?? {}).map(([name, value]) => xmlElement(name, {}, String(value ?? '')));
  return {
    ...{ SQL_INPUT: '', FORM_NO: '', ...request },
    OBJ_NAME: object,
    FIELD_NAME: field,
    PARAMXML: values ? xmlElement('Detail1', {}, { xml: fields.join('') }) : '',
  };
}

/** Rows of a look-up, for suggestions. */
export const loadLookup = (question: LookupQuestion, signal?: AbortSignal): Promise<LookupRow[]> =>
  currentApplication().injector.get(PophelpService).load(requestOf(question), question.typed, false, signal);

/** Lets the user choose from a look-up, in a window over the page. Null when he closes it without a choice. */
export async function openLookup(question: LookupQuestion & LookupView): Promise<LookupAnswer | null> {
  const { title = '', typed = '', several = false, chosen = [], layout = '', tree } = question;
  const overlay = openOverlay<LookupRow[]>(PophelpPickerComponent, {
    title,
    inputs: {
      request: requestOf(question),
      typed,
      layout: tree ?? layout,
      layoutTemplName: tree ? 'datatree' : 'simple',
      multi_opt: several ? '1' : '0',
      filterValue: chosen,
      showHeader: false,
      showSearch: true,
    },
    outputs: {
      onSelectPophelpDetails: (rows: LookupRow[]) => overlay.close(rows),
      onClose: () => overlay.close(),
    },
    height: '560px',
  });
  const rows = await overlay.closed;
  return rows
    ? { value: rows.map(({ id }) => nameOf(id)).join(', '), keys: rows.map(({ id }) => keyOf(id)), rows }
    : null;
}
