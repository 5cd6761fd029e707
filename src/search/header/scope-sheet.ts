/*
 * Builds a sheet from inputs that write straight into `draft`, a copy of the feed's scope, so
 * there is no collecting step when the user searches. Period, arguments and ticked filters are
 * added in that order, and the value inputs of the last two share `names`. The search first has
 * the typed period and names checked, then the draft's own faults, and only then hands the draft
 * to `closed`. Saving and deleting filters go to the server at once, independent of that end, and
 * the filter list is redrawn from the details afterwards.
 */
import { h, Panel, VeltoAlertBox } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { FeedHost } from '../../objects/index.ts';
import type { FilterCondition, SavedFilter } from '../../contract/index.ts';
import { FieldValues, VeltoDateBox } from '../../widgets/index.ts';
import { conditionsOf, findColumn, shownFilterName, type Scope } from '../model/scope.ts';
import { deleteSavedFilters, saveFilter } from '../model/saved-filters.ts';
import { FilterPopup } from '../panel/filter-popup.ts';
import { SideSheet } from '../panel/side-sheet.ts';
import { TypedNames } from '../panel/typed-names.ts';
import { createValueInput } from '../panel/value-input.ts';
import { PeriodRow } from './period-row.ts';

export interface ScopeSheetSettings {
  host: FeedHost;
  scope: Scope;
  /** Called with the scope to search by, or with null if the user has cancelled. */
  closed(scope: Scope | null): void;
}

/**
 * Ids of the two day inputs. `addPeriod` uses them both as keys of the day values and to decide
 * which end of the draft a change belongs to.
 */
const [from, to] = ['Search.1.from', 'Search.1.to'] as const;

