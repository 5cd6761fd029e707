import type { AccountActivity, UserActivity } from '../../../contract/index.ts';

/** A tile whose `data` are users with their activity, see `readUsers`. */
export interface ActivityResponse {
  data?: unknown;
}

/** Users of a tile's data; the answer of a data source holds them one level deeper. */
export function readUsers({ data }: ActivityResponse): UserActivity[] {
  const answer = data as (Partial<AccountActivity> & { data?: Partial<AccountActivity> }) | null | undefined;
  return answer?.ACTIVITY_DATA ?? answer?.data?.ACTIVITY_DATA ?? [];
}

/** Returns the trimmed text, or "NA" for an empty text and for "null". */
export function checkData(text: unknown): string {
  const trimmed = String(text ?? '').trim();
  return !trimmed || trimmed.toLowerCase() === 'null' ? 'NA' : trimmed;
}

/** Returns the time of day without seconds: "31/01/2027 08:05:30" becomes "08:05". "NA" if there is none. */
export function checkTime(time: unknown): string {
  const [, clock = '', half = ''] = /(\d{1,2}:\d{2})(?::\d{2})?(\s*[AP]M)?/i.exec(String(time ?? '')) ?? [];
  return clock ? clock + half : 'NA';
}
