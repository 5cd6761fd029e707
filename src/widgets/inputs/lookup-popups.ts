import { mdiFullscreen } from '@mdi/js';
import type { PophelpAnswer, PophelpRow } from '../../contract/index.ts';
import { h, icon } from '../../kit/index.ts';
import { EntryPopup } from './entry-popup.ts';
import { LookupList } from './lookup-list.ts';
import type { ShownColumns } from './lookup-records.ts';

export interface PophelpSettings {
  title?: string;
  /** Values that the field holds, separated by commas. */
  value?: string;
  /** Columns to show. By default, `shownColumnsOf` chooses them. */
  columns?: ShownColumns;
  /** Gets the chosen records, and the values of the field that are not in the list. */
  onChosen(records: PophelpRow[], unlistedValues: string[]): void;
}

/** Popup with the records of a look-up, which the system also calls "pophelp". */
export class MVeltoPopHelp extends EntryPopup {
  protected readonly list: LookupList;

  /** With `table`, each column of the records has its title. */
  constructor(
    answer: PophelpAnswer,
    private readonly settings: PophelpSettings,
    table = false,
  ) {
    super(answer.title || settings.title || 'Choose');
    const { value, columns } = settings;
    this.list = this.add(new LookupList(answer, { value, columns, table, onChosen: () => this.finish() }));
  }

  override show(): void {
    super.show();
    this.list.open();
  }

  /** Replaces the cached list with the server's current one. */
  renew({ rows }: PophelpAnswer): void {
    if (this.isShowing) this.list.renew(rows);
  }

  protected override submit(): void {
    this.settings.onChosen([...this.list.selected], this.list.unlistedValues);
  }
}

/** Popup with the records of a look-up in a table, for wide screens. */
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
