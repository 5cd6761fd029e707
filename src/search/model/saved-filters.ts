import { messageOf, VeltoConstants, whileBusy, writeLog } from '../../base/index.ts';
import { expectWord, writeRemovalList, type SavedFilter } from '../../contract/index.ts';
import { askForChange, type Parameters } from '../../net/index.ts';
import { forgetObjDetails, loadObjDetails, requestServlet, type ObjDetails } from '../../objects/index.ts';

/**
 * Changes the user's filters of an object on the server, then reloads the object's details, which contain them. If that
 * fails, or brings an older copy, `apply` makes the same change on the device.
 */
async function change(
  details: ObjDetails,
  ACTION: string,
  filterParameters: Parameters,
  apply: (filters: SavedFilter[]) => SavedFilter[],
): Promise<void> {
  const { objName } = details;
  const parameters = { ACTION, OBJ_NAME: objName, USER_ID: VeltoConstants.userId, ...filterParameters };
  /** Looks whether the server's filters are those that the change leads to. */
  const isMade = async () => {
    const { savedFilters } = (await loadObjDetails(objName, { quiet: true, isRenewed: true })).search;
    const namesOf = (filters: SavedFilter[]) => filters.map(({ name, expression }) => `${name} ${expression}`).sort();
    return namesOf(savedFilters).join('\n') === namesOf(apply(savedFilters)).join('\n');
  };
  await whileBusy(async () => {
    // The same change made twice has the same result.
    const answer = await askForChange({ servlet: requestServlet, parameters, quiet: true }, isMade);
    if (answer) expectWord(answer, 'Success');
    forgetObjDetails(objName);
    const { search } = await loadObjDetails(objName, { quiet: true }).catch((error) => {
      writeLog(`The filters of ${objName} could not be reloaded: ${messageOf(error)}`);
      return details;
    });
    search.savedFilters = apply(search.savedFilters);
  });
}

export function saveFilter(details: ObjDetails, filter: SavedFilter): Promise<void> {
  const { name, expression, isDefault } = filter;
  const parameters = { FILTER_NAME: name, DEFAULT_OPT: isDefault ? 'Y' : 'N', FILTER_STR: expression };
  return change(details, 'SAVE_FILTER', parameters, (filters) =>
    filters.some((other) => other.name === name)
      ? filters.map((other) => (other.name === name ? filter : other))
      : [...filters, filter],
  );
}

export const deleteSavedFilters = (details: ObjDetails, names: readonly string[]): Promise<void> =>
  change(details, 'DELETE_FILTER', { FILTER_STR: writeRemovalList(names) }, (filters) =>
    filters.filter(({ name }) => !names.includes(name)),
  );
