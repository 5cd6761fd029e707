import { getRandomNumber, VeltoConstants } from '../../base/index.ts';
import { cacheKey, findCached, type FeedQuery } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';

/** Number of rows of a list that are kept for work without a network. */
export const mostKept = 200;

/** A list with a period or filters has copies of its own. This many lists of an object stay, the latest ones. */
const mostLists = 4;

/** Numbers of the first rows of the pages that are kept. */
export function* firstRows(): Generator<number> {
  for (let first = 1; first <= mostKept; first += VeltoConstants.pageSize) yield first;
}

interface CopiedList {
  id: string;
  /** The query as JSON. */
  query: string;
}

const copiedLists = (objName: string) => userCopy(cacheKey(`XML_DATA_HDR_LIST_${objName}_QUERIES`));

const isForAll = (query: FeedQuery | undefined): boolean =>
  !query || (!query.expression && query.given.every(({ value }) => !value));

/** Name of a cached page, by the number of its first row. The id tells lists with a query apart. */
export const pageName = (objName: string, id: string, first: number): string =>
  `XML_DATA_HDR_LIST_${objName}_${id && `${id}_`}${first}`;

/** Id of a list's copies: empty for all records, undefined for a query without copies. */
export async function findListId(objName: string, query?: FeedQuery): Promise<string | undefined> {
  if (isForAll(query)) return '';
  const text = JSON.stringify(query);
  const id = (await copiedLists(objName).readJson<CopiedList[]>([])).find((list) => list.query === text)?.id;
  // A list whose first request was not answered has an id, but no copies.
  return id && (await findCached(pageName(objName, id, 1))) ? id : undefined;
}

/** Id for a list that is about to be cached. If there are too many lists, the copies of the oldest one are deleted. */
export async function createListId(objName: string, query?: FeedQuery): Promise<string> {
  if (isForAll(query)) return '';
  const text = JSON.stringify(query);
  const lists = await copiedLists(objName).readJson<CopiedList[]>([]);
  const list = lists.find((one) => one.query === text) ?? { id: String(getRandomNumber()), query: text };
  const others = lists.filter((one) => one !== list);
  await copiedLists(objName).keep(JSON.stringify([list, ...others.slice(0, mostLists - 1)]));
  for (const { id } of others.slice(mostLists - 1))
    for (const first of firstRows()) await userCopy(cacheKey(pageName(objName, id, first))).remove();
  return list.id;
}
