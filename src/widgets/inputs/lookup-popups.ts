import { mdiFullscreen } from '@mdi/js';
import type { PophelpAnswer, PophelpRow } from '../../contract/index.ts';
import { h, icon } from '../../kit/index.ts';
import { EntryPopup } from './entry-popup.ts';
import { LookupList } from './lookup-list.ts';
import type { TellingColumns } from './lookup-records.ts';

export interface PophelpSettings {
  title?: string;
  /** Values that the field holds, separated by commas. */
  value?: string;
  /** Columns to show, where the list doesn't choose them by what they hold. */
  columns?: TellingColumns;
  /** Gets the chosen records. `others` are values of the field that are not in the list. */
  done(records: PophelpRow[], others: string[]): void;
}

/** The list of a lookup: records to choose from, with a search box. */
export class MVeltoPopHelp extends EntryPopup {
  protected readonly list: LookupList;

  constructor(
    answer: PophelpAnswer,
    private readonly settings: PophelpSettings,
    table = false,
  ) {
    super(answer.title || settings.title || 'Choose');
    const { value, columns } = settings;
    this.list = this.add(new LookupList(answer, { value, columns, table, done: () => this.finish() }));
  }

  override show(): void {
    super.show();
    this.list.open();
  }

  /** Replaces the cached list with the server's current one. */
  renew({ rows }: PophelpAnswer): void {
    if (this.isShowing) this.list.renew(rows);
  }

  protected override take(): void {
    this.settings.done([...this.list.selected], this.list.others);
  }
}

/** The list of a lookup as a table with a cell for each column, for wide screens. */
export class MultiSelectGridPopup extends MVeltoPopHelp {
  constructor(answer: PophelpAnswer, settings: PophelpSettings) {
    super(answer, settings, true);
    const toggle = h(
      'button',
      { type: 'button', class: 'maximiseToggle', 'aria-label': 'Use the whole window', 'aria-pressed': 'false' },
      icon(mdiFullscreen),
    );
    toggle.addEventListener('click', () => {
      toggle.ariaPressed = String(this.element.classList.toggle('maximised'));
      this.list.redraw();
    });
    this.element.querySelector('.popupTitle')!.after(toggle);
  }
}
