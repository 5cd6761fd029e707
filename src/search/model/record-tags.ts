import { debugLog, Events, messageOf, perSession, VeltoConstants } from '../../base/index.ts';
import { expectWord, readRecordTags } from '../../contract/index.ts';
import { askSuite } from '../../net/index.ts';
import { askCached, findCached, requestServlet } from '../../objects/index.ts';

/** Events with the reference series whose tags have changed. */
export const tagNews = new Events<{ change: string }>();

/** The loaded tag ids of records, by the object's reference series ("S-ORD" for orders) and the record's key. */
const tagStore = perSession(() => ({
  series: new Map<string, Map<string, readonly string[]>>(),
  /** The tags of all series were requested, as a copy for work without a network. */
  isCopyRequested: false,
}));

const createRequest = (ACTION: string, more: Record<string, string> = {}) => ({
  servlet: requestServlet,
  parameters: { ACTION, USER_ID: VeltoConstants.userId, ...more },
  method: 'POST' as const,
  isRepeatable: true,
  quiet: true,
});

/** Stores tags that the server has sent for one series, or without `loadedSeries` those of the copy of all series. */
function storeTags(text: string, loadedSeries?: string): void {
  const { series } = tagStore();
  // Series that are loaded already have newer tags than the copy.
  const newerSeries = new Set(loadedSeries ? [] : series.keys());
  if (loadedSeries) series.set(loadedSeries, new Map());
  for (const record of readRecordTags(text)) {
    if (newerSeries.has(record.series)) continue;
    const records = series.get(record.series) ?? new Map<string, readonly string[]>();
    series.set(record.series, records.set(record.key, record.tags));
  }
}

const allTagsName = () => `GET_ALL_TAG_DTL_${VeltoConstants.userId}`;

/** Copies the tags of all series to the device, once in a session. */
async function downloadAllTagDetails(): Promise<void> {
  const state = tagStore();
  if (state.isCopyRequested) return;
  state.isCopyRequested = true;
  await askCached({ ...createRequest('GET_ALL_TAG_DTL', { ANG_COMP: 'false' }), name: allTagsName() });
}

/** Loads the tags of a series' records, once in a session. */
export async function loadTags(series: string): Promise<void> {
  if (tagStore().series.has(series)) return;
  const name = `GET_REF_SER_TAG_DTL_${series}_${VeltoConstants.userId}`;
  try {
    storeTags(await askCached({ ...createRequest('GET_REF_SER_TAG_DTL', { REF_SER: series }), name }), series);
  } catch (error) {
    const all = await findCached(allTagsName());
    if (!all) throw error;
    storeTags(all);
  }
  tagNews.emit('change', series);
  void downloadAllTagDetails().catch((error) => debugLog(`Tags of other objects: ${messageOf(error)}`));
}

export const tagsOf = (series: string, key: string): readonly string[] => tagStore().series.get(series)?.get(key) ?? [];

function setTag(series: string, keys: readonly string[], tag: string, isSet: boolean): void {
  const { series: allSeries } = tagStore();
  const records = allSeries.get(series) ?? new Map<string, readonly string[]>();
  allSeries.set(series, records);
  for (const key of keys) {
    const others = (records.get(key) ?? []).filter((one) => one !== tag);
    records.set(key, isSet ? [...others, tag].toSorted() : others);
  }
  tagNews.emit('change', series);
}

/** Sets or removes a tag of records, at once. If the server refuses the change, it is undone. */
export async function changeTag(series: string, keys: readonly string[], tag: string, isSet: boolean): Promise<void> {
  const changed = keys.filter((key) => tagsOf(series, key).includes(tag) !== isSet);
  setTag(series, changed, tag, isSet);
  try {
    const parameters = { REF_SER: series, REF_IDS: JSON.stringify(changed), TAG: `${tag}-${isSet}` };
    const answer = await askSuite({ ...createRequest('UPDATE_REF_TAG', parameters), isRepeatable: false });
    expectWord(answer, 'success');
  } catch (error) {
    setTag(series, changed, tag, !isSet);
    throw error;
  }
}
