import { plainAlert } from './alert.ts';
import { debugLog } from './log.ts';
import { DynamicHashMap } from './maps.ts';
import { messageOf } from './texts.ts';

/** Returns `key=value&…`, without a leading "?". Callers pass plain values, because this function encodes them. */
export function buildQueryString(params: Iterable<[string, string | null]>): string {
  return [...params]
    .map(([key, value]) => `${encodeURIComponent(key)}=${encodeURIComponent(value ?? 'null')}`)
    .join('&');
}

/** Returns the value of the parameter `dummyInt`. It differs in each request, so that no cache answers. */
export function dummyInt(): string {
  return String(Date.now());
}

/** A table whose current row has values for request parameters. */
export interface ValueTable {
  getValue(fieldName: string): string | null;
}

/**
 * Fields whose values page scripts send as request parameters, and the sources of these values. A field of
 * `lookupFieldList` is read from the table's current row, or from the map if there is no table; any other field is read
 * from the map. A field that the map lacks is sent as it stands in `fieldList`.
 */
export interface FieldParameters {
  fieldList: string[];
  /** Name of the parameter for each field of `fieldList`. */
  paramList: string[];
  lookupFieldList?: string[] | null;
  /** Whether `lookupFieldList` counts. */
  lookupEnabled: boolean;
  table?: ValueTable | null;
  valueMap?: DynamicHashMap | null;
}

function resolveParameters(from: FieldParameters): DynamicHashMap {
  const { fieldList, paramList, lookupFieldList, lookupEnabled, table, valueMap } = from;
  const params = new DynamicHashMap();
  fieldList.forEach((field, index) => {
    const name = paramList[index];
    if (name === undefined) throw new Error(`no parameter name for the field ${field}`);
    if (lookupEnabled && lookupFieldList?.includes(field)) {
      if (table) params.set(name, table.getValue(field));
      else if (valueMap) params.set(name, valueMap.get(field) ?? null);
    } else params.set(name, valueMap?.has(field) ? valueMap.get(field)! : field);
  });
  return params;
}

/** Returns the parameters as a query string. */
export function getQueryParam(from: FieldParameters): string {
  try {
    return buildQueryString(resolveParameters(from));
  } catch (error) {
    plainAlert(`Exception in getQueryParam[${messageOf(error)}]`);
    return '';
  }
}

/** Returns the parameters as JSON, after the name of the field that they are for. */
export function getJsonParam(from: FieldParameters, fieldName: string): string {
  try {
    debugLog(`getJsonParam fieldName : [${fieldName}]`);
    const params = resolveParameters(from);
    for (const [name, value] of params) if (value === null) throw new Error(`no value for ${name}`);
    const text = JSON.stringify({
      fieldName: fieldName.trim() ? fieldName : 'STRG_CODE',
      ...Object.fromEntries(params),
    });
    debugLog(() => `getJsonParam qryString : [${text}]`);
    return text;
  } catch (error) {
    plainAlert(`Exception in getJsonParam[${messageOf(error)}]`);
    return '';
  }
}
