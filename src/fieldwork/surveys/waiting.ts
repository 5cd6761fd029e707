import { messageOf, writeTraceLog } from '../../base/index.ts';
import { readSurveyRows, readTransaction } from '../../contract/index.ts';
import { joinForms, listWaiting, mayHaveArrived, readWaitingForms, type FormTexts } from '../../offline/index.ts';

/** Reads the answers of a survey's transaction, and the id of the survey. */
export function readAnswers(forms: FormTexts): { surveyId: string; values: Map<string, string> } {
  const values = readSurveyRows(readTransaction(joinForms(forms)).rows);
  return { surveyId: values.get('Detail1.1.survey_id') ?? '', values };
}

/** Marks of the finished surveys that wait on the device, by survey id. If they cannot be read, there are none. */
export async function findWaitingMarks(objName: string): Promise<Map<string, string>> {
  const marks = new Map<string, string>();
  try {
    for (const transaction of await listWaiting()) {
      if (transaction.objName !== objName) continue;
      const { surveyId } = readAnswers(await readWaitingForms(transaction));
      // A survey may have been answered several times. If the server has refused one of them, the user must know.
      if (marks.get(surveyId) === 'Refused') continue;
      if (transaction.failure)
        marks.set(surveyId, transaction.failure === mayHaveArrived ? 'May have arrived' : 'Refused');
      else if (!marks.has(surveyId)) marks.set(surveyId, 'Waiting');
    }
  } catch (error) {
    writeTraceLog(`What waits on this device cannot be read: ${messageOf(error)}`);
  }
  return marks;
}
