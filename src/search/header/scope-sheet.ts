import { h, Panel, VeltoAlertBox } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { FeedHost } from '../../objects/index.ts';
import type { FilterCondition, SavedFilter } from '../../contract/index.ts';
import { conditionsOf, findColumn, type Scope } from '../model/scope.ts';
import { deleteSavedFilters, saveFilter } from '../model/saved-filters.ts';
import { FilterPopup } from '../panel/filter-popup.ts';
import { SideSheet } from '../panel/side-sheet.ts';
import { TypedNames } from '../panel/typed-names.ts';
import { createValueInput } from '../panel/value-input.ts';
import { PeriodRow } from './period-row.ts';

export interface ScopeSheetSettings {
  host: FeedHost;
  scope: Scope;
  /** The user wants the records of this scope; null when he has left without a change. */
  closed(scope: Scope | null): void;
}

/** Says which records the server is asked for: of which period, with which arguments, by which saved filters. */
export class HomePagePopUpPanel extends SideSheet {
  /** Works on a copy, so that Cancel leaves all as it was. */
  private readonly draft: Scope;
  private period: PeriodRow | undefined;
  private readonly names = new TypedNames();
  private isSearching = false;
  private readonly filters = new Panel(h('div', { class: 'searchFilters' }));
  private readonly removeButton = h(
    'button',
    { type: 'button', class: 'filterRemoveBtnLbl', onclick: () => void this.removeFilters() },
    'Remove selected filter(s)',
  );

  constructor(private readonly settings: ScopeSheetSettings) {
    super({
      title: 'Scope',
      done: 'Search',
      finish: () => void this.search(),
      cancel: () => settings.closed(null),
    });
    this.draft = settings.scope.copy();
    this.addPeriod();
    this.addArguments();
    this.addCustomSearchDisclrVertPnl();
  }

  private get details() {
    return this.settings.host.details;
  }

  private async search(): Promise<void> {
    if (this.isSearching || this.period?.goToFault()) return;
    this.isSearching = true;
    const isClear = await this.names.settle();
    this.isSearching = false;
    if (!isClear || this.disposed) return;
    const [fault] = this.draft.missing;
    if (fault) this.tell(fault);
    else this.settings.closed(this.draft);
  }

  private addPeriod(): void {
    const { draft, details, names } = this;
    const { hasPeriodArguments, dateColumns } = draft;
    if (!hasPeriodArguments && !dateColumns.length) return;
    const ends = new Panel(h('div', { class: 'searchEnds' }));
    const drawEnds = () => {
      ends.clear();
      for (const [end, label] of [
        ['from', 'From'],
        ['to', 'To'],
      ] as const) {
        const changed = (value: string) => void (draft[end] = value);
        ends.add(createValueInput({ details, names, column: end, type: 'date', label, value: draft[end], changed }));
      }
    };
    const row = new PeriodRow(draft.period, !hasPeriodArguments, (period) => {
      draft.setPeriod(period);
      drawEnds();
    });
    const which = !hasPeriodArguments && dateColumns.length > 1 ? [this.drawDateColumns()] : [];
    this.body.element.append(h('div', { class: 'searchTitle' }, h('h3', {}, 'Period'), ...which));
    this.period = this.body.add(row);
    this.body.add(ends);
    drawEnds();
  }

  private drawDateColumns(): HTMLElement {
    const { draft } = this;
    const options = draft.dateColumns.map((column) => new Option(column.displayName, column.physicalName));
    const list = h('select', { class: 'currScopeLstBox', 'aria-label': 'Which day' }, ...options);
    list.value = draft.dateColumn;
    list.addEventListener('change', () => (draft.dateColumn = list.value));
    return list;
  }

  private addArguments(): void {
    const { draft, details, names } = this;
    for (const { name, label, type, required, multiOpt } of draft.otherArguments) {
      const input = createValueInput({
        details,
        names,
        column: name,
        type,
        label: (label || name) + (required === 'Y' ? ' *' : ''),
        value: draft.values[name],
        multiple: multiOpt === '1',
        changed: (value) => (draft.values[name] = value),
      });
      this.body.add(input);
    }
  }

