import { DynamicHashMap } from '../base/index.ts';
import { readTransaction, writeRow, type TransactionRow } from '../contract/index.ts';

/** XML of each form, by its number. A group's own page has a number such as "3.1". */
export type FormTexts = Map<string, string>;

/** Joins the forms of a transaction into the text that is sent. */
export function joinForms(forms: FormTexts): string {
  const texts = [...forms.keys()].sort((one, other) => Number(one) - Number(other)).map((formNo) => forms.get(formNo));
  return `<Root>${texts.join('')}</Root>`;
}

const newOfflineId = (): string =>
  [...crypto.getRandomValues(new Uint8Array(12))].map((byte) => byte.toString(16).padStart(2, '0')).join('');

/** A transaction that an editor can save on the device. */
export class MVeltoOffline {
  readonly openedAt = Date.now();
  /** Options of list fields, as JSON, by scope object and field. */
  readonly scope = new DynamicHashMap<string>();
  readonly forms: FormTexts;
  /** Id by which the server recognises a transaction that is sent again, so that it saves it only once. */
  readonly offlineId: string;
  /** Whether the editor changes a transaction that waits already. */
  readonly isInOfflineEdit: boolean;
  /** Whether it has changes that were not saved when the app ended. */
  readonly isUnfinished: boolean;
  /** Number of its saves, if it waits on the device; otherwise 0. */
  version: number;
  /** Caching ids of the files that were saved with it. Null if an earlier version of the app has not noted them. */
  attachments: string[] | null;
  /** Id under which new files wait. Each change of a waiting transaction has its own, so that it can be given up. */
  readonly cachingId: string;
  private readonly rows = new Map<number, TransactionRow[]>();

  /**
   * `earlier` is a transaction that may have reached the server: under a new id, the server would save it twice. It has
   * a version if it waits on the device, and forms also if its editor was open when the app ended.
   */
  constructor(
    readonly objName: string,
    readonly editorId: string,
    earlier?: {
      offlineId: string;
      forms?: FormTexts;
      version?: number;
      isUnfinished?: boolean;
      attachments?: string[] | null;
    },
  ) {
    this.version = earlier?.version ?? 0;
    this.attachments = earlier?.attachments ?? (this.isStored ? null : []);
    this.cachingId = `A${editorId}${this.isStored ? `_${this.version}` : ''}`;
    this.isInOfflineEdit = this.isStored;
    this.isUnfinished = earlier?.isUnfinished ?? false;
    this.offlineId = earlier?.offlineId ?? newOfflineId();
    this.forms = new Map(earlier?.forms);
  }

  /** Whether the transaction is stored on the device. The next save then replaces it. */
  get isStored(): boolean {
    return this.version > 0;
  }

  /** Replaces the rows of a form. */
  setRows(formNo: number, rows: TransactionRow[]): void {
    this.forms.set(String(formNo), rows.map((row) => writeRow(row)).join(''));
    this.rows.set(formNo, rows);
  }
  getRows(formNo: number): TransactionRow[] {
    return this.rows.get(formNo) ?? readTransaction(`<Root>${this.forms.get(String(formNo)) ?? ''}</Root>`).rows;
  }

  /** Sets the XML of a page whose content is not a list of rows, such as a survey's. */
  setForm(formNo: string, xml: string): void {
    this.forms.set(formNo, xml.replace(/^\s*<\?xml[^>]*>/, ''));
    this.rows.delete(Number(formNo));
  }
}
