import type { SigningRole, SignKind, WorkflowEntry } from '../../src/contract/index.ts';
import type { Approval, SuiteObject } from './definitions.ts';
import type { Company, User } from './index.ts';
import { headOf, recordsOf, type SavedRecord } from './records.ts';
import { dayFromToday } from './samples.ts';

interface Signed {
  userCode: string;
  kind: SignKind;
  remarks: string;
  date: string;
}

/** Signatures of each company's records, by object and key. */
const books = new WeakMap<Company, Map<string, Signed[]>>();

function signaturesOf(company: Company, objName: string, key: string): Signed[] {
  if (!books.has(company)) books.set(company, new Map());
  const book = books.get(company)!;
  const name = `${objName} ${key}`;
  if (!book.has(name)) book.set(name, []);
  return book.get(name)!;
}

type Signable = SuiteObject & { approval: Approval };
const isSignable = (object: SuiteObject): object is Signable => object.approval !== undefined;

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

function tellOf(company: Company, object: Signable, record: SavedRecord): WorkflowEntry & { userCode: string } {
  const { name, title, approval } = object;
  const refId = record[0]!.dbId;
  const roles = rolesOf(company, object, record);
  const next = roles.find(({ status }) => status === 'U');
  const { needsPassword, ...told } = approval.tell(headOf(record));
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
    ...told,
    roles,
    reasons: approval.reasons,
  };
}

/** Workflow entries that wait for a user's signature, the oldest first. */
export const findWaiting = (company: Company, user: User): WorkflowEntry[] =>
  company.objects.filter(isSignable).flatMap((object) =>
    recordsOf(company, object.name)
      .filter((record) => object.approval.isWaiting(headOf(record)))
      .map((record) => tellOf(company, object, record))
      .filter(({ userCode }) => userCode === user.code),
  );

export interface Sign {
  objName: string;
  refId: string;
  kind: SignKind;
  remarks: string;
}

/** Signs a record for a user. Returns false if the record does not wait for this user's signature. */
export function signRecord(company: Company, user: User, { objName, refId, kind, remarks }: Sign): boolean {
  const object = company.objects.find(({ name }) => name === objName);
  const record = recordsOf(company, objName).find(([head]) => head?.dbId === refId);
  if (!object || !isSignable(object) || !record) return false;
  const signed = signaturesOf(company, objName, refId);
  // The answer was lost, and the client signs again.
  if (signed.some((known) => known.userCode === user.code)) return signed.some((known) => known.kind === kind);
  const { approval } = object;
  if (!approval.isWaiting(headOf(record)) || tellOf(company, object, record).userCode !== user.code) return false;
  signed.push({ userCode: user.code, kind, remarks, date: dayFromToday(0) });
  if (kind === 'R' || signed.length === approval.rolesOf(headOf(record)).length) approval.settle(headOf(record), kind);
  return true;
}