  private addCustomSearchDisclrVertPnl(): void {
    const add = h('button', { type: 'button', class: 'filterAddBtnLbl', onclick: () => this.addFilter() }, 'Add');
    this.body.element.append(h('h3', { class: 'homePgFilterCstmCondLbl' }, 'Custom Conditions'));
    this.body.add(this.filters);
    this.body.element.append(h('div', { class: 'filterAddRmvBtnsHPnl' }, this.removeButton, add));
    this.drawFilters();
  }

  private drawFilters(): void {
    const { savedFilters } = this.details.search;
    this.filters.clear();
    if (!savedFilters.length)
      this.filters.element.append(h('p', { class: 'searchHint' }, 'No filter has been saved yet.'));
    for (const filter of savedFilters) this.drawFilter(filter);
    this.removeButton.hidden = !savedFilters.some(({ name }) => this.draft.inUse.includes(name));
  }

  /** Draws a saved filter. Once it is ticked, it shows inputs for the values that it asks for. */
  private drawFilter({ name, expression }: SavedFilter): void {
    const { draft } = this;
    const isInUse = draft.inUse.includes(name);
    let conditions: FilterCondition[] = [];
    let fault = '';
    try {
      conditions = conditionsOf(this.details, expression);
    } catch (error) {
      fault = failureText(error);
    }
    const box = h('input', { type: 'checkbox', checked: isInUse, disabled: Boolean(fault) && !isInUse });
    box.addEventListener('change', () => {
      draft.inUse = box.checked ? [...draft.inUse, name] : draft.inUse.filter((other) => other !== name);
      this.drawFilters();
    });
    const row = this.filters.add(
      new Panel(
        h('div', { class: 'searchFilter' }, h('label', { class: 'flexTableLbl' }, box, name.replace(/\?$/, ''))),
      ),
    );
    if (fault) row.element.append(h('small', { class: 'searchSheet-fault' }, fault));
    else if (isInUse) this.addPrompts(row, name, conditions);
  }

  private addPrompts(row: Panel, name: string, conditions: readonly FilterCondition[]): void {
    const answers = (this.draft.answers[name] ??= []);
    let next = 0;
    for (const { column, operator, values } of conditions)
      for (const [end, value] of values.entries()) {
        if (value !== '?') continue;
        const at = next++;
        const { logicalName, displayName, type } = findColumn(this.details, column)!;
        const place = operator === 'BETWEEN' ? ['from', 'to'][end] : operator === '=' ? '' : operator;
        const input = createValueInput({
          details: this.details,
          names: this.names,
          column: logicalName,
          type,
          label: `${displayName} ${place}`.trim(),
          value: answers[at],
          multiple: operator === 'IN',
          changed: (answer) => (answers[at] = answer),
        });
        row.add(input);
      }
  }

  private addFilter(): void {
    const { details } = this;
    const popup = new FilterPopup({
      details,
      mayAsk: true,
      save: async (filter) => {
        await saveFilter(details, filter);
        this.draft.inUse = [...new Set([...this.draft.inUse, filter.name])];
        this.drawFilters();
        return '';
      },
    });
    popup.show();
  }

  /** Deletes the ticked filters on the server. */
  private async removeFilters(): Promise<void> {
    const { draft, details } = this;
    const names = details.search.savedFilters.map(({ name }) => name).filter((name) => draft.inUse.includes(name));
    const question = `Do you want to remove ${names.length === 1 ? 'this filter' : 'these filters'}?\n${names.join('\n')}`;
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Remove'))) return;
    try {
      await deleteSavedFilters(details, names);
      draft.inUse = draft.inUse.filter((name) => !names.includes(name));
      this.drawFilters();
    } catch (error) {
      this.tell(failureText(error));
    }
  }
}
