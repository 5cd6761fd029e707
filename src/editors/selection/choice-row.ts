import { mdiChevronDown } from '@mdi/js';
import { writeFieldId, type FormField, type TransactionRow } from '../../contract/index.ts';
import { h, icon, Panel, Widget } from '../../kit/index.ts';
import { isOwn } from '../../objects/index.ts';
import type { FieldHost, InputField } from '../../widgets/index.ts';
import { FieldController, type RowOwner } from '../freeform/index.ts';
import { createInfoButton, RowLinks } from '../lines/index.ts';
import { findWorth, type OpenTransaction } from '../transaction/index.ts';
import { AddOption } from './add-option.ts';

/** The list that a row belongs to, with the settings that are the same for all rows. */
export interface ChoiceOwner {
  readonly transaction: OpenTransaction;
  readonly formNo: number;
  readonly host: FieldHost;
  /** Fields that stand on the row itself, and fields that show when it is opened. */
  readonly inline: readonly FormField[];
  readonly further: readonly FormField[];
  /** Fields with documents that the user can only view. */
  readonly contents: readonly FormField[];
  find(domId: number): TransactionRow;
  /** Whether rows have the button of `AddOption`. */
  readonly hasAddOption: boolean;
  describe(row: TransactionRow): HTMLElement[];
  reveal(row: ChoiceRow): void;
  focusNextRow(row: ChoiceRow, field: FormField): boolean;
  /** Called when a row has opened: the list closes the one before. */
  rowOpened(row: ChoiceRow): void;
}

/** A row that can be chosen and filled in. It is an empty list item until it comes near the screen. */
export class ChoiceRow extends Panel<HTMLLIElement> implements RowOwner {
  readonly transaction: OpenTransaction;
  readonly formNo: number;
  readonly host: FieldHost;
  private fields: FieldController | undefined;
  private readonly tick = h('input', { type: 'checkbox' });
  private readonly texts = h('span', { class: 'choice-texts' });
  private readonly worth = h('output', { class: 'choice-worth' });
  private furtherFields: Panel | undefined;
  private toggle: HTMLButtonElement | undefined;
  private links: RowLinks | undefined;
  private addOption: AddOption | undefined;
  /** Whether the user has deleted the text of a field and not typed since. */
  private isEmptied = false;
  private isTickPressed = false;

  constructor(
    private readonly owner: ChoiceOwner,
    readonly domId: number,
  ) {
    super(h('li', { class: 'choice' }));
    this.transaction = owner.transaction;
    this.formNo = owner.formNo;
    const { host } = owner;
    const itemChange: FieldHost['itemChange'] = async (name, rowId) => {
      if (!this.giveUpIfEmpty()) await host.itemChange(name, rowId);
    };
    this.host = { ...host, itemChange };
  }

  get row(): TransactionRow {
    return this.owner.find(this.domId);
  }

  draw(): void {
    if (this.fields) return;
    const { domId, element, formNo, owner, transaction, texts, tick, row } = this;
    this.fields = new FieldController(this);
    tick.addEventListener('change', () => {
      if (tick.checked && this.addOption) this.addOption.addPack();
      else void transaction.selection.tick(formNo, domId, tick.checked);
    });
    this.listen(
      element,
      'pointerdown',
      ({ target }) => (this.isTickPressed = tick.parentElement!.contains(target as Node)),
    );
    this.listen(element, 'input', ({ target }) => {
      this.isEmptied = !(target as HTMLInputElement).value;
      this.chooseIfUnreadable();
    });
    this.listen(element, 'change', () => this.chooseIfUnreadable());
    this.listen(element, 'focusout', () => this.leaveField());
    texts.replaceChildren(...owner.describe(row));
    element.append(h('label', { class: 'choice-name' }, tick, texts), this.worth);
    if (row.values.additional_info) element.append(createInfoButton(this.transaction, row));
    if (owner.further.length) element.append((this.toggle = this.createToggle(texts.textContent.trim())));
    element.classList.toggle('expands', owner.further.length > 0);
    const contents = owner.contents.filter(({ name }) => row.values[name]);
    const fields = [...contents, ...owner.inline];
    if (fields.length) this.addFields(this, fields);
    if (owner.hasAddOption) this.addOption = this.add(new AddOption(this, texts.textContent.trim()));
    this.showChoice();
  }

  /**
   * Gives the row up if the user has deleted all that was typed there: a text that is typed and deleted again causes no
   * item change. A press on the tick decides by itself.
   */
  private leaveField(): void {
    const texts = this.element.querySelectorAll<HTMLInputElement>('.inputField input, .inputField textarea');
    if (!this.isEmptied || this.isTickPressed || [...texts].some(({ value }) => value)) return;
    this.isEmptied = false;
    this.giveUpIfEmpty();
  }

