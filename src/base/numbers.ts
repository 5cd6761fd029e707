/** Code of the digit 0 in Arabic, Persian, Indian and full-width scripts; 1 to 9 follow it. */
const zeros = [0x660, 0x6f0, 0x966, 0x9e6, 0xa66, 0xae6, 0xb66, 0xbe6, 0xc66, 0xce6, 0xd66, 0xff10];

/** Digits of other scripts, and their separators, as ASCII has them. */
export function inLatinDigits(text: string): string {
  const latin = text.replace(/\p{Nd}/gu, (digit) => {
    const code = digit.codePointAt(0)!;
    const zero = zeros.findLast((first) => first <= code && code < first + 10);
    return zero === undefined ? digit : String(code - zero);
  });
  return latin.replaceAll('٫', '.').replaceAll('٬', ',');
}

const isCommaDecimal = (1.5).toLocaleString().includes(',');
const commaGroups = /,.*,|^\D*[1-9]\d{0,2},\d{3}(?!\d)/;
const pointGroups = /^\D*\d{1,3}(\.\d{3}){2,}(?!\d)/;

/**
 * Writes the decimal separator as a point and removes group separators. Of a comma and a point the last one is the
 * decimal separator. A single comma is one too, unless three digits follow; then the browser's language decides.
 */
export function withPoint(text: string, precision: number): string {
  const [comma, point] = [text.lastIndexOf(','), text.lastIndexOf('.')];
  const isDecimal = point >= 0 || !commaGroups.test(text) || (precision > 2 && isCommaDecimal);
  if (comma > point && isDecimal) return text.replaceAll('.', '').replace(/,([^,]*)$/, '.$1');
  return pointGroups.test(text) ? text.replaceAll('.', '') : text;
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
