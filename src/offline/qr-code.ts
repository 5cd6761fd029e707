import { debugTraceLog, formatDate, messageOf, parseDate, VeltoConstants, writeTraceLog } from '../base/index.ts';

/** Separator between hour and minute, and the end of the code. Readers find the parts by position only. */
const [separator, trailer] = ['$$', '####'];
const validMinutes = 10;
/** Length of an employee code, which "=" fills up. */
const codeLength = 10;

/** Positions of the date parts, each two characters long, in the order of the pattern. */
const datePositions = [7, 11, 15, 19, 23, 27];
const datePattern = 'ddMMyyyyHHmm';
/** Positions of the parts of the employee code, each two characters long. */
const codePositions = [2, 9, 13, 17, 21];

/**
 * Returns the text of the QR code by which the signed-in employee identifies himself. It mixes his employee code with
 * the present time, because it is valid for ten minutes.
 */
export function encodeQrCode(): string {
  const code = VeltoConstants.employeeCode.trim();
  debugTraceLog(`Inside encodeQrCode :: ${code}`);
  const now = new Date();
  const pairs = code.padEnd(codeLength, '=').match(/../g) ?? [];
  const date = formatDate(now, datePattern).match(/../g) ?? [];
  const month = [...formatDate(now, 'MMM')].reverse().join('');
  const [day, monthNumber, century, year, hour, minute] = date;
  const [first, second, third, fourth, fifth] = pairs;
  return [
    `#${codeLength - code.length}${first}${month}${day}`,
    `${second}${monthNumber}${third}${century}${fourth}${year}${fifth}`,
    `${hour}${separator}${minute}${trailer}`,
  ].join('');
}

/** Reads the employee code from a QR code's text. Returns "false" when the text is too old or not valid. */
export function decodeQrCode(payload: string): string {
  try {
    const madeAt = parseDate(
      datePositions.map((position) => payload.slice(position, position + 2)).join(''),
      datePattern,
    );
    writeTraceLog(`>>>>>>>>:::: ${madeAt}`);
    const minutes = Math.trunc((Date.now() - madeAt.getTime()) / 60_000);
    if (!payload.startsWith('#') || minutes > validMinutes) return 'false';
    const code = codePositions
      .map((position) => payload.slice(position, position + 2))
      .join('')
      .replaceAll('=', '');
    writeTraceLog(`Decoded String ${code}`);
    return code;
  } catch (error) {
    debugTraceLog(`Exception in decode qr code::[${messageOf(error)}]`);
    return 'false';
  }
}