  /** Gives the row up if nothing is entered there. Returns whether that was so. */
  private giveUpIfEmpty(): boolean {
    const { fields, transaction, formNo, domId } = this;
    return !fields?.hasUnreadable && transaction.selection.dropEmpty(formNo, domId);
  }

  /** The transaction has no value for a text that is no number: the row is chosen so that the text is not forgotten. */
  private chooseIfUnreadable(): void {
    const { fields, transaction, formNo, domId } = this;
    if (fields?.hasUnreadable) transaction.selection.choose(formNo, domId);
  }

  private addFields(parent: Panel, fields: readonly FormField[]): void {
    const area = parent.add(new Panel(h('div', { class: 'choice-fields' })));
    for (const field of fields) area.add(this.fields!.create(field));
  }

  /** Updates the row after it was chosen or worked out. */
  refresh(): void {
    if (this.fields) this.texts.replaceChildren(...this.owner.describe(this.row));
    this.showChoice();
  }

  private showChoice(): void {
    const { row, transaction, formNo } = this;
    const isChosen = isOwn(row);
    this.element.classList.toggle('chosen', isChosen);
    this.tick.checked = isChosen;
    if (!isChosen) this.fields?.clearUnreadable();
    this.addOption?.refresh();
    const worth = findWorth(transaction.details, formNo);
    this.worth.textContent = (isChosen && worth && row.values[worth.name]) || '';
    this.links?.dispose();
    const hasLinks = isChosen && (row.taxes !== undefined || transaction.details.getSubForms(formNo).length > 0);
    this.links = hasLinks ? this.add(new RowLinks(transaction, row)) : undefined;
  }

  // The fields that show when the row is opened

  private createToggle(name: string): HTMLButtonElement {
    const toggle = () => (this.open = !this.open);
    const attributes = {
      type: 'button',
      class: 'choice-toggle',
      'aria-expanded': 'false',
      'aria-label': `Open ${name}`,
    };
    return h('button', { ...attributes, onclick: toggle }, icon(mdiChevronDown));
  }

  /** Whether a fault is in a field that does not exist yet, because the row was never open. */
  get lacksFaultyField(): boolean {
    const { domId, formNo, furtherFields, owner, transaction } = this;
    const { faults } = transaction;
    return !furtherFields && owner.further.some(({ name }) => faults.get(writeFieldId({ formNo, domId, name })));
  }

  get open(): boolean {
    return this.element.classList.contains('open');
  }
  set open(isOpen: boolean) {
    this.draw();
    if (!this.toggle || isOpen === this.open) return;
    this.furtherFields ??= this.createFurtherFields();
    this.element.classList.toggle('open', isOpen);
    this.toggle.ariaExpanded = String(isOpen);
    this.furtherFields.element.hidden = !isOpen;
    if (!isOpen) return;
    this.owner.rowOpened(this);
    this.element.scrollIntoView({ block: 'nearest' });
  }

  private createFurtherFields(): Panel {
    const { domId, formNo, transaction } = this;
    const panel = this.add(new Panel(h('div', { class: 'choice-more', hidden: true })));
    this.addFields(panel, this.owner.further);
    const close = (isChosen: boolean) => () => {
      if (isChosen && !this.check()) return;
      void transaction.selection.tick(formNo, domId, isChosen);
      this.open = false;
      this.toggle!.focus({ preventScroll: true });
    };
    const title = this.element.querySelector('.row-title')!.textContent.trim();
    const button = (name: string, style: string, isChosen: boolean) =>
      h('button', { type: 'button', class: style, 'aria-label': `${name} ${title}`, onclick: close(isChosen) }, name);
    const buttons = h(
      'div',
      { class: 'choice-buttons' },
      button('Deselect', 'choice-drop', false),
      button('Done', 'choice-take', true),
    );
    panel.add(new Widget(buttons));
    return panel;
  }

  // The row as the owner of its fields

  focus(name: string): void {
    this.draw();
    this.fields!.focus(name);
  }
  check(): boolean {
    const { values } = this.row;
    this.draw();
    if (this.owner.further.some(({ name, required }) => required && !values[name])) this.open = true;
    return this.fields!.check();
  }
  reveal(input: InputField): void {
    if (this.furtherFields?.element.contains(input.element)) this.open = true;
    this.owner.reveal(this);
  }
  focusNextRow(field: FormField): boolean {
    return this.owner.inline.includes(field) && this.owner.focusNextRow(this, field);
  }
}
