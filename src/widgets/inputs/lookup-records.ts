import type { PophelpAnswer, PophelpRow } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { suiteAddress } from '../../net/index.ts';

/** Columns of a look-up that are shown and searched. The first one holds the name of the record. */
export type ShownColumns = readonly string[];

/** Number of records by which a column is judged. */
const sampleSize = 100;
const maximalColumns = 4;

const isCode = (text: string) => /^[\p{Lu}\d._/-]+$/u.test(text);
/** Whether a value does not help to find a record: flags, short codes, web and mail addresses. */
const isUnhelpful = (text: string) =>
  text.length < 3 || /^(true|false|null|yes|no)$/i.test(text) || /^\S*(:\/\/|@|www\.)\S*$/.test(text);

/** Chooses the columns to show: the name, the column that goes into the field, and others that tell records apart. */
export function shownColumnsOf({ rows, defaultCol, thumbImageCol }: PophelpAnswer): ShownColumns {
  const columns = Object.keys(rows[0] ?? {});
  const value = columns[defaultCol - 1] ?? '';
  const sample = rows.slice(0, sampleSize);
  const textsOf = (column: string) => sample.map((row) => row[column]?.trim() ?? '').filter(Boolean);
  const isMostly = (texts: string[], is: (text: string) => boolean) => texts.filter(is).length * 2 > texts.length;
  const others = columns.filter((column) => {
    if (column === value || column === thumbImageCol) return false;
    const texts = textsOf(column);
    // Mostly empty columns, and those with one value everywhere, do not help to tell records apart.
    const isSame = texts.length > 2 && texts.every((text) => text === texts[0]);
    return texts.length * 2 > sample.length && !isSame && !isMostly(texts, isUnhelpful);
  });
  const isNamed = !isMostly(textsOf(value), isCode);
  const name = isNamed ? value : others.find((column) => !isMostly(textsOf(column), isCode));
  return [...new Set([name ?? value, value, ...others])].slice(0, maximalColumns);
}

/** Returns the text that goes into the field when the record is chosen. `defaultCol` counts from 1. */
export const valueOfRow = (row: PophelpRow, { defaultCol }: Pick<PophelpAnswer, 'defaultCol'>): string =>
  Object.values(row)[defaultCol - 1] ?? '';

/** Returns the picture of a record, if its look-up has pictures. */
function thumbnailOf(row: PophelpRow, { thumbImageCol, thumbAltCol }: PophelpAnswer): HTMLElement[] {
  const address = row[thumbImageCol];
  if (!address) return [];
  const alt = row[thumbAltCol] ?? '';
  return [h('img', { class: 'velto-suggestBoxPopupImage', src: suiteAddress(address), alt, loading: 'lazy' })];
}

/** Draws a record in two lines: its name, and its other columns. */
export function drawRecord(row: PophelpRow, answer: PophelpAnswer, columns: ShownColumns): HTMLElement[] {
  const [name = '', ...others] = columns.map((column) => row[column] ?? '');
  const texts = [h('span', { class: 'velto-SuggestBoxValue' }, name || valueOfRow(row, answer))];
  if (columns.length > 1) texts.push(h('span', { class: 'recordDetail' }, others.filter(Boolean).join(' · ') || ' '));
  return [...thumbnailOf(row, answer), h('span', { class: 'recordTexts' }, ...texts)];
}

/** Heading of a column: "cust_code" is "Cust Code". */
export const getDisplayLabelForPophelp = (column: string): string =>
  column
    .split(/_+/)
    .filter(Boolean)
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
