import { Injectable } from '@angular/core';
import { messageOf, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  openingCopyKey,
  parseRecords,
  planningServlet,
  planObject,
  readPlanDefaults,
  stockObject,
  type PlanDefaults,
  type PlanStatus,
  type SalesPlan,
  type SaveAnswer,
  type SavedFigures,
  type StockDefaults,
  type StockSheet,
} from '../../../contract/index.ts';
import { applDateFormat } from '../../core/page.ts';
import { askForChange, askForJson, isOutOfReach, throwIfRefused } from '../../core/server.ts';

type Criteria = Record<string, unknown>;
type FormObject = typeof planObject | typeof stockObject;

/** A question to the suite. The copy of its answer is named after it. */
type Question = [action: string, object: FormObject, parameters: Record<string, string>];

function copyKeyOf(...[action, object, parameters]: Question): string {
  const values = Object.values(parameters).filter(Boolean);
  return action === 'ITEM_DEFAULT' && !values.length ? openingCopyKey(object) : [object, action, ...values].join('_');
}

const gridQuestion = (object: FormObject, criteria: Criteria): Question =>
  object === planObject
    ? ['GET_PLAN', planObject, { DATA: JSON.stringify(criteria) }]
    : ['GET_STOCK', stockObject, { DATA: JSON.stringify({ ...criteria, force_save: 'N' }) }];

/** "S" submitted, "A" approved, empty while the plan is worked on. */
const planStatuses: readonly PlanStatus[] = ['', 'S', 'A'];
/** The status of a plan after an action, where the suite does not tell it. A mere save changes nothing. */
const statusAfter: Partial<Record<SavedFigures['action'], PlanStatus>> = { submit: 'S', approve: 'A' };

export interface SavedSheet {
  /** Missing if it is the same as before. */
  status?: PlanStatus;
  /** The suite's own words about the save, or empty. */
  sentence: string;
}

/** Returns the answer. Throws if it is not a record. */
function checkedRecord<Answer extends object>(answer: Answer | null): Answer {
  if (answer === null || typeof answer !== 'object')
    throw new Error('The answer of the server cannot be read. Please try again.');
  return answer;
}

/** Asks the suite for plans and stock, and has it save them. Its errors have words for the user. */
@Injectable({ providedIn: 'root' })
export class StockSellService {
  private readonly copies = new WeakSet<object>();
  /** Whether an answer is a copy, because the server is out of reach. */
  isCopy = (answer: object): boolean => this.copies.has(answer);

  /**
   * Asks the server for a record. Rejects any other answer, whatever its status. Without a network, the last answer to
   * the same question takes its place.
   */
  private async ask<Answer extends object>(
    action: string,
    object: FormObject,
    parameters: Record<string, string> = {},
  ): Promise<Answer> {
    const key = copyKeyOf(action, object, parameters);
    const query = { ACTION: action, OBJ_NAME: object, ...parameters };
    try {
      const answer = checkedRecord(await askForJson<Answer | null>({ servlet: planningServlet, parameters: query }));
      throwIfRefused(answer);
      componentCopies.put(key, JSON.stringify(answer));
      return answer;
    } catch (error) {
      const text = isOutOfReach(error) && componentCopies.get(key);
      if (!text) throw error;
      const copy = JSON.parse(text) as Answer;
      this.copies.add(copy);
      return copy;
    }
  }

  /** Asks for values that go back to the server. All become texts, since it may write a code as a number. */
  private async askForCodes<Answer extends object>(...question: Question): Promise<Answer> {
    return parseRecords(JSON.stringify(await this.ask<Answer>(...question)), []) as Answer;
  }

  /** Values that the stock form begins with. */
  itemDefault = (): Promise<StockDefaults> => this.askForCodes('ITEM_DEFAULT', stockObject, {});

  /** The user's territory and role, and the plans of a month that he may open. */
  planDefault = (prd_code = ''): Promise<PlanDefaults> =>
    this.askForCodes<PlanDefaults>('ITEM_DEFAULT', planObject, { PRD_CODE: prd_code }).then(readPlanDefaults);

  /** Values that depend on a chosen one. */
  itemChange = (object: FormObject, field: string, value: string, extra: string): Promise<Record<string, string>> =>
    this.askForCodes('ITEM_CHANGE', object, { FIELD: field, VALUE: value, EXTRA: extra });

  /** Rejects with the reason when the server refuses the criteria, which `data` holds as JSON. */
  async validate(object: FormObject, name: string, data: string): Promise<void> {
    await this.ask('VALIDATION', object, { NAME: name, DATA: data });
  }

  getPlan = (criteria: Criteria): Promise<SalesPlan> => this.ask(...gridQuestion(planObject, criteria));

  getSellsStockData = (criteria: Criteria): Promise<StockSheet> => this.ask(...gridQuestion(stockObject, criteria));

  /** Saves typed figures. The server carries out requests with the same reference once. */
  async save(object: FormObject, json: SavedFigures, reference: string, signal: AbortSignal): Promise<SavedSheet> {
    const query = { ACTION: object === planObject ? 'SAVE_PLAN' : 'SAVE_STOCK', OBJ_NAME: object };
    const question = { servlet: planningServlet, method: 'POST', query, json, reference, signal } as const;
    const newStatus = statusAfter[json.action];
    // The same figures can be saved twice. A plan that was submitted or approved is refused the second time.
    const afterLoss = newStatus ? async () => (await this.getPlan(json.criteria)).status === newStatus : 'repeat';
    const { answer, sentence } = await askForChange<SaveAnswer>(question, afterLoss);
    this.renewCopy(object, json.criteria);
    return { status: planStatuses.find((status) => status === answer.status) ?? newStatus, sentence };
  }

  /** Replaces the copy of a grid, which lacks the figures that were saved just now. */
  private renewCopy(object: FormObject, criteria: Criteria): void {
    const question = gridQuestion(object, criteria);
    componentCopies.remove(copyKeyOf(...question));
    this.ask(...question).catch((error: unknown) => writeLog(`There is no copy of the grid: ${messageOf(error)}`));
  }

  getDateFormat = applDateFormat;
}
