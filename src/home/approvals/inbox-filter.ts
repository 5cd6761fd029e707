/*
 * Lets the user narrow the inbox by objects, sender and days. The constructor fills the form from
 * the entries and filters of that moment, so the panel makes a new popup for every opening.
 * Choices stay in the form until `submit` hands them over in one call of `setFilters`; only "Show
 * all" acts at once. Neither way touches the text of the search field.
 */
import { formatDate } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { EntryPopup, FieldValues, ListField, VeltoDateRangePicker } from '../../widgets/index.ts';
import { noFilters, groupOf, type Inbox } from './inbox.ts';

/** Counts the entries by name. */
function countBy<Entry>(entries: readonly Entry[], nameOf: (entry: Entry) => string): Map<string, number> {
  const counts = new Map<string, number>();
  for (const entry of entries) counts.set(nameOf(entry), (counts.get(nameOf(entry)) ?? 0) + 1);
  return counts;
}

/** Popup that filters the inbox by objects, sender and days. */
export class VeltoWorkflowFilter extends EntryPopup {
  /**
   * Follows the other boxes and sets them in turn; `submit` reads it to tell "all" from a list of
   * names.
   */
  private readonly allBox: HTMLInputElement;
  private readonly boxes: HTMLInputElement[];
  private readonly values = new FieldValues();
  private readonly days: VeltoDateRangePicker;

  constructor(private readonly inbox: Inbox) {
    super('Filter Inbox');
    const { entries, filters } = inbox;
    // Entries of a group share one row. If their labels differ the last one wins, and a group
    // without a label shows its own name.
    const labels = new Map(entries.map((entry) => [groupOf(entry), entry.label || groupOf(entry)]));
    const groups = [...countBy(entries, groupOf)];
    // An empty list of groups means no restriction, so every box starts ticked then.
    const isChosen = (name: string) => !filters.groups.length || filters.groups.includes(name);
    const createCheckRow = (label: string, count: number, checked: boolean, value = '') => {
      const box = h('input', { type: 'checkbox', value });
      box.checked = checked;
      const badge = h('span', { class: 'count-badge' }, String(count));
      return [box, h('label', { class: 'flexTableLbl' }, box, h('span', {}, label), badge)] as const;
    };
    const [all, allRow] = createCheckRow('Select All', entries.length, !filters.groups.length);
    const rows = groups.map(([name, count]) => createCheckRow(labels.get(name)!, count, isChosen(name), name));
    this.allBox = all;
    this.boxes = rows.map(([box]) => box);
    // Setting `checked` from a script fires no `change` event, so this listener and those of the
    // single boxes cannot set each other off.
    all.addEventListener('change', () => this.boxes.forEach((box) => (box.checked = all.checked)));
    for (const box of this.boxes)
      box.addEventListener('change', () => (all.checked = this.boxes.every(({ checked }) => checked)));

    const host = this.values;
    host.set('Filter.1.sender', filters.sender);
    host.set('Filter.1.from', filters.from ? formatDate(filters.from, 'dd/MM/yy') : '');
    host.set('Filter.1.to', filters.until ? formatDate(filters.until, 'dd/MM/yy') : '');
    // An empty sender is left out, because the empty value already stands for "Everybody".
    const senders = [...countBy(entries, ({ sender }) => sender).keys()].filter(Boolean).sort();
    const options = [['Everybody', ''] as const, ...senders.map((name) => [name, name] as const)];
    const sender = new ListField({ fieldId: 'Filter.1.sender', host, label: 'Sender', options });
    this.days = new VeltoDateRangePicker(
      { host, fieldId: 'Filter.1.from', label: 'Waiting since' },
      { host, fieldId: 'Filter.1.to', label: 'Until' },
    );
    const clear = () => {
      inbox.setFilters({ ...noFilters, text: filters.text });
      this.hide();
    };
    this.element.append(
      h(
        'div',
        { class: 'verticalPanelContent workflow-filter' },
        h('fieldset', {}, h('legend', {}, 'Objects'), allRow, ...rows.map(([, row]) => row)),
        sender.element,
        this.days.element,
        h('button', { type: 'button', class: 'workflow-clear', onclick: clear }, 'Show all'),
      ),
    );
    this.onDispose(() => [sender, this.days].forEach((part) => part.dispose()));
  }

  protected override submit(): boolean {
    const chosen = this.boxes.filter(({ checked }) => checked).map(({ value }) => value);
    // A faulty day stops everything before the inbox is touched, so the old filters stay in force.
    if (this.days.from.fault || this.days.to.fault) return false;
    // "All" is stored as an empty list, not as the names of today. With two groups, ticking one
    // stores that name; ticking both stores `[]`, which also admits a group that arrives later.
    this.inbox.setFilters({
      groups: this.allBox.checked ? [] : chosen,
      sender: this.values.getValue('Filter.1.sender'),
      from: this.days.from.date,
      until: this.days.to.date,
    });
    return true;
  }
}
