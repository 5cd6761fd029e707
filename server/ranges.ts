import type { SuiteAnswer } from './suite.ts';

/**
 * Cuts an answer to the part of the file that the request's "Range" header names. Video players need this to start in
 * the middle. For several parts, and for a header that cannot be read, the answer is the whole file.
 */
export function cutRange(answer: SuiteAnswer, range = ''): SuiteAnswer {
  const { status, body } = answer;
  if (status !== 200 || typeof body === 'string') return answer;
  const whole = { ...answer, headers: { ...answer.headers, 'accept-ranges': 'bytes' } };
  const [, from = '', to = ''] = /^bytes=(\d*)-(\d*)$/.exec(range.trim()) ?? [];
  if (!from && !to) return whole;
  const size = body.length;
  // "-500" means the last 500 bytes.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = from && to ? Math.min(Number(to), size - 1) : size - 1;
  if (start > end)
    return { ...whole, status: 416, body: '', headers: { ...whole.headers, 'content-range': `bytes */${size}` } };
  const headers = { ...whole.headers, 'content-range': `bytes ${start}-${end}/${size}` };
  return { ...whole, status: 206, body: body.subarray(start, end + 1), headers };
}
