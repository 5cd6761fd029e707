import { DynamicHashMap } from '../base/index.ts';
import { readTransaction, writeRow, type TransactionRow } from '../contract/index.ts';
import { offlineNews } from './news.ts';

/** XML of each form, by its number. A group's own page has a number such as "3.1". */
export type FormTexts = Map<string, string>;

/** A transaction as it is kept and sent: form after form. */
export function joinForms(forms: FormTexts): string {
  const texts = [...forms.keys()].sort((one, other) => Number(one) - Number(other)).map((formNo) => forms.get(formNo));
  return `<Root>${texts.join('')}</Root>`;
}

const newOfflineId = (): string =>
  [...crypto.getRandomValues(new Uint8Array(12))].map((byte) => byte.toString(16).padStart(2, '0')).join('');

/** What an editor holds of its transaction while it works on the device. */
export class MVeltoOffline {
  readonly openedAt = Date.now();
  /** Options of list fields, as JSON, by scope object and field. */
  readonly scope = new DynamicHashMap<string>();
  readonly forms: FormTexts;
  readonly offlineId: string;
  /** Whether the editor changes a transaction that waits already. */
  readonly isInOfflineEdit: boolean;
  /** It waits on the device; what is saved next takes its place. */
  isKept: boolean;
  /** The user changes what waits. Until he has saved or left it, no run sends it as it was. */
  isHeld: boolean;
  /** The server has missed a step, so it cannot answer the next one. */
  hasLeftServer: boolean;
  private readonly visited = new Set<string>();

  /** An editor that goes on with a kept transaction keeps its offline id, else the server would take it twice. */
  constructor(
    readonly objName: string,
    kept?: { offlineId: string; forms: FormTexts },
  ) {
    this.isInOfflineEdit = this.isKept = this.isHeld = this.hasLeftServer = kept !== undefined;
    this.offlineId = kept?.offlineId ?? newOfflineId();
    this.forms = new Map(kept?.forms);
  }

  /** Whether a page of the transaction has not been shown yet. */
  visit(page: string): boolean {
    if (this.isInOfflineEdit || this.visited.has(page)) return false;
    this.visited.add(page);
    return true;
  }

  setForm(formNo: string, xml: string): void {
    this.forms.set(formNo, xml.replace(/^\s*<\?xml[^>]*>/, ''));
  }

  getRows(formNo: number): TransactionRow[] {
    return readTransaction(`<Root>${this.forms.get(String(formNo)) ?? ''}</Root>`).rows;
  }

  /** Rows take the place of those with their number; new ones come last. */
  putRows(rows: TransactionRow[]): void {
    this.changeRows(rows, (form, at, row) => form.splice(at < 0 ? form.length : at, 1, row));
  }

  removeRows(rows: TransactionRow[]): void {
    this.changeRows(rows, (form, at) => at >= 0 && form.splice(at, 1));
  }

  private changeRows(
    rows: TransactionRow[],
    change: (form: TransactionRow[], at: number, row: TransactionRow) => unknown,
  ): void {
    for (const formNo of new Set(rows.map((row) => row.formNo))) {
      const form = this.getRows(formNo);
      for (const row of rows.filter((other) => other.formNo === formNo)) {
        const at = form.findIndex(({ domId }) => domId === row.domId);
        change(form, at, row);
      }
      this.forms.set(String(formNo), form.map((row) => writeRow(row)).join(''));
    }
  }
}

const open: MVeltoOffline[] = [];

/** An editor that was opened from another one leaves the other's forms alone. */
export const offlineStates = {
  get current(): MVeltoOffline | undefined {
    return open.at(-1);
  },
  open(...opening: ConstructorParameters<typeof MVeltoOffline>): MVeltoOffline {
    const state = new MVeltoOffline(...opening);
    open.push(state);
    return state;
  },
  /** An editor goes on that was open when its user had to sign in again. */
  reopen(state: MVeltoOffline): void {
    open.push(state);
  },
  /** The editor is at hand again: requests work on its forms from now on. */
  resume(state: MVeltoOffline): void {
    if (open.includes(state)) open.push(...open.splice(open.indexOf(state), 1));
  },
  /** The editor has finished; without one, that at hand. */
  close(state = open.at(-1)): void {
    if (!state || !open.includes(state)) return;
    open.splice(open.indexOf(state), 1);
    if (state.isHeld) offlineNews.emit('released', state);
  },
  isHeld: (offlineId: string): boolean => open.some((state) => state.isHeld && state.offlineId === offlineId),
  clear(): void {
    open.length = 0;
  },
};
