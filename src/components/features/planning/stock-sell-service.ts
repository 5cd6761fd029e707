import { Injectable } from '@angular/core';
import {
  planningServlet,
  planObject,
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
import { askForJson } from '../../core/server.ts';

type Criteria = Record<string, unknown>;
type FormObject = typeof planObject | typeof stockObject;

/** Asks the server for a record. Rejects any other answer, whatever its status. */
async function ask<Answer extends object>(action: string, object: FormObject, parameters: Record<string, string> = {}) {
  const about = { ACTION: action, OBJ_NAME: object, ...parameters };
  return checked(await askForJson<Answer | null>({ servlet: planningServlet, parameters: about }));
}
function checked<Answer extends object>(answer: Answer | null): Answer {
  if (answer === null || typeof answer !== 'object')
    throw new Error('The answer of the server cannot be read. Please try again.');
  return answer;
}

/** Asks the suite for plans and stock, and has it save them. Its errors have words for the user. */
@Injectable({ providedIn: 'root' })
export class StockSellService {
  /** Values that the stock form begins with. */
  itemDefault = (): Promise<StockDefaults> => ask('ITEM_DEFAULT', stockObject);

  /** The user's territory and role, and the plans of a month that he may open. */
  planDefault = (prd_code = ''): Promise<PlanDefaults> => ask('ITEM_DEFAULT', planObject, { PRD_CODE: prd_code });

  /** Values that depend on a chosen one. */
  itemChange = (object: FormObject, field: string, value: string, extra: string): Promise<Record<string, string>> =>
    ask('ITEM_CHANGE', object, { FIELD: field, VALUE: value, EXTRA: extra });

  /** Rejects with the reason when the server refuses the criteria, which travel as JSON. */
  async validate(object: FormObject, name: string, data: string): Promise<void> {
    await ask('VALIDATION', object, { NAME: name, DATA: data });
  }

  getPlan = (criteria: Criteria): Promise<SalesPlan> => ask('GET_PLAN', planObject, { DATA: JSON.stringify(criteria) });

  getSellsStockData = (request: Criteria): Promise<StockSheet> =>
    ask('GET_STOCK', stockObject, { DATA: JSON.stringify(request) });

  /** Saves typed figures. The same reference counts once. */
  async save(object: FormObject, json: SavedFigures, reference: string): Promise<PlanStatus> {
    const query = { ACTION: object === planObject ? 'SAVE_PLAN' : 'SAVE_STOCK', OBJ_NAME: object };
    const question = { servlet: planningServlet, method: 'POST', query, json, reference } as const;
    const { status } = checked(await askForJson<Partial<SaveAnswer> | null>(question));
    if (status === undefined) throw new Error('The server has not saved this. Please try again.');
    return status;
  }

  getDateFormat = applDateFormat;
}
