import { h, Widget } from '../../kit/index.ts';

/** Enter moves to the next empty box of a form, and submits the form if there is none. */
export function moveOnEnter(form: HTMLFormElement): void {
  form.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || !(event.target instanceof HTMLInputElement)) return;
    const boxes = [...form.querySelectorAll('input')];
    const next = boxes.find((box) => !box.value.trim() && !box.disabled && box.checkVisibility());
    if (!next || next === event.target) return;
    event.preventDefault();
    next.focus();
  });
}

/** A box with its label and, below it, the message of what is wrong. */
export class SignInField<C extends HTMLInputElement | HTMLSelectElement = HTMLInputElement> extends Widget {
  private readonly caption = h('label', { class: 'loginText' });
  private readonly message = h('p', { class: 'errlabel', role: 'alert' });

  constructor(
    label: string,
    readonly control: C,
  ) {
    super(h('div', { class: 'sign-in-field' }));
    this.message.id = `${control.id}-message`;
    this.caption.htmlFor = control.id;
    this.label = label;
    this.element.append(this.caption, control, this.message);
    this.listen(control, 'input', () => this.fail(''));
  }

  set label(text: string) {
    this.caption.textContent = text;
  }

  get value(): string {
    return this.control.value;
  }
  set value(value: string) {
    this.control.value = value;
  }

  /** Shows a message; an empty one removes it. */
  fail(message: string): void {
    this.message.textContent = message;
    this.control.setAttribute('aria-invalid', String(message !== ''));
    this.control.setAttribute('aria-describedby', message && this.message.id);
  }
}
