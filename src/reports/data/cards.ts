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

/** Attributes whose value calls functions of the page. */
const calls = /(\b(?:on\w+\s*=\s*|href\s*=\s*(?=["']\s*javascript:))(?:"[^"]*"|'[^']*'))/i;
/** Keeps a value within the quotes of an argument. */
const escapeArgument = (value: string) => value.replace(/[\\'"]/g, '\\$&');

const columnsIn = (template: string): string[] => [...template.matchAll(/\{([^{}]*)\}/g)].map(([, name = '']) => name);

/**
 * Writes a row into a template. The names that stand in braces somewhere are filled in wherever they stand as a word of
 * their own. What a row says is text, whatever stands in it.
 */
export function fillCard(template: string, row: ReportRow, { containerId, parameters }: CardPlace): string {
  const names = new Set([...columnsIn(template), parentId].filter((name) => /^\w+$/.test(name)));
  // The filters begin with a separator of their own, and stand right behind the word before them.
  const words = new RegExp(`${parameterList}|\\{?\\b(${[...names].join('|')})\\b\\}?`, 'g');
  const valueOf = (name?: string) =>
    name === undefined ? parameters : name === parentId ? containerId : textOf(row[name]);
  return template
    .split(calls)
    .map((part, index) =>
      part.replace(words, (_, name?: string) => {
        const value = valueOf(name);
        return escapeHtml(index % 2 ? escapeArgument(value) : value);
      }),
    )
    .join('');
}

/** One table with a row for each of the rows: what stands in the template's body is filled once for each. */
export function fillTable(template: string, rows: readonly ReportRow[], place: CardPlace): string {
  const [, head, layout, foot] = /^([^]*?<tbody[^>]*>)([^]*)(<\/tbody>[^]*)$/.exec(template) ?? [];
  const fillAll = (text: string) => rows.map((row) => fillCard(text, row, place)).join('');
  return head === undefined ? fillAll(template) : head + fillAll(layout!) + foot!;
}
