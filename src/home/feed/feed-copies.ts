import { getRandomNumber, VeltoConstants } from '../../base/index.ts';
import { cacheKey, findCached, type FeedQuery } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';

/** Number of a list's rows that are copied to the device, for work without a network. */
export const copiedRows = 200;

/** Number of lists with a period or filters whose copies stay on the device, for each object. */
const copiedListCount = 4;

/** Row numbers with which the copied pages begin. */
export function* firstRowNumbers(): Generator<number> {
  for (let first = 1; first <= copiedRows; first += VeltoConstants.pageSize) yield first;
}

/** A list with a query. Its id stands in the names of its copied pages. */
interface CopiedList {
  id: string;
  /** The query as JSON. */
  query: string;
}

const copiedLists = (objName: string) => userCopy(cacheKey(`XML_DATA_HDR_LIST_${objName}_QUERIES`));

const isForAll = (query: FeedQuery | undefined): boolean =>
  !query || (!query.expression && query.feedArguments.every(({ value }) => !value));

/** Name of a copied page. `id` is that of its list, `first` the number of its first row. */
export const pageName = (objName: string, id: string, first: number): string =>
  `XML_DATA_HDR_LIST_${objName}_${id && `${id}_`}${first}`;

/** Id of a copied list: empty for the list of all records, undefined if the query has no copies. */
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
  await copiedLists(objName).keep(JSON.stringify([list, ...others.slice(0, copiedListCount - 1)]));
  for (const { id } of others.slice(copiedListCount - 1))
    for (const first of firstRowNumbers()) await userCopy(cacheKey(pageName(objName, id, first))).remove();
  return list.id;
}
