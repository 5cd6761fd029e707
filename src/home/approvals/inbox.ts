import { parseDate, perSession, VeltoConstants } from '../../base/index.ts';
import {
  passwordDigest,
  readInbox,
  signServlet,
  writeSignature,
  type SignKind,
  type InboxEntry,
} from '../../contract/index.ts';
import { askForChange } from '../../net/index.ts';
import { cachedSource, objectNews, SuiteAnswer } from '../../objects/index.ts';

/** Key of an entry. It includes the object, because two objects may have records with the same number. */
export const keyOf = ({ objName, refSer, refId, lineNo }: InboxEntry): string =>
  [objName, refSer, refId, lineNo].join('\n');

/** The user's filters for the inbox. All entries pass an empty one. */
export interface InboxFilters {
  text: string;
  /** Names of groups: see `groupOf`. */
  groups: readonly string[];
  sender: string;
  /** Last and first day for the entries' creation. */
  until: Date | null;
  from: Date | null;
}
export const noFilters: InboxFilters = { text: '', groups: [], sender: '', until: null, from: null };

/** Name of an entry's group: its object, or its series if it has no object. */
export const groupOf = ({ objName, refSer }: InboxEntry): string => objName.trim() || refSer;

/** Reads an entry's date. Null if it is unreadable; such an entry passes no filter by days. */
function readDay(text: string): Date | null {
  try {
    return parseDate(text, VeltoConstants.applDateFormat);
  } catch {
    return null;
  }
}

/** The entries that wait for the signed-in user's signature. The inbox, its approvals and all counts share them. */
export class Inbox {
  readonly answer: SuiteAnswer<readonly InboxEntry[]>;
  filters = noFilters;
  /** Keys of entries that were removed while the list was loading, which may still have them. */
  private readonly removedKeys = new Set<string>();

  constructor() {
    const { userId, conApplNm } = VeltoConstants;
    // The status U means that the user has not signed yet.
    const parameters = { ROLES: '', ACTION: 'TABLE', SIGNSTATUS: 'U', APPL_NAME: conApplNm };
    const name = `${userId}_/tarvex/${signServlet}?`;
    const source = cachedSource<readonly InboxEntry[]>({ servlet: signServlet, parameters, name }, readInbox);
    const ask = async () => {
      this.removedKeys.clear();
      return (await source.ask()).filter((entry) => !this.removedKeys.has(keyOf(entry)));
    };
    this.answer = new SuiteAnswer({ ...source, ask });
  }

  get entries(): readonly InboxEntry[] {
    return this.answer.value ?? [];
  }

  /** The entries that pass the filters. */
  get visibleEntries(): readonly InboxEntry[] {
    const { text, groups, sender, from, until } = this.filters;
    const words = text.toLowerCase().split(/\s+/);
    return this.entries.filter((entry) => {
      const { refId, label, title, signFor, createDate } = entry;
      const searchableText = [refId, label, title, entry.sender, signFor, createDate].join('\n').toLowerCase();
      const day = from || until ? readDay(createDate) : null;
      return (
        words.every((word) => searchableText.includes(word)) &&
        (!groups.length || groups.includes(groupOf(entry))) &&
        (!sender || entry.sender === sender) &&
        (!from || (day !== null && day >= from)) &&
        (!until || (day !== null && day <= until))
      );
    });
  }

  setFilters(changes: Partial<InboxFilters>): void {
    this.filters = { ...this.filters, ...changes };
    this.answer.events.emit('change', this.answer);
  }

  /** The visible entry after a given one. After the last entry, the first one follows. */
  findNext(after: InboxEntry): InboxEntry | undefined {
    const { visibleEntries } = this;
    const at = visibleEntries.findIndex((entry) => keyOf(entry) === keyOf(after));
    return visibleEntries[at + 1] ?? visibleEntries.find((entry) => keyOf(entry) !== keyOf(after));
  }

  /** Signs (S) or rejects (R) an entry. Throws if the server refuses the signature. */
  async sign(entry: InboxEntry, kind: SignKind, remarks: string, password = ''): Promise<void> {
    const parameters = {
      ACTION: 'SIGN',
      SIGN_XML: writeSignature({ entry, kind, remarks }),
      PASSWORD: entry.needsPassword === 'Y' ? passwordDigest(password) : undefined,
    };
    // The approval's screen looks whether the inbox still has the entry. That does not tell who has decided.
    await askForChange({ servlet: signServlet, method: 'POST', parameters, quiet: true }, 'unknown');
    this.remove(entry);
    // Lists of the object hear of this, and show its new state.
    if (entry.objName) objectNews.emit('saved', { objName: entry.objName, key: entry.refId, rows: [] });
  }

  /** Asks the server whether it no longer lists an entry, because a decision on it has arrived. */
  async isGone(entry: InboxEntry): Promise<boolean> {
    await this.answer.reload();
    return this.answer.failure === null && !this.entries.some((other) => keyOf(other) === keyOf(entry));
  }

  /** Removes an entry that no longer waits for this user. */
  remove(entry: InboxEntry): void {
    this.removedKeys.add(keyOf(entry));
    this.answer.set(this.entries.filter((other) => keyOf(other) !== keyOf(entry)));
  }
}

export const inbox = perSession(() => new Inbox());