/** Sheet in which the user enters the scope of a feed: a period, search arguments and saved filters. */
export class HomePagePopUpPanel extends SideSheet {
  /** The edited copy of the scope. Cancel drops it. */
  private readonly draft: Scope;
  /**
   * Stays undefined if the object has neither period arguments nor date columns; `search` then has
   * no period to check.
   */
  private period: PeriodRow | undefined;
  /**
   * Shared by the inputs of arguments and prompts, so that one `findRecords` call in `search`
   * covers the names typed in either.
   */
  private readonly names = new TypedNames();
  /**
   * True while `search` waits for the names; a second press of the button is ignored meanwhile.
   */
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
      doneText: 'Search',
      finish: () => void this.search(),
      cancel: () => settings.closed(null),
    });
    // The copy must exist before the three calls below, because each of them reads it to fill its
    // inputs.
    this.draft = settings.scope.copy();
    this.addPeriod();
    this.addArguments();
    this.addCustomSearchDisclrVertPnl();
  }

  private get details() {
    return this.settings.host.details;
  }

  /**
   * Checks in the order of cost: an invalid period stops the search at once and gets the focus,
   * names are looked up next, and the draft is tested last, when the names may have filled in its
   * values. The sheet may be closed during the lookup, so `disposed` is tested after it.
   */
  private async search(): Promise<void> {
    if (this.isSearching || this.period?.focusFault()) return;
    this.isSearching = true;
    const areNamesFound = await this.names.findRecords();
    this.isSearching = false;
    if (!areNamesFound || this.disposed) return;
    const [fault] = this.draft.faults;
    if (fault) this.showFault(fault);
    else this.settings.closed(this.draft);
  }

  private addPeriod(): void {
    const { draft } = this;
    const { hasPeriodArguments, dateColumns } = draft;
    if (!hasPeriodArguments && !dateColumns.length) return;
    // An edited day goes into the draft directly. Any id other than `from` counts as the last day.
    const days = new FieldValues([], (fieldId) => {
      draft[fieldId === from ? 'from' : 'to'] = days.getValue(fieldId);
    });
    const dayInputs = new Panel(h('div', { class: 'searchEnds' }));
    const inputs = [
      dayInputs.add(new VeltoDateBox({ fieldId: from, host: days, label: 'From' })),
      dayInputs.add(new VeltoDateBox({ fieldId: to, host: days, label: 'To' })),
    ];
    // The inputs are refreshed, not replaced: the tap that ends the typing of the period may be on one of them.
    const showDays = () => {
      days.set(from, draft.from);
      days.set(to, draft.to);
      for (const input of inputs) {
        input.refresh();
        input.shownFault = '';
      }
    };
    // "Any time" is offered only without period arguments. The draft takes the new period before
    // `showDays` reads its days back, otherwise the inputs would show the old ones.
    const row = new PeriodRow(draft.period, !hasPeriodArguments, (period) => {
      draft.setPeriod(period);
      showDays();
      this.showFault('');
    });
    // The choice of a column makes sense only if the period filters by a date column and there is
    // more than one.
    const columnChoice = !hasPeriodArguments && dateColumns.length > 1 ? [this.drawDateColumns()] : [];
    this.body.element.append(h('div', { class: 'searchTitle' }, h('h3', {}, 'Period'), ...columnChoice));
    this.period = this.body.add(row);
    this.body.add(dayInputs);
    showDays();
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
        // Keeps the name that belongs to a code under a key of both: for the argument `CUST` and
        // the code `12` it is `CUST=12`, so equal codes of different columns don't collide.
        named: (code, recordName) => (draft.recordNames[`${name}=${code}`] = recordName),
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

  /**
   * Rebuilds the whole list after each tick, save or removal. Answers already given survive this,
   * because they are kept in the draft and not in the inputs.
   */
  private drawFilters(): void {
    const { savedFilters } = this.details.search;
    this.filters.clear();
    if (!savedFilters.length)
      this.filters.element.append(h('p', { class: 'searchHint' }, 'No filter has been saved yet.'));
    for (const filter of savedFilters) this.drawFilter(filter);
    this.removeButton.hidden = !savedFilters.some(({ name }) => this.draft.filterNames.includes(name));
  }

  /** Draws a saved filter. If it is ticked, inputs for its prompts are shown below it. */
  private drawFilter({ name, expression }: SavedFilter): void {
    const { draft } = this;
    const isInUse = draft.filterNames.includes(name);
    let conditions: FilterCondition[] = [];
    let fault = '';
    try {
      conditions = conditionsOf(this.details, expression);
    } catch (error) {
      fault = failureText(error);
    }
    // A filter that can't be read can't be ticked, but one that is ticked already stays enabled so
    // that the user can untick it.
    const box = h('input', { type: 'checkbox', checked: isInUse, disabled: Boolean(fault) && !isInUse });
    box.addEventListener('change', () => {
      draft.filterNames = box.checked
        ? [...draft.filterNames, name]
        : draft.filterNames.filter((other) => other !== name);
      this.drawFilters();
    });
    const row = this.filters.add(
      new Panel(h('div', { class: 'searchFilter' }, h('label', { class: 'flexTableLbl' }, box, shownFilterName(name)))),
    );
    if (fault) row.element.append(h('small', { class: 'searchSheet-fault' }, fault));
    else if (isInUse) this.addPrompts(row, name, conditions);
  }

  /** Adds an input for each value that a filter leaves open: for each prompt, a "?" in its conditions. */
  private addPrompts(row: Panel, name: string, conditions: readonly FilterCondition[]): void {
    // The array is created on first use and belongs to the draft; the inputs below write into it
    // in place.
    const answers = (this.draft.answers[name] ??= []);
    let promptCount = 0;
    for (const { column, operator, values } of conditions)
      for (const [valueIndex, value] of values.entries()) {
        if (value !== '?') continue;
        // Answers are numbered across all conditions, not within one. With `A = 5`, `B BETWEEN ?
        // AND ?` and `C = ?`, the prompts of B get 0 and 1 and that of C gets 2.
        const answerIndex = promptCount++;
        const { logicalName, displayName, type } = findColumn(this.details, column)!;
        // Two prompts of a BETWEEN are told apart as "from" and "to" by their place. Other
        // operators are shown as they are, as in `Amount >`, except "=", which adds nothing.
        const suffix = operator === 'BETWEEN' ? ['from', 'to'][valueIndex] : operator === '=' ? '' : operator;
        const input = createValueInput({
          details: this.details,
          names: this.names,
          column: logicalName,
          type,
          label: `${displayName} ${suffix}`.trim(),
          value: answers[answerIndex],
          multiple: operator === 'IN',
          changed: (answer) => (answers[answerIndex] = answer),
          named: (code, recordName) => (this.draft.recordNames[`${logicalName}=${code}`] = recordName),
        });
        row.add(input);
      }
  }

  private addFilter(): void {
    const { details } = this;
    const popup = new FilterPopup({
      details,
      allowsPrompts: true,
      save: (filter) => this.saveFilter(filter),
    });
    popup.show();
  }

  /** Saves a new filter. The user is asked before it replaces one that has the same name for him, without the "?". */
  private async saveFilter(filter: SavedFilter): Promise<string> {
    const { details, draft } = this;
    const shownName = shownFilterName(filter.name);
    const replacedNames = details.search.savedFilters
      .map(({ name }) => name)
      .filter((name) => shownFilterName(name) === shownName);
    const question = `Do you want to replace the filter of this name?\n${shownName}`;
    if (replacedNames.length && !(await VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Replace')))
      return 'A filter of this name exists already.';
    // Saving comes before deleting, so a failed save leaves the old filters in place. The answers
    // are dropped because they are stored by position and the new filter may have other prompts.
    await saveFilter(details, filter);
    for (const name of replacedNames) delete draft.answers[name];
    draft.filterNames = [...draft.filterNames.filter((name) => !replacedNames.includes(name)), filter.name];
    // To the server, names with and without "?" are different filters.
    const oldNames = replacedNames.filter((name) => name !== filter.name);
    // A name equal to the new one is left out above, since deleting it would delete the filter
    // just saved. If the deletion fails, the sheet shows why, but the save still counts as done.
    if (oldNames.length)
      await deleteSavedFilters(details, oldNames).catch((error) => this.showFault(failureText(error)));
    this.drawFilters();
    return '';
  }

  /** Deletes the ticked filters on the server. */
  private async removeFilters(): Promise<void> {
    const { draft, details } = this;
    // Takes only ticked names that are among the saved filters, in the order of the list.
    const names = details.search.savedFilters
      .map(({ name }) => name)
      .filter((name) => draft.filterNames.includes(name));
    const question = `Do you want to remove ${names.length === 1 ? 'this filter' : 'these filters'}?\n${names.map(shownFilterName).join('\n')}`;
    if (!(await VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Remove'))) return;
    this.showFault('');
    try {
      await deleteSavedFilters(details, names);
      // Unticked only after the server has deleted them; after a failure the ticks stay and the
      // user can try again.
      draft.filterNames = draft.filterNames.filter((name) => !names.includes(name));
      this.drawFilters();
    } catch (error) {
      this.showFault(failureText(error));
    }
  }
}
