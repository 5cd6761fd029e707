/*
 * Builds the sheet in which the user ticks tags, saved expressions and column values, and reports
 * each resulting selection to the list beside it. User input flows through `change`, which
 * replaces the selection object and passes it to the owner without touching the DOM. `draw` goes
 * the other way and rebuilds the blocks from the store's settings, the rows and the selection.
 * Code that alters the selection other than through a visible control must therefore call `draw`
 * as well. The server is reached through `tryChange`, which turns a thrown error into a message in
 * the sheet.
 */
import { mdiDotsVertical } from '@mdi/js';
import type { QuickFilter } from '../../contract/index.ts';
import { h, icon, VeltoAlertBox } from '../../kit/index.ts';
import { failureText } from '../../net/index.ts';
import type { FeedRow, RowList } from '../../objects/index.ts';
import { offerOptions } from '../../widgets/index.ts';
import { emptySelection, valuesOf, type Selection } from '../model/selection.ts';
import { expressionsTitle, type SettingsStore } from '../model/settings.ts';
import { SideSheet } from '../panel/side-sheet.ts';
import { offerNewFilter } from './add-filter.ts';

/** Number of a column's values that are shown before the user presses "Show all". */
const shortLength = 8;

export interface SmartFilterSettings {
  list: RowList;
  store: SettingsStore;
  /**
   * The selection when the panel opens. It is the starting point for editing and also what
   * cancelling restores.
   */
  selection: Selection;
  /** The rows are records, which can have tags. */
  hasTags: boolean;
  /** Called after every change, so that the list beside the panel is filtered at once. */
  changed(selection: Selection): void;
  /**
   * Runs both after finishing and after cancelling, so it cannot tell the owner whether the edits
   * were kept.
   */
  closed(): void;
}

interface Choice {
  text: string;
  /**
   * Left out for expressions, in which case the row shows no number. A count of 0 is still shown.
   */
  count?: number;
  isChosen: boolean;
  choose(isChosen: boolean): void;
}
/** A group of choices under a title: the values of a column, or all expressions. */
interface Block {
  title: string;
  choices: readonly Choice[];
  /**
   * Gets the new state of the "All" box and must set the whole block in one step, because the
   * individual `choose` functions are not called then.
   */
  chooseAll(isChosen: boolean): void;
  /**
   * Menu titles mapped to their actions. An action may return a promise, and the block is redrawn
   * once that has resolved.
   */
  options: Record<string, () => unknown>;
  /** Only one of the choices can be ticked. */
  isSingleChoice?: boolean;
}

/**
 * Panel of the smart filter. It filters loaded rows by values of columns, tags, words, and expressions that the user
 * has saved under a name.
 */
export class SmartFilterHandler extends SideSheet {
  /**
   * Replaced on each change and never altered in place, so the object in `settings.selection`
   * stays as it was for cancelling.
   */
  private selection: Selection;
  /**
   * The rows used for the last drawing of column values; `updateRows` compares the list's present
   * rows with these.
   */
  private rows: readonly FeedRow[] = [];
  /** Titles of the blocks that show all their choices. */
  private readonly expandedTitles = new Set<string>();
  private readonly box = h('input', {
    type: 'search',
    class: 'searchboxinput findboxinput',
    placeholder: 'Find',
    'aria-label': 'Find in these rows',
    enterkeyhint: 'search',
    autocomplete: 'off',
    dir: 'auto',
  });
  private readonly blocks = h('div', { class: 'smartFltrPnl' });

  constructor(private readonly settings: SmartFilterSettings) {
    super({
      title: 'Smart Filter',
      doneText: 'Done',
      finish: settings.closed,
      // Edits have already reached the list while the user was ticking, so cancelling must hand
      // back the opening selection before it closes.
      cancel: () => {
        settings.changed(settings.selection);
        settings.closed();
      },
    });
    this.selection = settings.selection;
    this.box.value = this.selection.text;
    this.box.addEventListener('input', () => this.change({ text: this.box.value.trim() }));
    // The new expression was not ticked by hand, so its box shows the tick only after a redraw.
    const enable = (name: string) => {
      this.change({ expressionNames: [...this.selection.expressionNames, name] });
      this.draw();
    };
    const button = (text: string, run: (event: Event) => void) => h('button', { type: 'button', onclick: run }, text);
    const addNew = ({ currentTarget }: Event) =>
      offerNewFilter(settings.list, settings.store, enable, currentTarget as Element);
    this.body.element.append(
      h('div', { class: 'searchboxform' }, this.box),
      this.blocks,
      h(
        'div',
        { class: 'filterAddRmvBtnsHPnl' },
        button('Clear All', () => this.clearFltrSelection()),
        button('Add New', addNew),
      ),
    );
    this.onDispose(settings.store.events.on('change', () => this.draw()));
    // Performs the first drawing, since `rows` is still empty and the comparison is skipped. It
    // must follow the assignment of `selection`, which the drawing reads.
    this.updateRows();
  }

