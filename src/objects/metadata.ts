import {
  buildQueryString,
  checkNull,
  debugLog,
  dummyInt,
  DynamicHashMap,
  getCommonParams,
  isTrue,
  messageOf,
  parseXml,
  plainAlert,
  VeltoConstants,
  VeltoGlobal,
} from '../base/index.ts';
import {
  layoutEnd,
  readItemChangeFields,
  readMenuInfo,
  readObjectDetails,
  readPophelpInfo,
} from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';
import { getHostUrl, RequestStopped, VeltoRequestBuilder } from '../net/index.ts';
import { isOffline } from '../offline/index.ts';
import { VeltoStorage } from '../storage/index.ts';
import type { EditorKind } from './form-data-map.ts';
import { ObjDetails, taxForm } from './obj-details.ts';

/** Who asks for an object's metadata. */
export interface MetadataOwner {
  objName: string;
  /** Letter of the menu entry; empty for a feed. */
  objType: string;
  /** Set by an open editor. */
  editor?: EditorKind;
  keyValue?: string;
  /** "A" or "E". */
  editFlag?: string;
}

export const wizardServlet = 'RIAWizardHandlerServlet';
export const requestServlet = 'WEBQXTRIARequestHandlerServlet';

/**
 * Key of a cached answer. The storage tells users and sites apart; two applications of a user, and two connections,
 * are told apart here.
 */
export function cacheKey(name: string): string {
  const hasConnections = isTrue(VeltoConstants.userConnections);
  return (hasConnections ? VeltoGlobal.getInstance().connectionKeyPath : `${VeltoConstants.conApplNm}/`) + name;
}

export interface Question {
  servlet: string;
  parameters: Record<string, string | null>;
  /** Name under which the answer is cached; the empty text keeps it from the cache. */
  name: string;
  isUsable?: (text: string) => boolean;
  /** Shown while the server is asked; null when nobody waits for the answer. */
  info?: string | null;
  /** The answer says what the user may do. */
  tellsRights?: boolean;
  signal?: AbortSignal;
}

let answered: Set<string> | undefined;
/** Keys of what the server has answered in this session. */
function answeredNow(): Set<string> {
  if (!answered) VeltoGlobal.getInstance().events.on('signedIn', () => (answered = new Set()));
  return (answered ??= new Set());
}

/** So long the server has to take back what it told an earlier session. */
const patience = 3000;

async function renew(question: Question, copy: string): Promise<string | null> {
  try {
    return await askServer({ ...question, info: null, signal: AbortSignal.timeout(patience) });
  } catch (error) {
    if (error instanceof RequestStopped && error.reason === 'network') return copy;
    throw error;
  }
}

/**
 * The cached answer, or else the server's. Null when it has none to give. The copy of an earlier session serves once
 * more while a new one is fetched; where it tells of rights, only when the server cannot be reached.
 */
export async function askCached(question: Question): Promise<string | null> {
  const copy = await findCached(question);
  if (!copy) return askServer(question);
  if (isOffline() || answeredNow().has(cacheKey(question.name))) return copy;
  const renewed = renew(question, copy);
  if (question.tellsRights) return renewed;
  renewed.catch((error) => debugLog(`${question.name} stays as it was: ${messageOf(error)}`));
  return copy;
}

/** The empty text when nothing is cached. */
export const findCached = async ({ name }: Pick<Question, 'name'>): Promise<string> =>
  checkNull(await VeltoStorage.getItem(cacheKey(name)));

const canRead =
  (read: (text: string) => unknown) =>
  (text: string): boolean => {
    try {
      read(text);
      return true;
    } catch {
      return false;
    }
  };
const isXml = canRead(parseXml);
const tellsOfObject = canRead(readObjectDetails);

