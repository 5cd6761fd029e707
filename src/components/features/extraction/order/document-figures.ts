import { plainNumber } from '../../../../base/index.ts';
import type { ExtractedData, FormField, FormLayout, RowValues } from '../../../../contract/index.ts';

export const isNumberField = ({ dataType }: FormField): boolean => ['number', 'decimal'].includes(dataType);

/** A text with one figure whose decimals stand behind a comma: "2,5", "1.234,50 EUR". "1,250" may be a thousand. */
const commaDecimals = /^\D*(?:\d{1,3}(?:\.\d{3})+,\d+|0,\d+|\d+,(?:\d{1,2}|\d{4,}))\D*$/;
/** A figure with points between groups of digits: "1.200", "1.234,50". */
const pointGroups = /^\D*\d{1,3}(?:\.\d{3})+(?!\d)/;

/**
 * Writes the figures of a document as the server reads them, in columns that hold numbers. "1.200" is a thousand and
 * two hundred only if the document writes decimals with a comma elsewhere.
 */
export function withPlainFigures(data: ExtractedData, layouts: readonly [FormLayout, FormLayout]): ExtractedData {
  const { header, lines } = data;
  const texts = [header, ...(lines ?? [])].flatMap((row) => Object.values(row));
  const writesComma = texts.some((text) => commaDecimals.test(text));
  const plainFigure = (text: string, precision: number): string => {
    if (!writesComma) return plainNumber(text, precision);
    const ungrouped = pointGroups.test(text) ? text.replaceAll('.', '') : text;
    // As in typed figures, "1,250" is a thousand unless the field has more than two decimals.
    return plainNumber(precision > 2 ? ungrouped.replace(',', '.') : ungrouped, precision);
  };
  const convert = (row: RowValues, { fields }: FormLayout): RowValues => {
    const figures = fields.filter((field) => isNumberField(field) && row[field.name]);
    return {
      ...row,
      ...Object.fromEntries(figures.map(({ name, precision }) => [name, plainFigure(row[name]!, precision)])),
    };
  };
  return { header: convert(header, layouts[0]), ...(lines && { lines: lines.map((row) => convert(row, layouts[1])) }) };
}
