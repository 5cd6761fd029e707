import { escapeHtml } from '../../base/index.ts';
import type { ReportRow } from '../../contract/index.ts';
import { textOf } from './cells.ts';

/** Placeholder for the id of the component's element. */
const idPlaceholder = 'a_tag_parentid';
/** Placeholder for the report's filters, as parameters of an address. */
const filtersPlaceholder = 'PARAMETERLIST';

/** Values for the placeholders of a template that are not columns of the row. */
export interface CardContext {
  containerId: string;
  /** "&region=North&month=202701" */
  parameters: string;
}

/** Attributes whose value calls functions of the page. */
const callAttributes = /(\b(?:on\w+\s*=\s*|href\s*=\s*(?=["']\s*javascript:))(?:"[^"]*"|'[^']*'))/i;
/** Keeps a value within the quotes of an argument. */
const escapeArgument = (value: string) => value.replace(/[\\'"]/g, '\\$&');

const columnsIn = (template: string): string[] => [...template.matchAll(/\{([^{}]*)\}/g)].map(([, name = '']) => name);

/**
 * Writes a row into a template. A column that stands in braces once, "{NAME}", is filled in wherever its name is a
 * word, also without braces. Values are inserted as text, never as markup.
 */
export function fillCard(template: string, row: ReportRow, { containerId, parameters }: CardContext): string {
  const names = new Set([...columnsIn(template), idPlaceholder].filter((name) => /^\w+$/.test(name)));
  // The filters' placeholder may touch the word before it, "pagePARAMETERLIST": their text begins with a separator.
  const placeholders = new RegExp(`${filtersPlaceholder}|\\{?\\b(${[...names].join('|')})\\b\\}?`, 'g');
  const valueOf = (name?: string) =>
    name === undefined ? parameters : name === idPlaceholder ? containerId : textOf(row[name]);
  return template
    .split(callAttributes)
    .map((part, index) =>
      part.replace(placeholders, (_, name?: string) => {
        const value = valueOf(name);
        // `split` puts the attributes that call functions at the odd places.
        return escapeHtml(index % 2 ? escapeArgument(value) : value);
      }),
    )
    .join('');
}

/** Writes rows into the template of a table. Its body is repeated for each row. */
export function fillTable(template: string, rows: readonly ReportRow[], context: CardContext): string {
  const [, head, layout, foot] = /^([^]*?<tbody[^>]*>)([^]*)(<\/tbody>[^]*)$/.exec(template) ?? [];
  const fillAll = (text: string) => rows.map((row) => fillCard(text, row, context)).join('');
  return head === undefined ? fillAll(template) : head + fillAll(layout!) + foot!;
}
