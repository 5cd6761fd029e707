import { checkNull, equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import type { FormField } from '../../contract/index.ts';
import { VeltoAlertBox, type Widget } from '../../kit/index.ts';
import { VeltoDateBox, type InputField } from '../../widgets/index.ts';
import { createInput, labelOf, hasSeveralValues, type RowOwner } from './inputs.ts';

const isTextArea = (target: EventTarget | null) => target instanceof HTMLTextAreaElement;

/**
 * Controls the fields of one row, on a page or in a list: creates their inputs, moves the focus from one to the next,
 * and shows the values and faults that come from the server. The owner adds the inputs to its element.
 */
export class FieldController {
  private readonly fields = new Map<InputField, FormField>();
  private readonly inputs = new Map<string, InputField>();

  constructor(private readonly owner: RowOwner & Widget) {
    const { element, transaction } = owner;
    owner.onDispose(transaction.events.on('fields', (ids) => ids.forEach((id) => this.refresh(this.inputs.get(id)))));
    owner.onDispose(transaction.events.on('faults', () => this.refreshFaults()));
    owner.listen(element, 'change', (event) => this.onChange(event));
    owner.listen(element, 'keydown', (event) => this.onKey(event));
    owner.listen(element, 'focusin', (event) => this.onFocus(event));
  }

  create(field: FormField): InputField {
    const input = createInput(this.owner, field);
    this.fields.set(input, field);
    this.inputs.set(input.fieldId, input);
    input.shownFault = this.owner.transaction.faults.get(input.fieldId);
    input.element.hidden = this.isHidden(field);
    return input;
  }

  private refresh(input: InputField | undefined): void {
    if (!input) return;
    input.refresh();
    input.element.hidden = this.isHidden(this.fields.get(input)!);
  }

  /** Whether the field does not show in this row, although the form has it. */
  private isHidden({ name }: FormField): boolean {
    const { domId, formNo, transaction } = this.owner;
    return transaction.data.getRow(formNo, domId)?.hidden?.includes(name) ?? false;
  }

  focusFirst(): void {
    this.focusInput(this.findNext());
  }
  focus(name: string): void {
    const [input] = [...this.fields].find(([, field]) => field.name === name) ?? [];
    this.focusInput(input);
  }
  /** Moves the focus to an input and selects its text, as Tab does. */
  private focusInput(input: InputField | undefined): void {
    input?.control.focus();
    if (input?.control instanceof HTMLInputElement) input.control.select();
  }

  /**
   * Whether the row can be left. Missing and unreadable values are marked at their fields, and the first one gets the
   * focus.
   */
  check(): boolean {
    [...this.fields.keys()].find(({ element }) => element.contains(document.activeElement))?.commit();
    const faulty = [...this.fields].filter(([input, field]) => {
      const fault = this.faultOf(input, field);
      if (fault) this.owner.transaction.faults.set(input.fieldId, fault);
      return fault;
    });
    if (faulty[0]) void this.leadToFault(...faulty[0]);
    return !faulty.length;
  }

  /** Whether a field holds a text that is no valid value, a quantity with decimals for instance. */
  get hasUnreadable(): boolean {
    return [...this.inputs.values()].some(({ fault }) => fault !== '');
  }
  clearUnreadable(): void {
    for (const input of this.inputs.values()) {
      if (!input.fault) continue;
      (input.control as HTMLInputElement).value = '';
      input.refresh();
    }
  }

  private faultOf(input: InputField, field: FormField): string {
    if (input.readOnly || this.isHidden(field)) return '';
    // The editor holds no value for an unreadable number, so the input's own fault comes first.
    const isMissing = field.required && !checkNull(this.owner.host.getValue(input.fieldId));
    const missing = isMissing ? `${labelOf(field)} must be filled.` : '';
    return input.fault || missing || this.owner.transaction.faults.takeWarning(input.fieldId);
  }

  /** Moves the focus to a field with a fault, and scrolls to it. */
  private async leadToFault(input: InputField, field: FormField): Promise<void> {
    this.owner.reveal(input);
    if (input instanceof VeltoDateBox && input.fault)
      await VeltoAlertBox.getInstance().showAlert(`${labelOf(field)} having invalid date, please input a valid date `);
    input.control.focus({ preventScroll: true });
  }

  /** Shows the transaction's current faults at their fields. */
  private refreshFaults(): void {
    const { transaction, element } = this.owner;
    let hasNew = false;
    for (const [fieldId, input] of this.inputs) {
      const fault = transaction.faults.get(fieldId);
      hasNew ||= fault !== '' && fault !== input.shownFault;
      input.shownFault = fault;
    }
    // A new fault is scrolled into view, unless the user is typing in this row.
    if (!hasNew || element.contains(document.activeElement)) return;
    this.owner.reveal([...this.inputs.values()].find(({ shownFault }) => shownFault)!);
  }

  /** The first field that the user can fill in: of all fields, or of those after `after`. */
  private findNext(after?: InputField): InputField | undefined {
    const inputs = [...this.inputs.values()];
    return inputs
      .slice(after ? inputs.indexOf(after) + 1 : 0)
      .find((input) => !input.readOnly && input.control.checkVisibility());
  }

  private inputOf(target: EventTarget | null): InputField | undefined {
    return target instanceof Element ? this.inputs.get(target.id) : undefined;
  }

  /** Tells the transaction which fault the input has found in its text and shows now. */
  private onChange({ target }: Event): void {
    const input = this.inputOf(target);
    if (input) this.owner.transaction.faults.set(input.fieldId, input.shownFault);
  }

  /**
   * Enter leads to the next field. In a long text it begins a line, in a field with several values it ends the value
   * that is being typed.
   */
  private onKey(event: KeyboardEvent): void {
    const input = this.inputOf(event.target);
    const isPlain = event.key === 'Enter' && !event.ctrlKey && !event.altKey && !event.isComposing;
    if (!input || !isPlain || event.defaultPrevented || isTextArea(event.target)) return;
    event.preventDefault();
    // Holding the key down moves the focus only once.
    if (event.repeat) return;
    const field = this.fields.get(input)!;
    const next = this.findNext(input);
    if (hasSeveralValues(field)) input.commit();
    else if (this.owner.focusNextRow?.(field)) return;
    else if (next) this.focusInput(next);
    else input.control.blur();
  }

  private onFocus({ target }: FocusEvent): void {
    const input = this.inputOf(target);
    if (!input) return;
    const leadsOn = this.owner.focusNextRow || this.findNext(input);
    if (!isTextArea(target)) input.control.enterKeyHint = leadsOn ? 'next' : 'done';
    // Once the keyboard is there, a long text needs all the room above it.
    else if (equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE'))
      setTimeout(() => document.activeElement === target && input.element.scrollIntoView({ behavior: 'smooth' }), 500);
  }
}
