import type { InboxEntry, SigningRole, SignKind } from '../../src/contract/index.ts';
import type { Approval, SuiteObject } from './definitions.ts';
import type { Company, User } from './index.ts';
import { headOf, recordsOf, type SavedRecord } from './records.ts';
import { dayFromToday } from './samples.ts';

interface Signature {
  userCode: string;
  kind: SignKind;
  remarks: string;
  date: string;
}

/** Signatures by company, and then by object and key: "leave_request L-1014". */
const signaturesByCompany = new WeakMap<Company, Map<string, Signature[]>>();

function signaturesOf(company: Company, objName: string, key: string): Signature[] {
  if (!signaturesByCompany.has(company)) signaturesByCompany.set(company, new Map());
  const signatures = signaturesByCompany.get(company)!;
  const name = `${objName} ${key}`;
  if (!signatures.has(name)) signatures.set(name, []);
  return signatures.get(name)!;
}

type Signable = SuiteObject & { approval: Approval };
const isSignable = (object: SuiteObject): object is Signable => object.approval !== undefined;

/** The roles that sign a record, each with its signature if it has signed. */
function rolesOf(
  company: Company,
  { name, approval }: Signable,
  record: SavedRecord,
): (SigningRole & { userCode: string })[] {
  const signed = signaturesOf(company, name, record[0]!.dbId);
  return approval.rolesOf(headOf(record)).map((role) => {
    const { kind = 'U', date = '', remarks = '' } = signed.find(({ userCode }) => userCode === role.userCode) ?? {};
    const person = company.users.find(({ code }) => code === role.userCode)?.name ?? '';
    return { ...role, person, status: kind, date, remarks };
  });
}

/** Entry of the list of approvals, with the code of the user who signs next. */
function entryOf(company: Company, object: Signable, record: SavedRecord): InboxEntry & { userCode: string } {
  const { name, title, approval } = object;
  const refId = record[0]!.dbId;
  const roles = rolesOf(company, object, record);
  const next = roles.find(({ status }) => status === 'U');
  const { needsPassword, ...description } = approval.entryTexts(headOf(record));
  return {
    refId,
    refSer: approval.series,
    objName: name,
    lineNo: String(roles.indexOf(next!) + 1),
    menuImage: `${name}.png`,
    label: title,
    signFor: next?.name ?? '',
    userCode: next?.userCode ?? '',
    needsPassword: needsPassword ? 'Y' : '',
    ...description,
    roles,
    reasons: approval.reasons,
  };
}

/** Entries that wait for a user's signature, by object. */
export const findInbox = (company: Company, user: User): InboxEntry[] =>
  company.objects.filter(isSignable).flatMap((object) =>
    recordsOf(company, object.name)
      .filter((record) => object.approval.needsSignature(headOf(record)))
      .map((record) => entryOf(company, object, record))
      .filter(({ userCode }) => userCode === user.code),
  );

export interface Decision {
  objName: string;
  refId: string;
  kind: SignKind;
  remarks: string;
}

/** Signs a record for a user. Returns false if the record does not wait for this user's signature. */
export function signRecord(company: Company, user: User, { objName, refId, kind, remarks }: Decision): boolean {
  const object = company.objects.find(({ name }) => name === objName);
  const record = recordsOf(company, objName).find(([head]) => head?.dbId === refId);
  if (!object || !isSignable(object) || !record) return false;
  const signed = signaturesOf(company, objName, refId);
  // A client that did not get the answer signs again. The same decision succeeds, another one is refused.
  const earlier = signed.find(({ userCode }) => userCode === user.code);
  if (earlier) return earlier.kind === kind;
  const { approval } = object;
  if (!approval.needsSignature(headOf(record)) || entryOf(company, object, record).userCode !== user.code) return false;
  signed.push({ userCode: user.code, kind, remarks, date: dayFromToday(0) });
  if (kind === 'R' || signed.length === approval.rolesOf(headOf(record)).length)
    approval.storeOutcome(headOf(record), kind);
  return true;
}
