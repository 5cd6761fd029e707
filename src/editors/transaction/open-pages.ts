import type { Events } from '../../base/index.ts';
import type { FormDataMap } from '../../objects/index.ts';
import type { MissingAnswers } from '../../transactions/index.ts';
import type { OpenPage, TransactionNews } from './types.ts';

/**
 * The open pages of a transaction, each over the one that it was opened from: a main form, a row of it, the row's
 * sub-form, and a row of that.
 */
export class OpenPages {
  private stack: OpenPage[] = [{ formNo: 1, domId: 0, earlierRows: [], missingBefore: [] }];

  constructor(
    private readonly data: FormDataMap,
    private readonly events: Events<TransactionNews>,
    private readonly getMissingAnswers: () => MissingAnswers,
  ) {}

  /** The page at hand. */
  get current(): OpenPage {
    return this.stack.at(-1)!;
  }
  /** Whether the page at hand is that of a main form, which leads on to other forms and to the finish. */
  get isAtMainForm(): boolean {
    return this.stack.length === 1;
  }

  /** Opens the page of a main form in place of all others. */
  openMainForm(page: Omit<OpenPage, 'earlierRows' | 'missingBefore'>): void {
    this.stack = [];
    this.open(page);
  }
  /** Opens a page over the one at hand. */
  open(page: Omit<OpenPage, 'earlierRows' | 'missingBefore'>): void {
    const row = this.data.getRow(page.formNo, page.domId);
    const earlierRows = row ? [structuredClone(row)] : [];
    this.stack.push({ ...page, earlierRows, missingBefore: this.getMissingAnswers() });
    this.redraw();
  }
  /** Leads back to the page below: from a row to its list, from a sub-form to the row above. */
  close(): void {
    this.closeWithoutDrawing();
    this.redraw();
  }
  /** Closes the page without drawing the one below, because another page opens at once. */
  closeWithoutDrawing(): void {
    if (this.stack.length > 1) this.stack.pop();
  }
  /** Has the screen draw the page at hand anew. */
  redraw(): void {
    this.events.emit('page', this.current);
  }
}
