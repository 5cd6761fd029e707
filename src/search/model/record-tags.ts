import { debugLog, Events, messageOf, perSession, VeltoConstants } from '../../base/index.ts';
import { readRecordTags } from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { askCached, findCached, requestServlet } from '../../objects/index.ts';

/** Events with the reference series whose tags have changed. */
export const tagNews = new Events<{ change: string }>();

/** Tag ids by record, for each reference series; all that the user has opened. */
const store = perSession(() => ({
  series: new Map<string, Map<string, readonly string[]>>(),
  /** The device has a copy of the tags of all series, for work without a network. */
  areAllHere: false,
}));

const question = (ACTION: string, more: Record<string, string> = {}) => ({
  servlet: requestServlet,
  parameters: { ACTION, USER_ID: VeltoConstants.userId, ...more },
  method: 'POST' as const,
  isRepeatable: true,
  quiet: true,
});

function take(text: string, wanted?: string): void {
  const { series } = store();
  if (wanted) series.set(wanted, new Map());
  for (const record of readRecordTags(text)) {
    // Tags that are loaded already are newer.
    if (!wanted && series.has(record.series)) continue;
    const records = series.get(record.series) ?? new Map<string, readonly string[]>();
    series.set(record.series, records.set(record.key, record.tags));
  }
}

const allName = () => `GET_ALL_TAG_DTL_${VeltoConstants.userId}`;

/** Copies the tags of all series to the device, after those of the first one. */
async function downloadAllTagDetails(): Promise<void> {
  const state = store();
  if (state.areAllHere) return;
  state.areAllHere = true;
  await askCached({ ...question('GET_ALL_TAG_DTL', { ANG_COMP: 'false' }), name: allName() });
}

/** Loads the tags of a series' records, once in a session. */
export async function loadTags(series: string): Promise<void> {
  if (store().series.has(series)) return;
  const name = `GET_REF_SER_TAG_DTL_${series}_${VeltoConstants.userId}`;
  try {
    take(await askCached({ ...question('GET_REF_SER_TAG_DTL', { REF_SER: series }), name }), series);
  } catch (error) {
    const all = await findCached(allName());
    if (!all) throw error;
    take(all);
  }
  tagNews.emit('change', series);
  void downloadAllTagDetails().catch((error) => debugLog(`Tags of other objects: ${messageOf(error)}`));
}

export const tagsOf = (series: string, key: string): readonly string[] => store().series.get(series)?.get(key) ?? [];

function put(series: string, keys: readonly string[], tag: string, isSet: boolean): void {
  const { series: all } = store();
  const records = all.get(series) ?? new Map<string, readonly string[]>();
  all.set(series, records);
  for (const key of keys) {
    const others = (records.get(key) ?? []).filter((one) => one !== tag);
    records.set(key, isSet ? [...others, tag].toSorted() : others);
  }
  tagNews.emit('change', series);
}

/** Sets a tag on records, or takes it away. If the server refuses it, the old tags come back. */
export async function changeTag(series: string, keys: readonly string[], tag: string, isSet: boolean): Promise<void> {
  const changed = keys.filter((key) => tagsOf(series, key).includes(tag) !== isSet);
  put(series, changed, tag, isSet);
  try {
    const parameters = { REF_SER: series, REF_IDS: JSON.stringify(changed), TAG: `${tag}-${isSet}` };
    const answer = await askSuite({ ...question('UPDATE_REF_TAG', parameters), isRepeatable: false });
    if (answer.trim() !== 'success') throw new Error('The server has not taken the tag.');
  } catch (error) {
    put(series, changed, tag, !isSet);
    throw error;
  }
}
