import { checkNull, parseDataModelJsonToOptionMap } from '../../base/index.ts';
import { Widget } from '../../kit/index.ts';
import { CellEdit, isEditable, renderCell, type CellModel, type CellOwner } from './cell-edit.ts';
import { VeltoDateBox } from './dates.ts';
import { loadScopeDataList } from './lists.ts';

/** Returns the nearest cell for which `fits` is true, in reading order or in the column. */
function findCell(from: Element, step: 'next' | 'previous', inColumn: boolean, fits: (cell: HTMLElement) => boolean) {
  const sibling = `${step}ElementSibling` as const;
  const column = [...from.parentElement!.children].indexOf(from);
  for (let cell: Element | null | undefined = from; cell;) {
    const row: Element | null = cell.parentElement![sibling];
    if (inColumn) cell = row?.children[column];
    else cell = cell[sibling] ?? (step === 'next' ? row?.firstElementChild : row?.lastElementChild);
    if (cell && fits(cell as HTMLElement)) return cell as HTMLElement;
  }
  return null;
}

const isCell = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && target.matches('td, [role=gridcell]');

/**
 * Lets the cells of a table be edited in place: one at a time, with the inputs of forms. Tab leads to the table, arrows
 * from cell to cell, Enter into one and out again.
 */
export class VeltoCustomCell {
  private edit: CellEdit | undefined;
  /** The cell that had the focus last. */
  private lastCell: HTMLElement | undefined;

  constructor(
    private readonly table: HTMLElement,
    private readonly owner: CellOwner,
  ) {
    table.tabIndex = 0;
    table.addEventListener('focusin', ({ target }) => this.onFocusIn(target));
    table.addEventListener('click', ({ target }) => {
      const cell = (target as Element).closest<HTMLElement>('td, [role=gridcell]');
      if (cell && cell !== this.edit?.cell) void this.onClick(cell, true);
    });
    table.addEventListener('keydown', (event) => this.onKey(event));
    table.addEventListener('focusout', ({ relatedTarget }) => this.onFocusOut(relatedTarget as Element | null));
  }

  private async onClick(cell: HTMLElement, isPressed = false): Promise<void> {
    const started = await this.startEdit(cell);
    if (!started && !this.edit) this.goTo(cell);
    const input = this.edit?.input;
    // The picker opens for a press only. Keyboard users type the date.
    if (started && isPressed && input instanceof VeltoDateBox) input.openPicker();
  }

  /** When Tab reaches the table, the focus goes to the cell that had it last. */
  private onFocusIn(target: EventTarget | null): void {
    if (target === this.table) {
      const first = this.table.querySelector<HTMLElement>('td, [role=gridcell]');
      const cell = this.lastCell?.isConnected ? this.lastCell : first;
      if (cell) this.goTo(cell);
    } else this.table.tabIndex = -1;
  }

  private goTo(cell: HTMLElement): void {
    this.lastCell = cell;
    cell.tabIndex = -1;
    cell.focus();
  }

  /** Opens the input of a cell. False when the cell cannot be edited, or when the cell before has a wrong value. */
  async startEdit(cell: HTMLElement): Promise<boolean> {
    const model = this.owner.modelOf(cell);
    if (!isEditable(model) || !(await this.commit())) return false;
    this.edit = new CellEdit(cell, model, this.owner, () => (this.edit = undefined));
    this.edit.showInput();
    return true;
  }

  /** Shows the value of a cell that is not being edited. */
  render(cell: HTMLElement, model: CellModel): void {
    renderCell(cell, model);
  }

  /** Commits the edited cell, if there is one. False if its value is wrong. */
  private async commit(): Promise<boolean> {
    return this.edit?.commit() ?? true;
  }

  private onFocusOut(next: Element | null): void {
    if (!this.table.contains(next)) this.table.tabIndex = 0;
    if (!this.edit || this.edit.cell.contains(next)) return;
    // A list that the cell has opened is still part of the editing.
    const popup = next?.closest('dialog');
    if (!popup || popup.contains(this.table)) void this.commit();
  }