/** The server's answer, past the cache. Null when it has none to give; only a good answer is kept. */
export async function askServer(question: Question): Promise<string | null> {
  const { servlet, parameters, name, info = 'Loading', signal } = question;
  // What broke off would be kept as it is. Who keeps nothing sees for himself.
  const { isUsable = name ? isXml : Boolean } = question;
  const key = cacheKey(name);
  const session = answeredNow();
  const query = buildQueryString(Object.entries({ ...parameters, dummyInt: dummyInt() }));
  const request = new VeltoRequestBuilder('GET', `${getHostUrl()}/tarvex/${servlet}?${query}`);
  request.signal = signal;
  const envelope = DynamicHashMap.of({ LOCAL_STORAGE_KEY: key, FORM_NO: '1' });
  if (info === null) {
    request.showLoading = false;
    envelope.set('IS_BACKGROUND_SYNC', 'true');
  } else VeltoGlobal.getInstance().setLoadingInfo(info);
  const { status, text } = await request.sendMapRequest(envelope);
  if (status !== 200 || !checkNull(text) || text.trim() === 'false' || !isUsable(text)) return null;
  // The storage of another user is none of this answer's.
  if (name && session === answeredNow()) {
    await VeltoStorage.setItem(key, text);
    session.add(key);
  }
  return text;
}

const commonParameters = (): Record<string, string | null> => Object.fromEntries(getCommonParams());

/** What stopped a request has been shown by it; anything else is shown with these words in front. */
function tell(words: string, error: unknown, end = ''): void {
  if (!(error instanceof RequestStopped)) plainAlert(words + messageOf(error) + end);
}

/** Details of an object with its actions and links, as feeds and menus need them. Null when the server tells nothing. */
export async function loadObjDetails(objName: string, objType = ''): Promise<ObjDetails | null> {
  const parameters = { ACTION: 'OBJ_DETAILS', OBJ_NAME: objName, PAGE_CTX: '1', ...(objType && { OBJ_TYPE: objType }) };
  const name = `ACTION_LINK_XML_${VeltoConstants.userId}_${objName}`;
  const question = { servlet: requestServlet, parameters, name, isUsable: tellsOfObject, tellsRights: true };
  const text = await askCached(question);
  if (text === null) return null;
  const details = ObjDetails.of(objName);
  details.setDetails(text);
  return details;
}

/** What the menus say of an object. */
export async function loadMenuInfo(objName: string): Promise<ObjDetails['menuInfo']> {
  const details = ObjDetails.of(objName);
  const parameters = { ACTION: 'OBJ_QXT2MENU_DETAILS', OBJ_NAME: objName };
  const text = await askCached({ servlet: requestServlet, parameters, name: `OBJ_QXT2MENU_DETAILS_${objName}` });
  if (text !== null) details.menuInfo = readMenuInfo(text, objName);
  return details.menuInfo;
}

/** The lookups that all objects share, then the object's own. False when one of them is missing. */
export async function populatePopHelpFieldsList(owner: MetadataOwner): Promise<boolean> {
  const { objName, objType, editor, keyValue = '', editFlag = '' } = owner;
  const isHosted = VeltoGlobal.getInstance().isHostedMode() && !VeltoConstants.isNativeMode;
  const parameters = {
    OBJ_NAME: objName,
    ...(editor && { PKVLAUE: keyValue, EDIT_FLAG: editFlag }),
    OBJ_TYPE: objType,
    ...(isHosted ? {} : commonParameters()),
  };
  try {
    for (const list of ['X', objName]) {
      const ACTION = `OBJ_POPHELPINFO_ALL${list === 'X' ? '_X' : ''}`;
      const name = `OBJ_POPHELPINFO_ALL_${list}`;
      const text = await askCached({ servlet: wizardServlet, parameters: { ...parameters, ACTION }, name });
      if (text === null) return false;
      ObjDetails.of(objName).createActionWrapper(readPophelpInfo(text));
    }
    return true;
  } catch (error) {
    tell('WizardPageUtils : populatePopHelpFieldsList :', error);
    return false;
  }
}

/** Fields whose change the server wants to hear. False when they could not be had. */
export async function populateItemChangeFields(objName: string): Promise<boolean> {
  try {
    const parameters = { OBJ_NAME: objName, ACTION: 'OBJ_ITEMCHANGE_DET' };
    const text = await askCached({ servlet: wizardServlet, parameters, name: `${objName}_OBJ_ITEMCHANGE_DET` });
    if (text === null) return false;
    ObjDetails.of(objName).itemChanges = readItemChangeFields(text);
    return true;
  } catch (error) {
    tell('WizardPageUtils : populateItemChangeFields :', error);
    return false;
  }
}

/** The XSL that turns a saved transaction into its summary; empty when the server draws it. */
export async function getObjectSummaryXSL(objName: string): Promise<string> {
  const parameters = {
    OBJ_NAME: objName,
    ACTION: 'OBJ_SUMMARY_XSL',
    FORM_NO: '1',
    CALLER_INTERFACE: VeltoGlobal.getInstance().callerInterface,
    ...commonParameters(),
  };
  const name = `${VeltoConstants.userId}_${objName}_summary_xsl`;
  return (await askCached({ servlet: wizardServlet, parameters, name, info: null })) ?? '';
}

