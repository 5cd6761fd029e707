import { dummyInt, plainAlert, xmlElement } from '../base/index.ts';
import { expectNoRefusal, type ActionInfoBean } from '../contract/index.ts';
import { askSuite } from '../net/index.ts';
import { isXml } from './cached.ts';
import { noteChange } from './list-ages.ts';

/**
 * Header of a service call: the page, form and row that it comes from. `mode` is that of an open editor whose form the
 * service changes: "ADD" or "EDIT".
 */
export function writeServiceHeader(
  objName: string,
  action: ActionInfoBean,
  domId?: number,
  mode?: 'ADD' | 'EDIT',
): string {
  const headerFields = {
    objName,
    pageContext: '1',
    objContext: action.objContext,
    editFlag: mode || action.serviceHandler === '3' ? 'E' : 'A',
    focusedColumn: '',
    elementName: '',
    keyValue: String(domId ?? ''),
    taxKeyValue: '',
    saveLevel: '0',
    forcedSave: 'false',
    taxInFocus: 'false',
    ...(mode && { action: mode }),
  };
  const elements = Object.entries(headerFields).map(([name, text]) => xmlElement(name, {}, text));
  return `<header>${elements.join('')}</header>`;
}

export interface ServiceCall {
  /** An open editor that runs the action, and the number of the row at hand. */
  editor?: { editorId: string; domId: number };
  quiet?: boolean;
  /** Gets the sentence with which the server has answered. By default, the user reads it at once. */
  tell?(words: string): void;
}

const withoutLastColon = (text: string) => text.replace(/:$/, '');

/** The handler that changes the state of saved records. Others may also answer with markup. */
const stateHandler = '2';

/**
 * Runs an action of an object on a saved record, and resolves to the server's answer. `keyNames` and `keyValues` are
 * the columns and values of the record's key, joined by ":". Rejects if the server refuses the action.
 */
export async function callServiceHandler(
  objName: string,
  action: ActionInfoBean,
  keyNames: string,
  keyValues: string,
  { editor, quiet, tell = plainAlert }: ServiceCall = {},
): Promise<string> {
  const header = writeServiceHeader(objName, action, editor?.domId);
  const parameters = {
    SERVICE_HANDLER: action.serviceHandler,
    SERVICE_CODE: action.serviceCodeCData,
    OBJ_NAME: objName,
    REF_ID: withoutLastColon(keyValues),
    COMP_TYPE: action.cmpType,
    COMP_NAME: action.cmpName,
    METHOD_NAME: action.metName,
    CHG_STR: `<?xml version='1.0' encoding='utf-8'?><Root>${header}</Root>`,
    TITLE: action.title,
    isDecode: 'false',
    ...(action.serviceHandler === stateHandler && { PK_FLD_NAMES: withoutLastColon(keyNames), ACTION_CHAR: action.id }),
    ...(editor && { CORE_MDL_ID: editor.editorId, INTERFACE: 'MOBILE' }),
    dummyInt: dummyInt(),
    ACTION_ID: action.actionId,
  };
  const servlet = `WebQXTServiceHandlerServlet${action.serviceHandler}`;
  await noteChange(objName);
  const question = { servlet, method: 'POST', parameters, quiet, isChange: !editor } as const;
  const answer = await askSuite(question).finally(() => noteChange(objName));
  const mayBeMarkup = action.serviceHandler !== stateHandler && answer.trimStart().startsWith('<');
  if (mayBeMarkup && !isXml(answer)) return answer;
  // The answer is a word or a sentence, which the changed column may follow.
  const words = expectNoRefusal(answer.split('~SEP~')[0]!);
  if (words) tell(words);
  return answer;
}
