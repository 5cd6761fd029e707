import { parseDate } from '../../src/base/index.ts';
import { errorAnswer } from '../../src/contract/index.ts';
import { findJobs } from '../company/background-jobs.ts';
import { datePattern } from '../company/samples.ts';
import type { Conversation } from '../suite.ts';

export const conversations: Conversation[] = [
  {
    // Uploads of records for an object. The search menu of the component bundle shows their progress.
    path: 'UploadStatusServlet',
    action: 'fromExcel',
    answer({ get }) {
      try {
        const from = parseDate(get('from_date'), datePattern);
        return { type: 'application/json; charset=utf-8', body: JSON.stringify(findJobs(from, get('obj_name'))) };
      } catch (error) {
        return errorAnswer({ id: 'DATE', message: 'The day cannot be read.', description: String(error) });
      }
    },
  },
];
