import { inject, Injectable } from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { compileCondition, messageOf, nullToEmpty, perSession, writeLog } from '../../../base/index.ts';
import type { IntentArgument, ValueEntry, ValuesHead } from '../../../contract/index.ts';
import { DataModelService, loadingValue } from '../../core/data-models.ts';
import { namedDays } from './dates.ts';
import { fieldOf, type AssistantInstance } from './instance.ts';

interface ValueList {
  rows: readonly ValueEntry[];
  /** Chooses the rows that suit the other fields: "item_group == :item_group". Empty for all rows. */
  filterExpr: string;
}

/** Value lists by the name of their data model. All assistants share them. */
const lists = perSession(() => new Map<string, Promise<ValueList>>());

/** Reads a value. Data models may hold its key and columns as numbers. */
const readValue = (row: object): ValueEntry =>
  Object.fromEntries(Object.entries(row).map(([column, text]) => [column, nullToEmpty(text)])) as ValueEntry;

/**
 * Returns the filter of a value list, and a further name of its data model. Both stand in the second entry of the data
 * model; the first has no meaning, and the values follow.
 */
export function getFilterExpr(details: readonly unknown[]): Required<ValuesHead> {
  const { FILTER_EXPR, DATAMODEL_NAME } = (details[1] ?? {}) as ValuesHead;
  return { FILTER_EXPR: FILTER_EXPR || '', DATAMODEL_NAME: DATAMODEL_NAME || '' };
}

/** Replaces each ":field" of a filter by the form's value. Returns an empty text while one of the values is missing. */
export function getFilterdExpr(expression: string, values: Readonly<Record<string, string>>): string {
  const names = [...expression.matchAll(/:([a-z_]\w*)/gi)].map(([, name]) => name!);
  if (!names.every((name) => values[name])) return '';
  return expression.replace(/:([a-z_]\w*)/gi, (_, name: string) => JSON.stringify(values[name]));
}

/** Returns the rows that match a filter, or all rows if the filter cannot be parsed. */
export function filterPophelpJSON(rows: readonly ValueEntry[], expression: string): readonly ValueEntry[] {
  try {
    const isMatch = compileCondition(expression);
    return rows.filter((row) => isMatch(row));
  } catch (error) {
    writeLog(`The filter "${expression}" cannot be read: ${messageOf(error)}`);
    return rows;
  }
}

/** Whether a text contains every typed word, in any letter case. */
export function containsWords(text: string, typed: string): boolean {
  const lowerText = text.toLowerCase();
  return typed
    .toLowerCase()
    .split(/\s+/)
    .every((word) => lowerText.includes(word));
}

/** Loads the values that can be chosen for an argument. */
@Injectable({ providedIn: 'root' })
export class ValueSuggestions {
  private readonly dataModels = inject(DataModelService);

  /**
   * Returns the values of an argument that suit the other fields of the form. Empty for an argument that accepts any
   * text.
   */
  async find(argument: IntentArgument, instance: AssistantInstance): Promise<readonly ValueEntry[]> {
    if (argument.ARG_TYPE === 'date') return namedDays();
    if (!argument.data_model_name) return [];
    const { rows, filterExpr } = await this.load(argument.data_model_name);
    const { [fieldOf(argument)]: _, ...others } = instance.formGroup()?.value ?? {};
    const expression = filterExpr && getFilterdExpr(filterExpr, others);
    return expression ? filterPophelpJSON(rows, expression) : rows;
  }

  /** Loads each data model once, and again after a failure. */
  private load(name: string): Promise<ValueList> {
    const cache = lists();
    let list = cache.get(name);
    if (!list) {
      cache.set(name, (list = this.read(name, cache)));
      list.catch(() => cache.delete(name));
    }
    return list;
  }

  private async read(name: string, cache: Map<string, Promise<ValueList>>): Promise<ValueList> {
    const answers = this.dataModels.getDataModelData(name, '', '', true);
    const answer = await firstValueFrom(answers.pipe(filter((value) => value !== loadingValue)));
    const { DETAILS: details } = (answer ?? {}) as { DETAILS?: unknown };
    if (!Array.isArray(details)) throw new Error(`The values of ${name} cannot be read.`);
    const { FILTER_EXPR: filterExpr, DATAMODEL_NAME } = getFilterExpr(details);
    const list = { rows: details.slice(2).map(readValue), filterExpr };
    if (DATAMODEL_NAME) cache.set(DATAMODEL_NAME, Promise.resolve(list));
    return list;
  }
}
