import { debugTraceLog, formatDate, messageOf, parseDate, VeltoConstants, writeTraceLog } from '../base/index.ts';

/** Separator between hour and minute, and the end of the code. Readers find the parts by position only. */
const [separator, trailer] = ['$$', '####'];
const validMinutes = 10;
const codeLength = 10;

/** Positions of the date parts, each two characters long, in the order of the pattern. */
const datePlaces = [7, 11, 15, 19, 23, 27];
const datePattern = 'ddMMyyyyHHmm';

/** Text that names the signed-in employee for ten minutes, mixed with the time at which it was made. */
export function encodeQrCode(): string {
  const code = VeltoConstants.employeeCode.trim();
  debugTraceLog(`Inside encodeQrCode :: ${code}`);
  const now = new Date();
  const pairs = code.padEnd(codeLength, '=').match(/../g) ?? [];
  const date = formatDate(now, datePattern).match(/../g) ?? [];
  const month = [...formatDate(now, 'MMM')].reverse().join('');
  const [day, monthNumber, century, year, hour, minute] = date;
  const [first, ...others] = pairs;
  return [
    `#${codeLength - code.length}${first}${month}${day}`,
    `${others[0]}${monthNumber}${others[1]}${century}${others[2]}${year}${others[3]}`,
    `${hour}${separator}${minute}${trailer}`,
  ].join('');
}

/** Reads the employee code from a QR code's text. Gives "false" when the text is too old or not valid. */
export function decodeQrCode(payload: string): string {
  try {
    const made = parseDate(datePlaces.map((place) => payload.slice(place, place + 2)).join(''), datePattern);
    writeTraceLog(`>>>>>>>>:::: ${made}`);
    const minutes = Math.trunc((Date.now() - made.getTime()) / 60_000);
    if (!payload.startsWith('#') || minutes > validMinutes) return 'false';
    const code = [2, 9, 13, 17, 21]
      .map((place) => payload.slice(place, place + 2))
      .join('')
      .replaceAll('=', '');
    writeTraceLog(`Decoded String ${code}`);
    return code;
  } catch (error) {
    debugTraceLog(`Exception in decode qr code::[${messageOf(error)}]`);
    return 'false';
  }
}
