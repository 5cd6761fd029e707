import { buildQueryString, dummyInt, plainAlert, messageOf, xmlElement } from '../base/index.ts';
import type { ActionInfoBean } from '../contract/index.ts';
import { getHostUrl, RequestStopped, textOf, VeltoRequestBuilder } from '../net/index.ts';

/** An open editor that runs an action. */
export interface ServiceEditor {
  editorId: string;
  /** Number of the row at hand. */
  domId: number;
}

/** Tells a service handler where it was called from. */
export function writeServiceHeader(objName: string, action: ActionInfoBean, domId?: number): string {
  const told = {
    objName,
    pageContext: '1',
    objContext: action.objContext,
    editFlag: action.serviceHandler === '3' ? 'E' : 'A',
    focusedColumn: '',
    elementName: '',
    keyValue: String(domId ?? ''),
    taxKeyValue: '',
    saveLevel: '0',
    forcedSave: 'false',
    taxInFocus: 'false',
  };
  const elements = Object.entries(told).map(([name, text]) => xmlElement(name, {}, text));
  return `<header>${elements.join('')}</header>`;
}

const withoutLastColon = (text: string) => text.replace(/:$/, '');

/**
 * Runs an action of an object on saved records: their keys, each value followed by ":". Gives the server's answer; null
 * when there is none, which the user has been told.
 */
export async function callServiceHandler(
  objName: string,
  action: ActionInfoBean,
  keyNames: string,
  keyValues: string,
  editor?: ServiceEditor,
): Promise<string | null> {
  const header = writeServiceHeader(objName, action, editor?.domId);
  const data = buildQueryString(
    Object.entries({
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
      ...(action.serviceHandler === '2' && { PK_FLD_NAMES: withoutLastColon(keyNames), ACTION_CHAR: action.id }),
      ...(editor && { CORE_MDL_ID: editor.editorId, INTERFACE: 'MOBILE' }),
      dummyInt: dummyInt(),
      ACTION_ID: action.actionId,
    }),
  );
  const servlet = `WebQXTServiceHandlerServlet${action.serviceHandler}`;
  try {
    return textOf(await new VeltoRequestBuilder('POST', `${getHostUrl()}/tarvex/${servlet}`).sendDataRequest(data));
  } catch (error) {
    if (!(error instanceof RequestStopped))
      plainAlert(` VeltoCommonUtils: callServiceHandler method${messageOf(error)}`);
    return null;
  }
}