  private onKey(event: KeyboardEvent): void {
    // The input has handled the key.
    if (event.defaultPrevented) return;
    if (this.edit?.isCommitting) return event.preventDefault();
    const isHandled = this.edit
      ? this.onEditKey(event, this.edit)
      : isCell(event.target) && this.onCellKey(event, event.target);
    if (!isHandled) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private onCellKey(event: KeyboardEvent, cell: HTMLElement): boolean {
    const { key } = event;
    if (event.ctrlKey || event.altKey || event.metaKey) return false;
    if (key === 'Enter' || key === 'F2') void this.onClick(cell);
    else if ([...key].length === 1 && key !== ' ') {
      // The input is there before the browser types the character.
      void this.startEdit(cell);
      return false;
    } else if (!key.startsWith('Arrow')) return false;
    else {
      const step = /Up|Left/.test(key) ? 'previous' : 'next';
      const next = findCell(cell, step, /Up|Down/.test(key), () => true);
      if (next) this.goTo(next);
    }
    return true;
  }

  private onEditKey({ ctrlKey, key, shiftKey }: KeyboardEvent, edit: CellEdit): boolean {
    const { cell, model } = edit;
    const leadsOn = key === 'Tab' || (key === 'Enter' && !ctrlKey && this.owner.enterLeadsOn);
    if (key === 'Escape') {
      edit.revert();
      if (!this.edit) this.goTo(cell);
    } else if (key === 'Enter' && !shiftKey && !leadsOn)
      void this.commit().then((isCommitted) => isCommitted && this.goTo(cell));
    else if (leadsOn || (/^Arrow(Up|Down)$/.test(key) && !model.isDropDownField)) {
      const back = key === 'ArrowUp' || (leadsOn && shiftKey);
      const next = findCell(cell, back ? 'previous' : 'next', !leadsOn, (other) =>
        isEditable(this.owner.modelOf(other)),
      );
      // Behind the last cell Tab leaves the table.
      if (!next && key === 'Tab') return false;
      if (next) void this.startEdit(next);
      else if (leadsOn) void this.commit().then((isCommitted) => isCommitted && this.goTo(cell));
    } else return false;
    return true;
  }
}

/** A cell that only shows its value. */
export const VeltoCustomTextCell = {
  /** Shows the list's text for a value; of several values, the first one. */
  async viewValue(listName: string, cell: HTMLElement, value: string): Promise<void> {
    const options = parseDataModelJsonToOptionMap(await loadScopeDataList(listName, true));
    const texts = new Map([...options].map(([text, id]) => [id, text]));
    const [first = '', ...others] = value.split(',').map((id) => texts.get(checkNull(id)) ?? id);
    cell.textContent = others.length ? `${first}...` : first;
  },
};

/** Base of the app's own tables. It passes clicks on the rows of the body to the subclass. */
export abstract class AbstractDataGrid extends Widget<HTMLTableElement> {
  readonly selectedRows = new Set<number>();

  constructor(table: HTMLTableElement) {
    super(table);
    const onRow = (run: (index: number, event: MouseEvent) => void) => (event: MouseEvent) => {
      const row = (event.target as Element).closest('td')?.closest('tr');
      if (row?.parentElement?.matches('tbody')) run(row.sectionRowIndex, event);
    };
    this.listen(
      table,
      'click',
      onRow((index) => this.onRowClick(index)),
    );
    this.listen(
      table,
      'dblclick',
      onRow(() => this.onRowDoubleClick()),
    );
    const openMenu = (index: number, event: MouseEvent) => {
      event.preventDefault();
      this.onRowContextMenu(index, event.clientX, event.clientY);
    };
    this.listen(table, 'contextmenu', onRow(openMenu));
  }

  protected abstract onRowClick(index: number): void;
  protected abstract onRowDoubleClick(): void;
  protected abstract onRowContextMenu(index: number, x: number, y: number): void;
}
