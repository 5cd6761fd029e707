import {
  debugLog,
  getCommonParams,
  messageOf,
  parseDataModelJsonToOptionMap,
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
import { askSuite, isOffline, tellFailure, type Parameters } from '../net/index.ts';
import { askCached, forgetAnswer, isXml, requestServlet, type CachedQuestion } from './cached.ts';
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

/** Loads an object's details with its actions and links, as feeds and menus need them. */
export async function loadObjDetails(
  objName: string,
  { objType = '', quiet = false }: { objType?: string; quiet?: boolean } = {},
): Promise<ObjDetails> {
  const parameters = { ACTION: 'OBJ_DETAILS', OBJ_NAME: objName, PAGE_CTX: '1', OBJ_TYPE: objType || undefined };
  const name = detailsName(objName);
  const question = { servlet: requestServlet, parameters, name, isUsable: isObjectAnswer, holdsRights: true, quiet };
  const text = await askCached(question);
  const details = ObjDetails.of(objName);
  details.setDetails(text);
  return details;
}

/** Loads the menu information of an object: its type and description. */
export async function loadMenuInfo(objName: string): Promise<ObjDetails['menuInfo']> {
  const parameters = { ACTION: 'OBJ_QXT2MENU_DETAILS', OBJ_NAME: objName };
  const text = await askCached({ servlet: requestServlet, parameters, name: `OBJ_QXT2MENU_DETAILS_${objName}` });
  return (ObjDetails.of(objName).menuInfo = readMenuInfo(text, objName));
}

/** Loads the lookups that all objects share ("X"), and the object's own. */
export async function populatePopHelpFieldsList(owner: MetadataOwner, quiet = false): Promise<void> {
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
    const question = { servlet: wizardServlet, parameters: { ...parameters, ACTION }, name, quiet, isOptional: true };
    const text = await askCached(question);
    ObjDetails.of(objName).createActionWrapper(readPophelpInfo(text));
  };
  await Promise.all([load('X', 'OBJ_POPHELPINFO_ALL_X'), load(objName, 'OBJ_POPHELPINFO_ALL')]);
}

/** Loads the list of fields whose changes are sent to the server. Reports also send their form. */
export async function populateItemChangeFields(objName: string, form: Parameters = {}, quiet = false): Promise<void> {
  const parameters = { ...form, OBJ_NAME: objName, ACTION: 'OBJ_ITEMCHANGE_DET' };
  const name = `${objName}_OBJ_ITEMCHANGE_DET`;
  const text = await askCached({ servlet: wizardServlet, parameters, name, isOptional: true, quiet });
  // Without a network and without a copy, nobody knows whether the object has such fields.
  if (text || !isOffline()) ObjDetails.of(objName).itemChanges = readItemChangeFields(text);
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

type LayoutQuestion = FormQuestion & Pick<CachedQuestion, 'name' | 'info' | 'quiet'>;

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
export async function loadLayout(objName: string, formNo: number, editor: EditorKind, quiet = false): Promise<void> {
  const details = ObjDetails.of(objName);
  const tabType = details.getTabType(formNo);
  const text = await askLayout({
    objName,
    formNo,
    formName: details.getForm(formNo)?.formName ?? '',
    tabType: editor === 'process' ? '' : tabType,
    editor,
    name: `${objName}_${formNo}_${tabType}_${VeltoConstants.userId}`,
    info: ` Performing one time component installation ${formNo}/${details.forms.length}`,
    quiet,
  });
  details.setLayout(formNo, text);
  const lists = details.getLayout(formNo)!.fields.filter(({ optionList, options }) => optionList && !options);
  const loading = lists.map((field) => loadOptions(field).catch((error) => debugLog(messageOf(error))));
  await Promise.all(loading);
}

/**
 * Loads the layouts of all forms, side by side. An editor cannot open without them: if some fail, the user may try
 * again. False when he gives up.
 */
async function downloadMetadata({ objName, forms }: ObjDetails, editor: EditorKind): Promise<boolean> {
  const missing = new Set(forms.map(({ no }) => Number(no)));
  for (;;) {
    const load = (formNo: number) =>
      loadLayout(objName, formNo, editor).then(
        () => missing.delete(formNo),
        (error) => debugLog(messageOf(error)),
      );
    await Promise.all([...missing].map(load));
    if (!missing.size) return true;
    const retry = 'Downloading metadata fail. Would you like to try again ?';
    if (!(await VeltoAlertBox.getInstance().showConfirm(retry))) return false;
  }
}

/** Loads the layout of the tax lines into the object's details. */
async function downloadTaxTranMetadata(objName: string, editor: EditorKind): Promise<void> {
  const name = `taxtran11_T_${VeltoConstants.userId}`;
  const text = await askLayout({ objName: 'taxtran', formNo: 1, tabType: 'T', editor, name, quiet: true });
  ObjDetails.of(objName).setLayout(taxForm, text);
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

/**
 * Loads the object details that an editor needs before it opens. Resolves to null when the object could not be loaded,
 * after a message to the user, and when the user gave up on a layout.
 */
export async function createNewWizardObjDetails(
  owner: MetadataOwner & { editor: EditorKind },
): Promise<ObjDetails | null> {
  const { objName, editor } = owner;
  const details = ObjDetails.of(objName);
  if (details.isReady) return details;
  const parameters = { OBJ_NAME: objName, ACTION: 'OBJ_FORMS_DET_N_BUTTON_INFO', FORM_NO: 1, ...commonParameters() };
  const name = `${objName}_OBJ_FORMS_DET_N_BUTTON_INFO_${VeltoConstants.userId}`;
  try {
    const [text, hasLookups] = await Promise.all([
      askCached({ servlet: wizardServlet, parameters, name, isUsable: isObjectAnswer, holdsRights: true }),
      succeeds(populatePopHelpFieldsList(owner), 'WizardPageUtils : populatePopHelpFieldsList :'),
      // An editor asks for this list again when it needs it.
      populateItemChangeFields(objName).catch((error) => debugLog(messageOf(error))),
    ]);
    details.setDetails(text);
    if (!(await downloadMetadata(details, editor))) return null;
    details.isReady = hasLookups && details.itemChanges !== null;
    // These are needed after the first form only, so the editor does not wait for them.
    void Promise.all([getObjectSummaryXSL(objName), downloadTaxTranMetadata(objName, editor)]).catch((error) =>
      debugLog(`In createNewWizardObjDetails: ${messageOf(error)}`),
    );
    return details;
  } catch (error) {
    tellFailure(error, 'Exception in newly added createWizardObjDetails:[');
    return null;
  }
}
