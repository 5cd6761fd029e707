import { debugLog, messageOf, perSession } from '../base/index.ts';
import { userCopy } from '../storage/index.ts';
import { cacheKey } from './cached.ts';

/**
 * Tells whether the device's copies of an object's lists are older than what this device has saved. Without the order
 * that he has just sent, a user would enter it again.
 */
interface ListAges {
  /** How often this device has changed the object. */
  changes: number;
  /** For each copied list, by its id, how many of these changes were made when the server was asked for it. */
  lists: Record<string, number>;
}

const agesOf = (objName: string) => userCopy(cacheKey(`LIST_AGES_${objName.toLowerCase()}`));
const readAges = (objName: string) => agesOf(objName).readJson<ListAges>({ changes: 0, lists: {} });

/** Changes of the ages run one after the other, so that none is lost. */
let latestWork: Promise<unknown> = Promise.resolve();
function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
  const result = latestWork.then(work);
  latestWork = result.catch(() => {});
  return result;
}

/** Stands for all objects, where nobody knows which of them a change concerns. */
const anyObject = '*';
/** Number of changes so far that an object's lists may show. */
const countFor = async (objName: string): Promise<number> =>
  (await readAges(objName)).changes + (await readAges(anyObject)).changes;

/** Becomes true on a full device, which cannot note a change: then no list counts as current any more. */
const areAgesLost = perSession(() => ({ value: false }));

/**
 * Call it before and after this device changes records on the server, with the name of their object if it is known.
 * Copied lists are outdated then.
 */
export const noteChange = (objName = anyObject): Promise<void> =>
  inTurn(async () => {
    const { changes, lists } = await readAges(objName);
    const isNoted = await agesOf(objName).keep(JSON.stringify({ changes: changes + 1, lists }));
    if (isNoted) return;
    areAgesLost().value = true;
    await agesOf(objName).remove();
  }).catch((error) => debugLog(`A change of ${objName} is not noted: ${messageOf(error)}`));

/** Returns how many changes of an object are noted. A list that is asked for now has all of them. */
export const countChanges = (objName: string): Promise<number> => inTurn(() => countFor(objName));

/** Notes that a copied list has the given number of changes. */
export const noteRenewal = (objName: string, listId: string, count: number): Promise<void> =>
  inTurn(async () => {
    const { changes, lists } = await readAges(objName);
    if (lists[listId] !== count)
      await agesOf(objName).keep(JSON.stringify({ changes, lists: { ...lists, [listId]: count } }));
  });

/** Whether a copied list has everything that this device has changed. */
export const isListCurrent = (objName: string, listId: string): Promise<boolean> =>
  inTurn(async () => !areAgesLost().value && (await readAges(objName)).lists[listId] === (await countFor(objName)));
