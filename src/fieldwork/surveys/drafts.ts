import { messageOf, VeltoConstants, writeLog } from '../../base/index.ts';
import type { SurveyAnswer } from '../../contract/index.ts';
import { VeltoStorage } from '../../storage/index.ts';

type Values = [name: string, value: string][];

/** Answers to surveys that are not finished yet: a phone call in the middle of sixty questions costs none of them. */
export class SurveyDrafts {
  private readonly key: string;

  constructor(objName: string) {
    this.key = `SURVEY_DETAIL_${objName}_${VeltoConstants.userId}`;
  }

  private async read(): Promise<Record<string, Values>> {
    const text = await VeltoStorage.getItem(this.key);
    return text ? (JSON.parse(text) as Record<string, Values>) : {};
  }

  async find(surveyId: string): Promise<Map<string, string> | undefined> {
    const values = (await this.read())[surveyId];
    return values && new Map(values);
  }

  get begun(): Promise<string[]> {
    return this.read().then(Object.keys);
  }

  /** Null forgets them. */
  async keep(surveyId: string, answers: SurveyAnswer[] | null): Promise<void> {
    try {
      const { [surveyId]: _, ...others } = await this.read();
      const own = answers && { [surveyId]: answers.map(({ name, value }): [string, string] => [name, value]) };
      await VeltoStorage.setItem(this.key, JSON.stringify({ ...others, ...own }));
    } catch (error) {
      writeLog(`The answers are not kept on this device: ${messageOf(error)}`);
    }
  }
}
