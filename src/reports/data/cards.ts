import { escapeHtml } from '../../base/index.ts';
import type { ReportRow } from '../../contract/index.ts';
import { textOf } from './cells.ts';

/** Stands for the id of the component's element. */
const parentId = 'a_tag_parentid';
/** Stands for the report's filters as they go into an address. */
const parameterList = 'PARAMETERLIST';

export interface CardPlace {
  containerId: string;
  /** "&region=North&month=202701" */
  parameters: string;
}

const columnsIn = (template: string): string[] => [...template.matchAll(/\{([^{}]*)\}/g)].map(([, name = '']) => name);

/**
 * Writes a row into a template. The names that stand in braces somewhere are filled in wherever they stand as a word of
 * their own. What a row says is text, whatever stands in it.
 */
export function fillCard(template: string, row: ReportRow, { containerId, parameters }: CardPlace): string {
  const names = new Set([...columnsIn(template), parameterList].filter((name) => /^\w+$/.test(name)));
  const known: Record<string, string> = { [parentId]: containerId, [parameterList]: parameters };
  const words = new RegExp(`\\{?\\b(${[...names].join('|')})\\b\\}?`, 'g');
  return template.replace(words, (_, name: string) => escapeHtml(known[name] ?? textOf(row[name])));
}

/** One table with a row for each of the rows: what stands in the template's body is filled once for each. */
export function fillTable(template: string, rows: readonly ReportRow[], place: CardPlace): string {
  const [, head, layout, foot] = /^([^]*?<tbody[^>]*>)([^]*)(<\/tbody>[^]*)$/.exec(template) ?? [];
  const fillAll = (text: string) => rows.map((row) => fillCard(text, row, place)).join('');
  return head === undefined ? fillAll(template) : head + fillAll(layout!) + foot!;
}
