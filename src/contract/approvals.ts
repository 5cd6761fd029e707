import { getValueByTagName, parseXml, xmlElement } from '../base/index.ts';
import { attributeRecord } from './records.ts';

/**
 * Approvals: transactions wait until their roles have signed them, one after the other. All requests go to
 * `WebQXTSignAjaxDataServlet`:
 *
 * - GET `ACTION=TABLE` with `SIGNSTATUS=U`, an empty `ROLES` and `APPL_NAME` gives what waits for the signed-in user:
 *
 *   <Root><entry refId="L-1014" refSer="L-REQ" objName="leave_request" lineNo="1" …>
 *     <role name="Team lead" person="Maya Lindqvist" status="S" date="03/05/2026" remarks="Fine"/>
 *     <role name="Manager" person="Omar Haddad" status="U"/></entry>
 *   <PROCESS_DET objName="leave_request"><ACTION><ACTION_TYPE>R</ACTION_TYPE>
 *     <REASON_DET><DESCR>Too many are away</DESCR></REASON_DET></ACTION></PROCESS_DET></Root>
 *
 * - GET `ACTION=DETAIL` with `REF_ID`, `REF_SER`, `OBJ_NAME`, `LINE_NO` and `CREATE_DATE` gives the details of a
 *   transaction as markup. `ACTION=INNER_DETAIL`, with `WF_ID` too, gives a part that this markup loads later.
 * - POST `ACTION=SIGN` with `SIGN_XML` (see `writeSignature`) answers "Success". An entry that needs the user's
 *   password takes its digest, as the sign-in sends it, in `PASSWORD`.
 *
 * Settled: the same signature again is answered as the first one; nothing is signed twice. After a refusal the app asks
 * for the list, to see whether the entry still waits.
 */
export const signServlet = 'WebQXTSignAjaxDataServlet';

/** "S" signs, "R" rejects. */
export type SignKind = 'S' | 'R';

const blankRole = {
  name: '',
  person: '',
  /** "S" signed, "R" rejected, "U" has not signed yet. */
  status: 'U',
  date: '',
  remarks: '',
};
export type SigningRole = typeof blankRole;
const role = attributeRecord('role', blankRole);

const blankEntry = {
  refId: '',
  refSer: '',
  /** Name of the object. Empty for a transaction that belongs to no object; `refSer` and `refId` name it then. */
  objName: '',
  /** Tells apart several entries of one transaction. */
  lineNo: '',
  /** Day from which on it has waited. */
  createDate: '',
  /** File name of the object's picture in menus. */
  menuImage: '',
  /** Title of the object, which the list shows. */
  label: '',
  /** Subject of the transaction. */
  title: '',
  sender: '',
  /** The role in which the user signs. */
  signFor: '',
  /** "Y": the user proves by his password that it is he who signs. */
  needsPassword: '',
};
const entry = attributeRecord('entry', blankEntry);

/** A transaction that waits for the user's signature. */
export interface InboxEntry extends Readonly<typeof blankEntry> {
  roles: SigningRole[];
  /** Remarks that users often write beside their decision. */
  reasons: Record<SignKind, string[]>;
}

/** Finds the action of a type. If there are several, the last one counts. */
const findProcessAction = (type: SignKind, process: Element): Element | undefined =>
  [...process.children].findLast(
    (child) => child.tagName === 'ACTION' && getValueByTagName(child, 'ACTION_TYPE').trim() === type,
  );

const readReasons = (action: Element | undefined): string[] =>
  [...(action?.getElementsByTagName('REASON_DET') ?? [])].map((reason) => getValueByTagName(reason, 'DESCR'));

export function readInbox(text: string): InboxEntry[] {
  const root = parseXml(text);
  const processes = new Map(
    [...root.getElementsByTagName('PROCESS_DET')].map((process) => [process.getAttribute('objName'), process]),
  );
  return [...root.getElementsByTagName('entry')].map((element) => {
    const texts = entry.read(element);
    const process = processes.get(texts.objName);
    const reasonsOf = (kind: SignKind) => readReasons(process && findProcessAction(kind, process));
    return { ...texts, roles: role.readAll(element), reasons: { S: reasonsOf('S'), R: reasonsOf('R') } };
  });
}

export function writeInbox(entries: InboxEntry[]): string {
  const reasons = new Map(entries.map((one) => [one.objName, one.reasons]));
  const processes = [...reasons].map(([objName, kinds]) => {
    const actions = Object.entries(kinds).map(([kind, texts]) => {
      const reasonList = texts.map((text) => xmlElement('REASON_DET', {}, { xml: xmlElement('DESCR', {}, text) }));
      return xmlElement('ACTION', {}, { xml: xmlElement('ACTION_TYPE', {}, kind) + reasonList.join('') });
    });
    return xmlElement('PROCESS_DET', { objName }, { xml: actions.join('') });
  });
  const written = entries.map((one) => entry.write(one, one.roles.map((each) => role.write(each)).join('')));
  return xmlElement('Root', {}, { xml: [...written, ...processes].join('') });
}

export interface Signature {
  entry: Pick<InboxEntry, 'objName' | 'refSer' | 'refId' | 'lineNo'>;
  kind: SignKind;
  remarks: string;
}

export function writeSignature({ entry: { objName, refSer, refId, lineNo }, kind, remarks }: Signature): string {
  const columns = {
    obj_name: objName,
    ref_ser: refSer,
    ref_id: refId,
    line_no: lineNo,
    // The server takes the user from the session.
    user_id: '',
    Remarks: remarks,
    status: kind,
  };
  const fields = Object.entries(columns).map(([name, text]) => xmlElement(name, {}, text));
  return xmlElement('Root', {}, { xml: xmlElement('Detail', {}, { xml: fields.join('') }) });
}

export function readSignature(text: string): Signature {
  const root = parseXml(text);
  const textOf = (name: string) => getValueByTagName(root, name);
  return {
    entry: {
      objName: textOf('obj_name'),
      refSer: textOf('ref_ser'),
      refId: textOf('ref_id'),
      lineNo: textOf('line_no'),
    },
    kind: textOf('status') === 'S' ? 'S' : 'R',
    remarks: textOf('Remarks'),
  };
}