  /** Redraws the choices if the list has other rows. Otherwise they stay, so that a ticked value does not move. */
  updateRows(): void {
    const { rows } = this.settings.list;
    // Rows are compared by identity and order: the same objects in another order, or one row
    // replaced by a new object, cause a redraw. An empty earlier list always leads to a redraw.
    if (this.rows.length && rows.length === this.rows.length && rows.every((row, at) => row === this.rows[at])) return;
    this.rows = rows;
    this.draw();
  }

  private change(part: Partial<Selection>): void {
    // Parts that are not named keep their value. An empty `part` is allowed and makes the owner
    // apply the same selection again.
    this.selection = { ...this.selection, ...part };
    this.settings.changed(this.selection);
  }

  private clearFltrSelection(): void {
    // Setting the value by script fires no `input` event, so the text in the selection has to be
    // cleared by the `change` call below.
    this.box.value = '';
    this.change(emptySelection);
    this.draw();
  }

  private draw(): void {
    const { filters } = this.settings.store.settings;
    const columnFilters = filters.filter(({ type, formNo }) => type === 'C' && formNo === this.settings.list.formNo);
    const parts = [this.drawTags(), this.drawExpressions(), ...columnFilters.map((filter) => this.drawColumn(filter))];
    // The nulls of absent blocks must be dropped, because `replaceChildren` would insert them as
    // the text "null".
    this.blocks.replaceChildren(...parts.filter((part) => part !== null));
  }

  private drawTags(): HTMLElement | null {
    const { tags } = this.settings.store.settings;
    if (!tags.length || !this.settings.hasTags) return null;
    const chips = tags.map(({ id, description, colour }) => {
      const chip = h(
        'button',
        { type: 'button', class: 'chip tagLblSimpPnl', 'aria-pressed': String(this.selection.tags.includes(id)) },
        h('i', { class: `tagOptPnlLbl-${colour}` }),
        description,
      );
      chip.addEventListener('click', () => {
        const others = this.selection.tags.filter((tag) => tag !== id);
        // Equal lengths mean that nothing was taken out, so the tag was off and is now switched
        // on. With tags a and b chosen, a click on c leaves two others and gives a, b, c; a click
        // on b leaves one and gives a.
        const isChosen = others.length === this.selection.tags.length;
        chip.ariaPressed = String(isChosen);
        this.change({ tags: isChosen ? [...others, id] : others });
      });
      return chip;
    });
    const title = 'Filter by Tag';
    return h(
      'div',
      { role: 'group', 'aria-label': title },
      h('h3', {}, title),
      h('div', { class: 'tagHzPnl' }, ...chips),
    );
  }

  private drawExpressions(): HTMLElement | null {
    const expressions = this.settings.store.settings.filters.filter(
      ({ type, formNo }) => type === 'E' && formNo === this.settings.list.formNo,
    );
    if (!expressions.length) return null;
    const choices = expressions.map(({ name }) => ({
      text: name,
      isChosen: this.selection.expressionNames.includes(name),
      choose: (isChosen: boolean) => {
        const others = this.selection.expressionNames.filter((other) => other !== name);
        this.change({ expressionNames: isChosen ? [...others, name] : others });
      },
    }));
    const options = {
      Remove: () => this.removeExpressions(),
      Clear: () => this.change({ expressionNames: [] }),
    };
    const chooseAll = (isChosen: boolean) =>
      this.change({ expressionNames: isChosen ? expressions.map(({ name }) => name) : [] });
    return this.drawBlock({ title: expressionsTitle, choices, chooseAll, options });
  }

  private drawColumn(filter: QuickFilter): HTMLElement {
    const { column, name, choice } = filter;
    const { details, formNo } = this.settings.list;
    // Read anew on each call, because ticking does not redraw: the handlers below outlive many
    // changes, and a stored copy would drop earlier ticks.
    const getChosen = () => this.selection.values[column] ?? [];
    const setValues = (values: readonly string[]) =>
      this.change({ values: { ...this.selection.values, [column]: values } });
    // Worked out once per drawing, so ticking a value does not alter the counts or the order on
    // screen.
    const offered = valuesOf(column, this.rows, getChosen(), (one) => details.getOptions(formNo, one));
    const choices = offered.map(({ value, text, count }) => ({
      text,
      count,
      isChosen: getChosen().includes(value),
      choose: (isChosen: boolean) => {
        // With a single choice the earlier value is discarded, as a radio button that loses its
        // tick fires no `change` event that could remove it.
        const others = choice === 'one' ? [] : getChosen().filter((other) => other !== value);
        setValues(isChosen ? [...others, value] : others);
      },
    }));
    const options = {
      Remove: () => this.remove(name),
      Clear: () => setValues([]),
      // The server wants "~~" behind each value.
      'Save Values': () =>
        this.tryChange('UPD_QUICK_FLTR_OPT_DTL', {
          FILTER_NAME: name,
          FILTER_VALS: getChosen().map((value) => `${value}~~`).join(''), // prettier-ignore
        }),
    };
    const chooseAll = (isChosen: boolean) => setValues(isChosen ? offered.map(({ value }) => value) : []);
    return this.drawBlock({ title: name, choices, chooseAll, options, isSingleChoice: choice === 'one' });
  }

