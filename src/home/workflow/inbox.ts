import { parseDate, perSession, VeltoConstants } from '../../base/index.ts';
import {
  passwordDigest,
  readErrors,
  readInbox,
  signServlet,
  writeSignature,
  type SignKind,
  type WorkflowEntry,
} from '../../contract/index.ts';
import { askSuite, SuiteFailure } from '../../net/index.ts';
import { cachedSource, expectSuccess, objectNews, SuiteAnswer } from '../../objects/index.ts';

/** One key for each entry: two objects may number their records alike. */
export const keyOf = ({ objName, refSer, refId, lineNo }: WorkflowEntry): string =>
  [objName, refSer, refId, lineNo].join('\n');

/** Filters of the inbox. An empty one lets all entries pass. */
export interface InboxQuestion {
  text: string;
  /** Names of objects. */
  groups: readonly string[];
  sender: string;
  /** The last and the first day on which the entries were created. */
  until: Date | null;
  from: Date | null;
}
export const everything: InboxQuestion = { text: '', groups: [], sender: '', until: null, from: null };

/** Name of an entry's group: its object, or its series if it has no object. */
export const groupOf = ({ objName, refSer }: WorkflowEntry): string => objName.trim() || refSer;

/** Reads the day of an entry. Null for an unreadable date, which no filter for days lets pass. */
function readDay(text: string): Date | null {
  try {
    return parseDate(text, VeltoConstants.applDateFormat);
  } catch {
    return null;
  }
}

/** Id of the reason why the server has refused a signature: `wrongPassword`, `settledElsewhere`, or another id. */
export function refusalOf(error: unknown): string {
  if (!(error instanceof SuiteFailure) || error.reason !== 'errors') return '';
  return readErrors(error.answer?.text ?? '')[0]?.id ?? '';
}

/** The entries that wait for the signed-in user's signature. The inbox, its approvals and all counts share them. */
export class Inbox {
  readonly answer: SuiteAnswer<readonly WorkflowEntry[]>;
  question = everything;
  /** Keys of entries that were settled while the list was loading, which may still have them. */
  private readonly settled = new Set<string>();

  constructor() {
    const { userId, conApplNm } = VeltoConstants;
    const parameters = { ROLES: '', ACTION: 'TABLE', SIGNSTATUS: 'U', APPL_NAME: conApplNm };
    const name = `${userId}_/tarvex/${signServlet}?`;
    const source = cachedSource<readonly WorkflowEntry[]>({ servlet: signServlet, parameters, name }, readInbox);
    const ask = async () => {
      this.settled.clear();
      return (await source.ask()).filter((entry) => !this.settled.has(keyOf(entry)));
    };
    this.answer = new SuiteAnswer({ ...source, ask });
  }

  get entries(): readonly WorkflowEntry[] {
    return this.answer.value ?? [];
  }

  /** The entries that the filters let pass. */
  get shown(): readonly WorkflowEntry[] {
    const { text, groups, sender, from, until } = this.question;
    const words = text.toLowerCase().split(/\s+/);
    return this.entries.filter((entry) => {
      const { refId, label, title, signFor, createDate } = entry;
      const told = [refId, label, title, entry.sender, signFor, createDate].join('\n').toLowerCase();
      const day = from || until ? readDay(createDate) : null;
      return (
        words.every((word) => told.includes(word)) &&
        (!groups.length || groups.includes(groupOf(entry))) &&
        (!sender || entry.sender === sender) &&
        (!from || (day !== null && day >= from)) &&
        (!until || (day !== null && day <= until))
      );
    });
  }

  ask(question: Partial<InboxQuestion>): void {
    this.question = { ...this.question, ...question };
    this.answer.events.emit('change', this.answer);
  }

  /** The next one of the visible entries; after the last one the first. */
  findNext(after: WorkflowEntry): WorkflowEntry | undefined {
    const { shown } = this;
    const at = shown.findIndex((entry) => keyOf(entry) === keyOf(after));
    return shown[at + 1] ?? shown.find((entry) => keyOf(entry) !== keyOf(after));
  }

  /** Signs or rejects. Rejects when the server has not taken it: see `refusalOf`. */
  async sign(entry: WorkflowEntry, kind: SignKind, remarks: string, password = ''): Promise<void> {
    const parameters = {
      ACTION: 'SIGN',
      SIGN_XML: writeSignature({ entry, kind, remarks }),
      PASSWORD: entry.needsPassword === 'Y' ? passwordDigest(password) : undefined,
    };
    expectSuccess(
      await askSuite({ servlet: signServlet, method: 'POST', parameters, quiet: true, isRepeatable: true }),
    );
    this.remove(entry);
    // Lists of the object show its new state.
    if (entry.objName) objectNews.emit('saved', { objName: entry.objName, key: entry.refId, rows: [] });
  }

  /** Takes out an entry that no longer waits for this user. */
  remove(entry: WorkflowEntry): void {
    this.settled.add(keyOf(entry));
    this.answer.set(this.entries.filter((other) => keyOf(other) !== keyOf(entry)));
  }
}

export const inbox = perSession(() => new Inbox());
