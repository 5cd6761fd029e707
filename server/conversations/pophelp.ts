/*
 * Answers look-ups: the rows offered for a field, a single value for a scanned code, and the
 * readings of weighing machines. `answerLookup` serves three routes and tries its sources in a
 * fixed order: planning, the list of objects, the sites, and then the records of an object. The
 * first source that applies decides the answer.
 */
import {
  errorAnswer,
  pastedList,
  readPastedList,
  writePophelpAnswer,
  writeWeighingSettings,
} from '../../src/contract/index.ts';
import { findObject, headOf, lookUp, matches, recordsOf, rightsOf } from '../company/index.ts';
import { lookUpPlanning } from '../company/planning.ts';
import type { Conversation, SessionCall } from '../suite.ts';

const wizard = 'RIAWizardHandlerServlet';

/** Answers the rows that a field offers. The parameter with the field's name holds the typed text. */
function answerLookup({ suite: { company }, session, get }: SessionCall): string {
  const fieldName = get('FIELD_NAME');
  // For the field `cust_code`, the typed text is in the parameter `CUST_CODE`.
  const typed = get(fieldName.toUpperCase());
  const request = { object: get('OBJ_NAME'), field: fieldName, typed, form: get('PARAMXML') };
  const planning = lookUpPlanning(company, session.user, request);
  // An empty list also ends the search here, since an array is truthy. Only a result such as
  // undefined lets the other sources have their turn.
  if (planning) return writePophelpAnswer({ rows: planning });
  if (fieldName === 'OBJ_NAME__SCOPE') {
    const objects = company.objects.filter((object) => object.type === 'T' && rightsOf(object, session.user));
    const rows = objects.map(({ name, title }) => ({ obj_name: name, descr: title }));
    return writePophelpAnswer({ rows: rows.filter((row) => matches(row, typed)) });
  }
  // Sites are no records of an object.
  const rows =
    fieldName === 'SITE_CODE' && !get('OBJ_NAME')
      ? company.sites
          .map(({ code, description }) => ({ site_code: code, descr: description }))
          .filter((row) => Object.values(row).join(' ').toLowerCase().includes(typed.toLowerCase()))
      : lookUp(company, get('OBJ_NAME'), fieldName, typed);
  if (get('refid') !== pastedList) return writePophelpAnswer({ rows });
  const codes = readPastedList(get('list').toLowerCase());
  // Keeps the rows whose first value is among the pasted codes. The code must therefore be the
  // first property of a row, as `site_code` is above. Both sides are in lower case, so `c1020`
  // finds `C1020`.
  return writePophelpAnswer({ rows: rows.filter((row) => codes.includes(Object.values(row)[0]!.toLowerCase())) });
}

export const conversations: Conversation[] = [
  { path: wizard, action: 'AUTO_SEARCH_POPHELP', answer: answerLookup },
  { path: wizard, action: 'OBJ_POPHELP', answer: answerLookup },
  { path: 'WebQXTRequestHandlerServlet', action: 'OBJ_POPHELP', answer: answerLookup },
  {
    path: 'ScanLookupServlet',
    answer({ suite: { company }, get }) {
      if (!findObject(company, get('TABLE'))) return errorAnswer({ id: 'SCAN', message: 'This cannot be looked up.' });
      const records = recordsOf(company, get('TABLE')).map(headOf);
      // Compares the whole value exactly, unlike the look-ups by typed text, and takes the first
      // match. No match gives an empty text, not an error.
      return records.find((values) => values[get('FIELD')] === get('VALUE'))?.[get('RETFIELD')] ?? '';
    },
  },
  {
    path: wizard,
    action: 'GET_WEIGH_METADATA',
    answer: () => writeWeighingSettings({ dataUrl: '/tarvex/WeighingMachine', separator: ';', label: 'Net weight' }),
  },
  {
    // Plays the weighing machines, which have no sessions. M2 reports a lost connection, and M3 shows no weight.
    path: 'WeighingMachine',
    isPublic: true,
    // Only a machine that is not listed gets the normal reading: `??` keeps the empty text of M3,
    // which `||` would replace.
    answer: ({ get }) => ({ M2: 'TELNET_MESSAGE: the line is dead', M3: '' })[get('MC_CODE')] ?? 'NET=12.350;UNIT=kg',
  },
  { path: wizard, action: 'UPLOAD_DOCUMENT', answer: ({ files }) => files.map(({ name }) => name).join() },
];
