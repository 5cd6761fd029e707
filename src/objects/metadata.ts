import {
  debugLog,
  getCommonParams,
  messageOf,
  parseDataModelJsonToOptionMap,
  perSession,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import {
  layoutEnd,
  readItemChangeFields,
  readMenuInfo,
  readObjectDetails,
  readPophelpInfo,
  wizardServlet,
  type FormField,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { askSuite, BackgroundWork, isOffline, tellFailure, type Parameters } from '../net/index.ts';
import { askAnew, askCached, findCached, forgetAnswer, isXml, requestServlet, type CachedQuestion } from './cached.ts';
import type { EditorKind } from './form-data-map.ts';
import { ObjDetails, taxForm } from './obj-details.ts';

/** The feed or editor that asks for an object's metadata. */
export interface MetadataOwner {
  objName: string;
  /** Type of the menu entry, a letter; empty for a feed. */
  objType: string;
  /** Set by an open editor. */
  editor?: EditorKind;
  /** Key of the open record. */
  keyValue?: string;
  /** "A" adds a record, "E" edits one. */
  editFlag?: string;
}

function isObjectAnswer(text: string): boolean {
  try {
    readObjectDetails(text);
    return true;
  } catch {
    return false;
  }
}

const commonParameters = (): Record<string, string | null> => Object.fromEntries(getCommonParams());

const detailsName = (objName: string) => `ACTION_LINK_XML_${VeltoConstants.userId}_${objName}`;

/** Makes the next `loadObjDetails` ask the server again. */
export const forgetObjDetails = (objName: string): boolean => forgetAnswer(detailsName(objName));

/**
 * Loads an object's details with its actions and links, as feeds and menus need them. With `isRenewed`, no copy counts:
 * it rejects if the server does not answer.
 */
export async function loadObjDetails(
  objName: string,
  { objType = '', quiet = false, isRenewed = false }: { objType?: string; quiet?: boolean; isRenewed?: boolean } = {},
): Promise<ObjDetails> {
  const parameters = { ACTION: 'OBJ_DETAILS', OBJ_NAME: objName, PAGE_CTX: '1', OBJ_TYPE: objType || undefined };
  const name = detailsName(objName);
  const question = { servlet: requestServlet, parameters, name, isUsable: isObjectAnswer, holdsRights: true, quiet };
  const text = await (isRenewed ? askAnew(question) : askCached(question));
  const details = ObjDetails.of(objName);
  details.setDetails(text);
  return details;
}

/**
 * Puts the device's copy of an object's details into use, until `loadObjDetails` has the user's present rights. Returns
 * false if there is none.
 */
export async function useStoredObjDetails(objName: string): Promise<boolean> {
  const details = ObjDetails.of(objName);
  if (details.object) return true;
  const text = await findCached(detailsName(objName));
  if (!text || !isObjectAnswer(text)) return false;
  if (!details.object) details.setDetails(text);
  return true;
}

/** Loads the menu information of an object: its type and description. */
export async function loadMenuInfo(objName: string): Promise<ObjDetails['menuInfo']> {
  const parameters = { ACTION: 'OBJ_QXT2MENU_DETAILS', OBJ_NAME: objName };
  const text = await askCached({ servlet: requestServlet, parameters, name: `OBJ_QXT2MENU_DETAILS_${objName}` });
  return (ObjDetails.of(objName).menuInfo = readMenuInfo(text, objName));
}

/** How a part of an object's metadata is loaded, and into which details: by default, into those that screens share. */
interface Loading extends Pick<CachedQuestion, 'quiet' | 'background' | 'onRenewed'> {
  details?: ObjDetails;
}

/** Loads the lookups that all objects share ("X"), and the object's own. */
export async function populatePopHelpFieldsList(
  owner: MetadataOwner,
  { details = ObjDetails.of(owner.objName), ...loading }: Loading = {},
): Promise<void> {
  const { objName, objType, editor, keyValue = '', editFlag = '' } = owner;
  const isHosted = VeltoGlobal.getInstance().isHostedMode() && !VeltoConstants.isNativeMode;
  const parameters = {
    OBJ_NAME: objName,
    ...(editor && { PKVLAUE: keyValue, EDIT_FLAG: editFlag }),
    OBJ_TYPE: objType,
    ...(isHosted ? {} : commonParameters()),
  };
  const load = async (list: string, ACTION: string) => {
    const name = `OBJ_POPHELPINFO_ALL_${list}`;
    const question = { servlet: wizardServlet, parameters: { ...parameters, ACTION }, name, isOptional: true };
    const text = await askCached({ ...question, ...loading });
    details.createActionWrapper(readPophelpInfo(text));
  };
  await Promise.all([load('X', 'OBJ_POPHELPINFO_ALL_X'), load(objName, 'OBJ_POPHELPINFO_ALL')]);
}

/** Loads the list of fields whose changes are sent to the server. Reports also send their form. */
export async function populateItemChangeFields(
  objName: string,
  form: Parameters = {},
  { details = ObjDetails.of(objName), ...loading }: Loading = {},
): Promise<void> {
  const parameters = { ...form, OBJ_NAME: objName, ACTION: 'OBJ_ITEMCHANGE_DET' };
  const name = `${objName}_OBJ_ITEMCHANGE_DET`;
  const text = await askCached({ servlet: wizardServlet, parameters, name, isOptional: true, ...loading });
  // Without a network and without a copy, nobody knows whether the object has such fields.
  if (text || !isOffline()) details.itemChanges = readItemChangeFields(text);
}

/** Loads the XSL that turns a saved transaction into its summary. It is empty when the server draws the summary. */
export function getObjectSummaryXSL(objName: string): Promise<string> {
  const parameters = {
    OBJ_NAME: objName,
    ACTION: 'OBJ_SUMMARY_XSL',
    FORM_NO: '1',
    CALLER_INTERFACE: VeltoGlobal.getInstance().callerInterface,
    ...commonParameters(),
  };
  const name = `${VeltoConstants.userId}_${objName}_summary_xsl`;
  const isUsable = (text: string) => !text.trim() || isXml(text);
  return askCached({ servlet: wizardServlet, parameters, name, isUsable, quiet: true });
}

interface FormQuestion {
  objName: string;
  formNo: number;
  formName?: string;
  /** How the form is drawn: see `ObjDetails.getTabType`. */
  tabType: string;
  editor: EditorKind;
}

function layoutParameters({ objName, formNo, formName, tabType, editor }: FormQuestion): Parameters {
  const state = VeltoGlobal.getInstance();
  const device = state.callerInterface === 'MOBILE' ? 'Mob' : 'Web';
  return {
    OBJ_NAME: objName,
    ACTION: 'OBJ_METADATA',
    FORM_NO: formNo,
    PROFILEID: VeltoConstants.profileId,
    FORM_NAME: formName,
    TAB_TYPE: tabType,
    EDITOR: `${device}${editor === 'trans' ? 'Editor' : 'Wizard'}`,
    ...(state.isHostedMode() ? {} : commonParameters()),
  };
}

/** Asks for the layout of a form, without a copy on the device. Components draw such a form by themselves. */
export function askFormLayout(objName: string, formNo: number): Promise<string> {
  const details = ObjDetails.of(objName);
  const form = { formName: details.getForm(formNo)?.formName ?? '', tabType: details.getTabType(formNo) };
  const parameters = layoutParameters({ objName, formNo, ...form, editor: 'trans' });
  return askSuite({ servlet: wizardServlet, parameters, quiet: true });
}

type LayoutQuestion = FormQuestion & Pick<CachedQuestion, 'name' | 'info'> & Omit<Loading, 'details'>;

function askLayout({ objName, formNo, formName, tabType, editor, ...question }: LayoutQuestion): Promise<string> {
  const parameters = layoutParameters({ objName, formNo, formName, tabType, editor });
  const isUsable = (text: string) => text.trimEnd().endsWith(layoutEnd);
  return askCached({ servlet: wizardServlet, parameters, isUsable, ...question });
}

/** Loads the options of a list field into `field.options`. Rejects when there are none. */
export async function loadOptions(field: FormField): Promise<void> {
  const [, model, name = ''] = /^(model:)?(.*)$/.exec(field.optionList) ?? [];
  const { getDataModelData, readOptionFile } = await import('../offline/index.ts');
  const text = model ? await getDataModelData(name) : await readOptionFile(name);
  const options = [...parseDataModelJsonToOptionMap(text)].map(([shown, code]): [string, string] => [code, shown]);
  if (!options.length) throw new Error(`${field.optionList} holds no options`);
  field.options = new Map(options);
}

/** Loads the layout of one form into the object's details. */
export async function loadLayout(
  objName: string,
  formNo: number,
  editor: EditorKind,
  { details = ObjDetails.of(objName), ...loading }: Loading = {},
): Promise<void> {
  const tabType = details.getTabType(formNo);
  const text = await askLayout({
    objName,
    formNo,
    formName: details.getForm(formNo)?.formName ?? '',
    tabType: editor === 'process' ? '' : tabType,
    editor,
    name: `${objName}_${formNo}_${tabType}_${VeltoConstants.userId}`,
    info: ` Performing one time component installation ${formNo}/${details.forms.length}`,
    ...loading,
  });
  details.setLayout(formNo, text);
  const lists = details.getLayout(formNo)!.fields.filter(({ optionList, options }) => optionList && !options);
  await Promise.all(lists.map((field) => loadOptions(field).catch((error) => debugLog(messageOf(error)))));
}

/**
 * Loads the layouts of all forms, side by side. An editor cannot open without them: if some fail, the user may try
 * again. False when he gives up.
 */
async function downloadMetadata(details: ObjDetails, editor: EditorKind, loading: Loading): Promise<boolean> {
  const missing = new Set(details.forms.map(({ no }) => Number(no)));
  for (;;) {
    const load = (formNo: number) =>
      loadLayout(details.objName, formNo, editor, { ...loading, details }).then(
        () => missing.delete(formNo),
        (error) => debugLog(messageOf(error)),
      );
    await Promise.all([...missing].map(load));
    if (!missing.size) return true;
    if (loading.quiet) return false;
    const retry = 'Downloading metadata fail. Would you like to try again ?';
    if (!(await VeltoAlertBox.getInstance().showConfirm(retry))) return false;
  }
}

/** Loads the layout of the tax lines into the object's details. */
async function downloadTaxTranMetadata(details: ObjDetails, editor: EditorKind): Promise<void> {
  const name = `taxtran11_T_${VeltoConstants.userId}`;
  const text = await askLayout({ objName: 'taxtran', formNo: 1, tabType: 'T', editor, name, quiet: true });
  details.setLayout(taxForm, text);
}

/** Resolves to false when the work fails. The user is told why, in a message that begins with `messageStart`. */
const succeeds = (work: Promise<unknown>, messageStart: string): Promise<boolean> =>
  work.then(
    () => true,
    (error) => {
      tellFailure(error, messageStart);
      return false;
    },
  );

/** Details for the next editor of an object, by object name: everything that it needs is there. */
const readyDetails = perSession(() => new Map<string, ObjDetails>());

type EditorOwner = MetadataOwner & { editor: EditorKind };

/**
 * Loads all that an editor needs. Resolves to null if some of it is missing. The details are ready for the next editor,
 * too, unless the server has new ones by then.
 */
async function loadEditorDetails(owner: EditorOwner, loading: Loading = {}): Promise<ObjDetails | null> {
  const { objName, editor } = owner;
  const details = ObjDetails.createOwn(objName);
  const ready = readyDetails();
  let isOutdated = false;
  const onRenewed = () => {
    isOutdated = true;
    ready.delete(objName);
  };
  const part = { ...loading, onRenewed };
  const parameters = { OBJ_NAME: objName, ACTION: 'OBJ_FORMS_DET_N_BUTTON_INFO', FORM_NO: 1, ...commonParameters() };
  const name = `${objName}_OBJ_FORMS_DET_N_BUTTON_INFO_${VeltoConstants.userId}`;
  const lookups = populatePopHelpFieldsList(owner, { ...part, details });
  const [text, hasLookups] = await Promise.all([
    askCached({ servlet: wizardServlet, parameters, name, isUsable: isObjectAnswer, holdsRights: true, ...part }),
    loading.quiet ? lookups.then(() => true) : succeeds(lookups, 'WizardPageUtils : populatePopHelpFieldsList :'),
    // An editor asks for this list again when it needs it.
    populateItemChangeFields(objName, {}, { ...part, details }).catch((error) => debugLog(messageOf(error))),
  ]);
  details.setDetails(text);
  if (!(await downloadMetadata(details, editor, part))) return null;
  if (!ObjDetails.of(objName).object) ObjDetails.of(objName).setDetails(text);
  if (hasLookups && details.itemChanges && !isOutdated) ready.set(objName, details);
  return details;
}

/** Metadata that is being loaded before an editor opens, by object name. */
const preparations = perSession(
  () => new Map<string, { background: BackgroundWork; details: Promise<ObjDetails | null> }>(),
);

/**
 * Loads what the editor of an object needs while the user reads its list. An editor that opens meanwhile waits for the
 * same answers. Nothing is loaded if the user has set his device to save data.
 */
export function prepareEditor(objName: string): void {
  const { connection } = navigator as { connection?: { saveData?: boolean } };
  if (connection?.saveData || isOffline() || preparations().has(objName) || readyDetails().has(objName)) return;
  const preparing = preparations();
  const background = new BackgroundWork();
  const details = loadEditorDetails({ objName, objType: '', editor: 'trans' }, { quiet: true, background })
    .catch((error) => {
      debugLog(`The forms of ${objName} are not loaded ahead: ${messageOf(error)}`);
      return null;
    })
    .finally(() => preparing.delete(objName));
  preparing.set(objName, { background, details });
}

/** Returns an object's details if they were loaded ahead. Where it returns null, the editor asks for them. */
async function findPrepared(objName: string): Promise<ObjDetails | null> {
  const preparation = preparations().get(objName);
  preparation?.background.hurry();
  await preparation?.details;
  return readyDetails().get(objName) ?? null;
}

/**
 * Loads the object details that an editor needs before it opens. Resolves to null when the object could not be loaded,
 * after a message to the user, and when the user gave up on a layout.
 */
export async function createNewWizardObjDetails(owner: EditorOwner): Promise<ObjDetails | null> {
  const { objName, editor } = owner;
  try {
    const details = (await findPrepared(objName)) ?? (await loadEditorDetails(owner));
    // These are needed after the first form only, so the editor does not wait for them.
    if (details && !details.getLayout(taxForm))
      void Promise.all([getObjectSummaryXSL(objName), downloadTaxTranMetadata(details, editor)]).catch((error) =>
        debugLog(`In createNewWizardObjDetails: ${messageOf(error)}`),
      );
    return details;
  } catch (error) {
    tellFailure(error, 'Exception in newly added createWizardObjDetails:[');
    return null;
  }
}
