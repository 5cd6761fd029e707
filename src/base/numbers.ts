/** Language by whose rules all screens write figures. It groups digits as in India: 23,45,678. */
export const figureLanguage = 'en-IN';

/**
 * Rounds a figure to a number of decimals, halves away from zero: -1000.125 is -1000.13. A sum that is off by a tiny
 * fraction, as computers add, is rounded like the exact one.
 */
export function roundFigure(value: number, digits: number): number {
  const size = Math.abs(Number(value.toPrecision(15)));
  // From here on numbers have no decimals, and are written with an exponent.
  if (!(size < 1e15)) return value;
  if (size < 1e-6) return 0;
  const rounded = Number(`${Math.round(Number(`${size}e${digits}`))}e-${digits}`);
  return value < 0 ? -rounded || 0 : rounded;
}

const formats = [0, 1, 2, 3].map(
  (digits) => new Intl.NumberFormat(figureLanguage, { minimumFractionDigits: digits, maximumFractionDigits: digits }),
);
/** Writes a figure with grouped digits, and with a number of decimals up to 3. */
export const writeFigure = (value: number, digits: number): string =>
  formats[digits]!.format(roundFigure(value, digits));

/** Codes of the digit 0 in Arabic, Persian, Indian and full-width scripts. The digits 1 to 9 follow each of them. */
const zeros = [0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66, 0xff10];

/** Replaces digits and separators of other scripts by those of ASCII. */
export function inLatinDigits(text: string): string {
  const latin = text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!;
    const zero = zeros.findLast((first) => first <= code && code < first + 10);
    return zero === undefined ? digit : String(code - zero);
  });
  return latin.replaceAll('٫', '.').replaceAll('٬', ',');
}

/** Whether the browser's language writes decimals with a comma. */
const isCommaDecimal = (1.5).toLocaleString().includes(',');
/** Matches numbers whose commas separate groups of digits: "1,23,456", and "1,234". */
const commaGroups = /,.*,|^\D*[1-9]\d{0,2},\d{3}(?!\d)/;
/** Matches numbers whose points separate groups of digits: "1.234.567", but not "1.234". */
const pointGroups = /^\D*\d{1,3}(\.\d{3}){2,}(?!\d)/;

/**
 * Writes the decimal separator as a point and removes points between groups of digits. Commas between groups stay. Of
 * a comma and a point the last one is the decimal separator. A single comma is one too, but the one in "1,234" only if
 * the field has more than two decimals (`precision`) and the browser's language writes decimals with a comma.
 */
export function withPoint(text: string, precision: number): string {
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')];
  const isDecimal = point >= 0 || !commaGroups.test(text) || (precision > 2 && isCommaDecimal);
  if (comma > point && isDecimal) return text.replaceAll('.', '').replace(/,([^,]*)$/, '.$1');
  return pointGroups.test(text) ? text.replaceAll('.', '') : text;
}

/** Writes an entered number as the server reads it: "2,5" is 2.5, and "1,200" is 1200. Other texts stay as they are. */
export function plainNumber(text: string, precision = 0): string {
  const number = withPoint(inLatinDigits(text), precision).replace(/[\s,'’]/g, '');
  return /^-?(\d+(\.\d+)?|\.\d+)$/.test(number) ? number : text;
}

/** Reads the number in a typed or pasted text: digits, a sign in front, a point before the decimals. */
export function cleanNumber(text: string, precision = 0): string {
  const latin = inLatinDigits(text);
  const sign = /^\s*[-−–]/.test(latin) ? '-' : '';
  const [whole = '', ...decimals] = withPoint(latin, precision)
    .replace(/[^\d.]/g, '')
    .split('.');
  return decimals.length && precision > 0 ? `${sign}${whole}.${decimals.join('').slice(0, precision)}` : sign + whole;
}

/**
 * Reads the figure that a machine has sent: "+ 1,250.500 kg" is 1250.5. Null if there is none, or if its comma can mean
 * two things, as in "12,350".
 */
export function readMeasured(text: string): number | null {
  const grouped = inLatinDigits(text).replace(/(\d)[\s'’](?=\d{3}(?!\d))/g, '$1');
  const [, sign = '', figure = ''] = /([-−–]?)\s*(\d[\d.,]*)/.exec(grouped) ?? [];
  const marks = figure.replace(/[.,]$/, '').match(/[.,]/g) ?? [];
  const last = marks.at(-1) ?? '';
  const isAmbiguous = marks.join('') === ',' && /,\d{3}$/.test(figure);
  if (!figure || isAmbiguous) return null;
  // Equal marks separate groups of digits. Of different ones, the last is the decimal mark.
  const isDecimal = marks.filter((mark) => mark === last).length === 1;
  const [whole = '', decimals = ''] = isDecimal && last ? figure.split(last) : [figure];
  return Number(`${sign && '-'}${whole.replace(/[.,]/g, '')}.${decimals || 0}`);
}
