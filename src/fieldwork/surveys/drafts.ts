import { messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import type { SurveyAnswer } from '../../contract/index.ts';
import { userWork, type UserWork } from '../../storage/index.ts';

type Values = [name: string, value: string][];
/** Answers by survey. */
type Drafts = Record<string, Values>;

/** Answers to unfinished surveys. They are on the device, so that none is lost when the app is closed. */
export class SurveyDrafts {
  private readonly stored: UserWork;

  constructor(objName: string) {
    this.stored = userWork(`SURVEY_DETAIL_${objName}_${VeltoConstants.userId}`);
  }

  async find(surveyId: string): Promise<Map<string, string> | undefined> {
    const values = (await this.stored.readJson<Drafts>({}))[surveyId];
    return values && new Map(values);
  }

  /** Ids of the surveys that have answers. */
  get begunIds(): Promise<string[]> {
    return this.stored.readJson<Drafts>({}).then(Object.keys);
  }

  /** Keeps the answers to a survey. Null deletes them. */
  async keep(surveyId: string, answers: SurveyAnswer[] | null): Promise<void> {
    try {
      const { [surveyId]: _, ...others } = await this.stored.readJson<Drafts>({});
      const draft = answers && { [surveyId]: answers.map(({ name, value }): [string, string] => [name, value]) };
      await this.stored.save(JSON.stringify({ ...others, ...draft }));
    } catch (error) {
      writeLog(`The answers are not kept on this device: ${messageOf(error)}`);
    }
  }
}
