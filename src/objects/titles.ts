import { checkNull, debugLog, escapeHtml, messageOf } from '../base/index.ts';
import type { RowValues } from '../contract/index.ts';

/** Gives the options of a column, code to text, where it has any. */
export type OptionsOf = (column: string) => ReadonlyMap<string, string> | null | undefined;

const defaultTemplate = '<chg_date> - <chg_user> - <chg_term> - <sales_pers> - <sp_name>';

/** What stands before the last "@img" names the row's picture. */
const textPart = (template: string): string => template.split('@img').at(-1)!;

const shownValue = (values: RowValues, column: string, optionsOf?: OptionsOf): string => {
  const value = values[column] ?? '';
  return optionsOf?.(column)?.get(value) ?? value;
};

const noRow = (template: string) => `No value for defined fields ${template}`;
const isEmpty = (values: RowValues | null | undefined): values is null | undefined =>
  !values || Object.keys(values).length === 0;

/** Writes the title of one row after another: the template is taken apart once. */
export type TitleWriter<Title> = (values: RowValues | null) => Title;

/**
 * Of `<column> - <column>`: each column's value with the text in front of it. A column without a value takes that text
 * along.
 */
export function compileAngles(given: string | null, optionsOf?: OptionsOf): TitleWriter<string[]> {
  const template = textPart(given ?? defaultTemplate);
  const pieces = template.split('>').map((piece) => piece.split('<'));
  return (values) => {
    if (isEmpty(values)) return [noRow(template)];
    return pieces.flatMap(([literal = '', column = ''], index) => {
      const value = shownValue(values, column, optionsOf);
      if (value) return literal + value;
      return index === 0 ? `No value for ${column}` : [];
    });
  };
}
export const fillAngles = (values: RowValues | null, given: string | null, optionsOf?: OptionsOf): string =>
  compileAngles(given, optionsOf)(values).join('');

type PageFunction = (...texts: string[]) => unknown;

/** A function that page scripts have put on the window. The browser's own are none of theirs. */
function findPageFunction(name: string): PageFunction {
  const found: unknown = Object.hasOwn(window, name) ? window[name as keyof Window] : undefined;
  if (typeof found !== 'function' || /\[native code\]\s*}$/.test(Function.prototype.toString.call(found)))
    throw new Error(`no page function ${name}`);
  return found as PageFunction;
}

/** Texts and the columns between them take turns. */
function compileMarkers(text: string): (written: (column: string) => string) => string {
  const parts = text.split(/\{([^{}]*)\}/);
  return (written) => parts.map((part, index) => (index % 2 ? written(part) : part)).join('');
}

interface PageCall {
  name: string;
  texts: ReturnType<typeof compileMarkers>[];
}
function compileCall(part: string): PageCall | null {
  const [, name = '', list = ''] = /^javascript:([^(]*)\(([^]*)\)$/.exec(part) ?? [];
  const texts = list.trim() ? list.split(',') : [];
  return name
    ? { name: name.trim(), texts: texts.map((text) => compileMarkers(text.trim().replace(/^(["'])(.*)\1$/, '$2'))) }
    : null;
}

/**
 * Fills `{column}`, and in the place of every `javascript:name({column}, 'text')` puts what the page function gives.
 * Calls are found in the template alone: a value that looks like one is shown as it stands. The title of a template with
 * "<html>" is markup, which passes the sanitiser on its way to the page.
 */
export function compileBraces(given: string | null, optionsOf?: OptionsOf): TitleWriter<string> {
  const template = textPart(checkNull(given));
  // The default template has the other markers.
  if (!template) return (values) => fillAngles(values, null, optionsOf);
  const isMarkup = template.includes('<html>');
  const parts = template
    .split(/(javascript:[^)]*\))/)
    .map((part, index) => ({ fill: compileMarkers(part), call: index % 2 ? compileCall(part) : null }));
  return (values) => {
    if (isEmpty(values)) return noRow(template);
    const valueOf = (column: string) => checkNull(shownValue(values, column, optionsOf));
    const written = isMarkup ? (column: string) => escapeHtml(valueOf(column)) : valueOf;
    let failed = false;
    const filled = parts.map(({ fill, call }) => {
      if (!call || failed) return fill(written);
      try {
        return checkNull(findPageFunction(call.name)(...call.texts.map((text) => text(valueOf))));
      } catch (error) {
        failed = true;
        debugLog(`Exception in feedFunStr[${messageOf(error)}]`);
        return fill(written);
      }
    });
    return filled.join('');
  };
}
export const fillBraces = (values: RowValues | null, given: string | null, optionsOf?: OptionsOf): string =>
  compileBraces(given, optionsOf)(values);
