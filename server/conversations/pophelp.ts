import {
  errorAnswer,
  pastedList,
  readPastedList,
  writePophelpAnswer,
  writeWeighingSettings,
} from '../../src/contract/index.ts';
import { findObject, headOf, lookUp, matches, recordsOf, rightsOf } from '../company/index.ts';
import { lookUpPlanning } from '../company/planning.ts';
import type { Call, Conversation, Session } from '../suite.ts';

const wizard = 'RIAWizardHandlerServlet';

/** Records for a field of an object; the auto-search sends the typed text under the field's name. */
function answerLookup({ suite: { company }, session, get }: Call & { session: Session }): string {
  const fieldName = get('FIELD_NAME');
  const typed = get(fieldName.toUpperCase());
  // Sites belong to no object.
  const form = { object: get('OBJ_NAME'), field: fieldName, typed, form: get('PARAMXML') };
  const planning = lookUpPlanning(company, session.user, form);
  if (planning) return writePophelpAnswer({ rows: planning });
  if (fieldName === 'OBJ_NAME__SCOPE') {
    const objects = company.objects.filter((object) => object.type === 'T' && rightsOf(object, session.user));
    const rows = objects.map(({ name, title }) => ({ obj_name: name, descr: title }));
    return writePophelpAnswer({ rows: rows.filter((row) => matches(row, typed)) });
  }
  const rows =
    fieldName === 'SITE_CODE' && !get('OBJ_NAME')
      ? company.sites
          .map(({ code, description }) => ({ site_code: code, descr: description }))
          .filter((row) => Object.values(row).join(' ').toLowerCase().includes(typed.toLowerCase()))
      : lookUp(company, get('OBJ_NAME'), fieldName, typed);
  if (get('refid') !== pastedList) return writePophelpAnswer({ rows });
  const codes = readPastedList(get('list').toLowerCase());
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
      return records.find((values) => values[get('FIELD')] === get('VALUE'))?.[get('RETFIELD')] ?? '';
    },
  },
  {
    path: wizard,
    action: 'GET_WEIGH_METADATA',
    answer: () => writeWeighingSettings({ dataUrl: '/tarvex/WeighingMachine', separator: ';', label: 'Net weight' }),
  },
  {
    // Plays the weighing machines, which know no sessions. M2 has lost its connection, and M3 is always empty.
    path: 'WeighingMachine',
    open: true,
    answer: ({ get }) => ({ M2: 'TELNET_MESSAGE: the line is dead', M3: '' })[get('MC_CODE')] ?? 'NET=12.350;UNIT=kg',
  },
  { path: wizard, action: 'UPLOAD_DOCUMENT', answer: ({ files }) => files.map(({ name }) => name).join() },
];
