import { VeltoConstants, whileBusy } from '../../base/index.ts';
import { writeRemovalList, type SavedFilter } from '../../contract/index.ts';
import { askForChange, type Parameters } from '../../net/index.ts';
import { forgetObjDetails, loadObjDetails, requestServlet, type ObjDetails } from '../../objects/index.ts';

/** Changes the user's filters of an object on the server, then reloads the object's details, which contain them. */
async function change({ objName }: ObjDetails, ACTION: string, filterParameters: Parameters): Promise<void> {
  const parameters = { ACTION, OBJ_NAME: objName, USER_ID: VeltoConstants.userId, ...filterParameters };
  await whileBusy(async () => {
    await askForChange({ servlet: requestServlet, parameters, quiet: true });
    forgetObjDetails(objName);
    await loadObjDetails(objName, { quiet: true });
  });
}

export const saveFilter = (details: ObjDetails, { name, expression, isDefault }: SavedFilter): Promise<void> =>
  change(details, 'SAVE_FILTER', {
    FILTER_NAME: name,
    DEFAULT_OPT: isDefault ? 'Y' : 'N',
    FILTER_STR: expression,
  });

export const deleteSavedFilters = (details: ObjDetails, names: readonly string[]): Promise<void> =>
  change(details, 'DELETE_FILTER', { FILTER_STR: writeRemovalList(names) });
