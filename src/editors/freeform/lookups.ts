import { checkNull } from '../../base/index.ts';
import type { FormField, PophelpMetadata } from '../../contract/index.ts';
import { cacheKey } from '../../objects/index.ts';
import { autoSearchPath, getMVPopUpXmlString, type LookupSettings, type PophelpRequest } from '../../widgets/index.ts';
import type { RowOwner } from './inputs.ts';

/** The request for a field's lookup, with the current values of its row. */
function requestOf({ transaction, formNo, domId }: RowOwner, { name }: FormField, { sqlInput }: PophelpMetadata) {
  const { objName, key, mode, data, server, start } = transaction;
  return {
    objName,
    formNo,
    fieldName: name,
    sqlInput,
    editorId: server.editorId,
    objType: start.entry.objType,
    paramXml: data.getFormXml(formNo, domId),
    record: { pkValue: key && `${key}:`, editFlag: mode },
  } satisfies PophelpRequest;
}

const copyKeyOf = (kind: string, { objName, formNo, fieldName }: PophelpRequest, values: string[] = []) =>
  cacheKey([objName, formNo, fieldName, ...values, kind].join('_'));

/** The lookup settings of a field: requests for records that fit the typed text, and for the whole list. */
export function lookupOf(
  owner: RowOwner,
  field: FormField,
  definition: PophelpMetadata,
): Pick<LookupSettings, 'definition' | 'query' | 'list'> {
  const { transaction, formNo, domId } = owner;
  const search = (typed: string) => {
    const request = requestOf(owner, field, definition);
    return {
      path: autoSearchPath(request, typed),
      storageKey: copyKeyOf('AUTO_SEARCH_POPHELP', request),
      sourceMode: 'S', // asks the server even if the device has an answer
    };
  };
  return {
    definition,
    // Only with "?" does the server search for a typed text. Other lookups always give their whole list.
    query: definition.sqlStr === '?' ? search : undefined,
    list(renewed) {
      const request = requestOf(owner, field, definition);
      // The key of the list's copy has the values that its query uses, because the list depends on them.
      const columns = definition.sqlInput.match(/\w+/g) ?? [];
      const { values = {} } = transaction.data.getRow(formNo, domId) ?? {};
      const inputValues = columns.map((name) => checkNull(values[name]));
      return getMVPopUpXmlString(request, copyKeyOf('OBJ_POPHELP', request, inputValues), renewed);
    },
  };
}
