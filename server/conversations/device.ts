import type { Conversation } from '../suite.ts';

/** Accepts records that devices send about themselves: their positions and calls. The stand-in does not store them. */
const acceptRecords: Conversation['answer'] = ({ get }) => (get('RESULT').trim() ? 'SUCCESS' : { status: 400 });

export const conversations: Conversation[] = [
  { path: 'WEBQXTRIARequestHandlerServlet', action: 'STORE_GPSTRACKING_RECORDS', answer: acceptRecords },
  { path: 'RIAWizardHandlerServlet', action: 'CALL_LOG_DATA', answer: acceptRecords },
];
