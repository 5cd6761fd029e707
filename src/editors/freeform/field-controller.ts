import { checkNull, equalsIgnoreCase, VeltoGlobal } from '../../base/index.ts';
import type { FormField } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';
import type { InputField } from '../../widgets/index.ts';
import { createInput, labelOf, type RowOwner } from './inputs.ts';

const isTextArea = (target: EventTarget | null) => target instanceof HTMLTextAreaElement;

/**
 * The fields of one row, wherever they stand: makes their inputs, leads from one to the next, and shows what the server
 * has worked out or found wrong. The owner holds the inputs in its element.
 */
export class FieldController {
  private readonly fields = new Map<InputField, FormField>();
  private readonly inputs = new Map<string, InputField>();

  constructor(private readonly owner: RowOwner & Widget) {
    const { element, session } = owner;
    owner.onDispose(session.events.on('fields', (ids) => ids.forEach((id) => this.inputs.get(id)?.refresh())));
    owner.onDispose(session.events.on('faults', () => this.showFaults()));
    owner.listen(element, 'change', (event) => this.onChange(event));
    owner.listen(element, 'keydown', (event) => this.onKey(event));
    owner.listen(element, 'focusin', (event) => this.onFocus(event));
  }

  create(field: FormField): InputField {
    const input = createInput(this.owner, field);
    this.fields.set(input, field);
    this.inputs.set(input.fieldId, input);
    input.error = this.owner.session.faults.get(input.fieldId) ?? '';
    return input;
  }

  /** The next field that the user can fill in, or the first one. */
  findNext(after?: InputField): InputField | undefined {
    const inputs = [...this.inputs.values()];
    return inputs
      .slice(after ? inputs.indexOf(after) + 1 : 0)
      .find((input) => !input.readOnly && input.control.checkVisibility());
  }

  /** Tells at each field what is missing or unreadable, and gives the first of them. */
  findWrong(): [InputField, FormField] | undefined {
    this.inputOf(document.activeElement)?.commit();
    const wrong = [...this.fields].filter(([input, field]) => {
      const fault = this.faultOf(input, field);
      if (fault) this.owner.session.setFault(input.fieldId, fault);
      return fault;
    });
    return wrong[0];
  }

  /** The first field at which something is told. */
  findFault(): InputField | undefined {
    return [...this.inputs.values()].find(({ error }) => error);
  }

  private faultOf(input: InputField, field: FormField): string {
    if (input.readOnly) return '';
    const isMissing = field.required && !checkNull(this.owner.host.getValue(input.fieldId));
    return isMissing ? `${labelOf(field)} must be filled.` : input.fault;
  }

  private showFaults(): void {
    for (const [fieldId, input] of this.inputs) input.error = this.owner.session.faults.get(fieldId) ?? '';
  }

  private inputOf(target: EventTarget | null): InputField | undefined {
    return target instanceof Element ? this.inputs.get(target.id) : undefined;
  }

  /** The input has checked itself by now. */
  private onChange({ target }: Event): void {
    const input = this.inputOf(target);
    if (input) this.owner.session.setFault(input.fieldId, input.error);
  }

  /** Enter leads on, but for those fields that have a use of their own for it. */
  private onKey(event: KeyboardEvent): void {
    const input = this.inputOf(event.target);
    const isOwn = event.defaultPrevented || event.isComposing || event.ctrlKey || isTextArea(event.target);
    if (!input || event.key !== 'Enter' || isOwn || this.fields.get(input)!.editStyle === 'multi') return;
    event.preventDefault();
    const next = this.findNext(input);
    if (next) next.control.focus();
    else input.control.blur();
  }

  private onFocus({ target }: FocusEvent): void {
    const input = this.inputOf(target);
    if (!input) return;
    if (!isTextArea(target)) input.control.enterKeyHint = this.findNext(input) ? 'next' : 'done';
    // Once the keyboard is there, a long text needs all the room above it.
    else if (equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'MOBILE'))
      setTimeout(() => document.activeElement === target && input.element.scrollIntoView({ behavior: 'smooth' }), 500);
  }
}