  private drawBlock({ title, choices, chooseAll, options, isSingleChoice = false }: Block): HTMLElement {
    // Shortening starts at ten choices, so the button never stands in for just one hidden row:
    // nine are all shown. Of ten with the last one ticked, the first eight and the tenth appear,
    // since a ticked choice must stay visible.
    const isLong = choices.length > shortLength + 1 && !this.expandedTitles.has(title);
    const shown = isLong ? choices.filter(({ isChosen }, at) => at < shortLength || isChosen) : choices;
    const boxes = shown.map(({ isChosen, choose }) => {
      const box = h('input', { type: isSingleChoice ? 'radio' : 'checkbox', name: title, checked: isChosen });
      box.addEventListener('change', () => {
        choose(box.checked);
        updateAllBox();
      });
      return box;
    });
    const allBox = h('input', { type: 'checkbox' });
    const updateAllBox = () => {
      // Some but not all boxes ticked gives the intermediate state; for example, two of three.
      allBox.checked = boxes.every(({ checked }) => checked);
      allBox.indeterminate = !allBox.checked && boxes.some(({ checked }) => checked);
    };
    allBox.addEventListener('change', () => {
      // Boxes set by script fire no `change` event, so the selection is changed once by
      // `chooseAll` and not once per box.
      for (const box of boxes) box.checked = allBox.checked;
      chooseAll(allBox.checked);
    });
    updateAllBox();
    const row = (box: HTMLElement, text: string, count?: number) =>
      h(
        'label',
        { class: 'flexTableLbl' },
        box,
        h('span', {}, text),
        ...(count === undefined ? [] : [h('small', {}, String(count))]),
      );
    const showAll = () => {
      this.expandedTitles.add(title);
      this.draw();
    };
    // The "All" row is left out of a shortened block, where `boxes` covers just a part of the
    // choices while `chooseAll` acts on all of them. It is also left out for radio buttons and for
    // fewer than two boxes.
    return h(
      'div',
      { class: 'quickFilterScrlPnl', role: 'group', 'aria-label': title },
      h('div', { class: 'quickFilterHdr' }, h('h3', {}, title), this.drawOptionsButton(title, options)),
      ...(isSingleChoice || isLong || boxes.length < 2 ? [] : [row(allBox, 'All')]),
      ...shown.map(({ text, count }, at) => row(boxes[at]!, text, count)),
      ...(isLong ? [h('button', { type: 'button', onclick: showAll }, `Show all ${choices.length}`)] : []),
    );
  }

  private drawOptionsButton(title: string, options: Record<string, () => unknown>): HTMLElement {
    const button = h(
      'button',
      { type: 'button', class: 'optionLbl', 'aria-label': `Options of ${title}` },
      icon(mdiDotsVertical),
    );
    const choices = Object.entries(options).map(([title, run]) => {
      const choose = async () => {
        // The redraw waits for the action, including the confirmation and the server call of a
        // removal. After "Clear" it is what unticks the boxes.
        await run();
        this.draw();
      };
      return { title, run: choose };
    });
    button.addEventListener('click', () => offerOptions(button, choices));
    return button;
  }

  private async tryChange(action: string, more: Record<string, string>): Promise<void> {
    this.showFault('');
    try {
      await this.settings.store.change(action, { FORM_NO: this.settings.list.formNo, ...more });
    } catch (error) {
      // The error ends here, so callers continue after a failed call just as after a successful
      // one.
      this.showFault(failureText(error));
    }
  }

  /** Asks, then removes filters: one by its name, or several with ":" in front of each name. */
  private async remove(names: string): Promise<void> {
    const isConfirmed = await VeltoAlertBox.getInstance().showConfirm(
      'Do you want to remove filter?',
      'Message',
      'Remove',
    );
    // Declining sends nothing and leaves the selection as it is.
    if (!isConfirmed) return;
    await this.tryChange('REMOVE_QUICK_FLTR_DTL', { FILTER_NAME: names });
    // Applies the selection again, so that the rows appear which the removed filter has hidden.
    this.change({});
  }

  /** Removes the ticked expressions. */
  private async removeExpressions(): Promise<void> {
    const { expressionNames } = this.selection;
    if (!expressionNames.length) return this.showFault('Please select filter to remove');
    await this.remove(expressionNames.map((name) => `:${name}`).join(''));
    // Read after the removal, so names that are still in the store, such as after a declined
    // question or a failed call, stay ticked.
    const remainingNames = this.settings.store.settings.filters.map(({ name }) => name);
    this.change({ expressionNames: expressionNames.filter((name) => remainingNames.includes(name)) });
  }
}