interface LayoutQuestion extends Pick<Question, 'name' | 'info'> {
  objName: string;
  formNo: number;
  formName?: string;
  tabType: string;
  editor: EditorKind;
}

function askLayout({
  objName,
  formNo,
  formName,
  tabType,
  editor,
  ...question
}: LayoutQuestion): Promise<string | null> {
  const state = VeltoGlobal.getInstance();
  const device = state.callerInterface === 'MOBILE' ? 'Mob' : 'Web';
  const parameters = {
    OBJ_NAME: objName,
    ACTION: 'OBJ_METADATA',
    FORM_NO: String(formNo),
    PROFILEID: VeltoConstants.profileId,
    ...(formName !== undefined && { FORM_NAME: formName }),
    TAB_TYPE: tabType,
    EDITOR: `${device}${editor === 'trans' ? 'Editor' : 'Wizard'}`,
    ...(state.isHostedMode() ? {} : commonParameters()),
  };
  const isUsable = (text: string) => text.trimEnd().endsWith(layoutEnd);
  return askCached({ servlet: wizardServlet, parameters, isUsable, ...question });
}

/** Layout of one form, into the object's details. When it cannot be had, the user may try again; false: he gave up. */
export async function downloadMetadata(objName: string, formNo: number, editor: EditorKind): Promise<boolean> {
  const details = ObjDetails.of(objName);
  const tabType = details.getTabType(formNo);
  const question: LayoutQuestion = {
    objName,
    formNo,
    formName: details.getForm(formNo)?.formName ?? '',
    tabType: editor === 'process' ? '' : tabType,
    editor,
    name: `${objName}_${formNo}_${tabType}_${VeltoConstants.userId}`,
    info: ` Performing one time component installation ${formNo}/${details.forms.length}`,
  };
  for (;;) {
    const text = await askLayout(question);
    if (text !== null) {
      details.setLayout(formNo, text);
      return true;
    }
    const retry = 'Downloading metadata fail. Would you like to try again ?';
    if (!(await VeltoAlertBox.getInstance().showConfirm(retry))) return false;
  }
}

/** Layout of the tax lines, into the object's details. */
async function downloadTaxTranMetadata(objName: string, editor: EditorKind): Promise<void> {
  const name = `taxtran11_T_${VeltoConstants.userId}`;
  const text = await askLayout({ objName: 'taxtran', formNo: 1, tabType: 'T', editor, name, info: null });
  if (text !== null) ObjDetails.of(objName).setLayout(taxForm, text);
}

/**
 * Everything that an editor needs before its first call. Null when the server tells of no such object, which the user
 * hears, or he gave up on a layout.
 */
export async function createNewWizardObjDetails(
  owner: MetadataOwner & { editor: EditorKind },
): Promise<ObjDetails | null> {
  const { objName, editor } = owner;
  const details = ObjDetails.of(objName);
  if (details.isReady) return details;
  const parameters = { OBJ_NAME: objName, ACTION: 'OBJ_FORMS_DET_N_BUTTON_INFO', FORM_NO: '1', ...commonParameters() };
  const name = `${objName}_OBJ_FORMS_DET_N_BUTTON_INFO_${VeltoConstants.userId}`;
  try {
    const [text, ...others] = await Promise.all([
      askCached({ servlet: wizardServlet, parameters, name, isUsable: tellsOfObject, tellsRights: true }),
      populatePopHelpFieldsList(owner),
      populateItemChangeFields(objName),
    ]);
    if (text === null) throw new Error('the server has not answered');
    details.setDetails(text);
    for (const { no } of details.forms) if (!(await downloadMetadata(objName, Number(no), editor))) return null;
    details.isReady = others.every(Boolean);
    // The summary and the tax lines come later than the first form.
    void Promise.all([getObjectSummaryXSL(objName), downloadTaxTranMetadata(objName, editor)]).catch((error) =>
      debugLog(`In createNewWizardObjDetails: ${messageOf(error)}`),
    );
    return details;
  } catch (error) {
    tell('Exception in newly added createWizardObjDetails:[', error, ']');
    return null;
  }
}
