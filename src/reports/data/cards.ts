import { escapeHtml } from '../../base/index.ts';
import type { ReportRow } from '../../contract/index.ts';
import { textOf } from './cells.ts';

/** Placeholder for the id of the component's element. */
const parentId = 'a_tag_parentid';
/** Placeholder for the report's filters, as parameters of an address. */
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
 * Writes a row into a template. A column that has braces somewhere is filled in wherever its name stands as a word.
 * Values are inserted as text, never as markup.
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

/** Writes rows into the template of a table. Its body is repeated for each row. */
export function fillTable(template: string, rows: readonly ReportRow[], place: CardPlace): string {
  const [, head, layout, foot] = /^([^]*?<tbody[^>]*>)([^]*)(<\/tbody>[^]*)$/.exec(template) ?? [];
  const fillAll = (text: string) => rows.map((row) => fillCard(text, row, place)).join('');
  return head === undefined ? fillAll(template) : head + fillAll(layout!) + foot!;
}
