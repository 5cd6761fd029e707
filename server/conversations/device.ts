import type { Conversation } from '../suite.ts';

/** What devices tell of themselves. The sample company only looks whether it can be read. */
const takeRecords: Conversation['answer'] = ({ get }) => (get('RESULT').trim() ? 'SUCCESS' : { status: 400 });

export const conversations: Conversation[] = [
  { path: 'WEBQXTRIARequestHandlerServlet', action: 'STORE_GPSTRACKING_RECORDS', answer: takeRecords },
  { path: 'RIAWizardHandlerServlet', action: 'CALL_LOG_DATA', answer: takeRecords },
];
