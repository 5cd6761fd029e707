import { h, Widget } from '../../kit/index.ts';

const pinBoxes = {
  count: 4,
  style: 'pinTextstylecss loginTextcss',
  autocomplete: 'off',
  /** Digits are hidden as in a password box. */
  isSecret: true,
};

/** A row of boxes for one digit each. By default it is for a PIN; `look` describes the boxes of another code. */
export class PinRow extends Widget<HTMLFieldSetElement> {
  private readonly boxes: HTMLInputElement[];

  constructor(
    label: string,
    /** Called when the last empty box has been filled. */
    private readonly onFilled: () => void,
    private readonly look = pinBoxes,
  ) {
    super(h('fieldset', { class: 'pin-row' }, h('legend', {}, label)));
    const { count, style, autocomplete } = look;
    this.boxes = Array.from({ length: count }, (_, index) =>
      h('input', {
        type: 'number',
        class: style,
        inputmode: 'numeric',
        autocomplete,
        'aria-label': `Digit ${index + 1}`,
      }),
    );
    this.element.append(...this.boxes);
    this.boxes.forEach((box, index) => {
      this.listen(box, 'input', () => this.acceptInput(index));
      this.listen(box, 'keydown', ({ key }) => {
        if (key === 'Backspace' && !box.value) this.boxes[index - 1]?.focus();
      });
      this.listen(box, 'focus', () => box.select());
    });
  }

  get value(): string {
    return this.boxes.map((box) => box.value).join('');
  }
  set value(digits: string) {
    this.boxes.forEach((box, index) => (box.value = digits.charAt(index)));
  }
  get isComplete(): boolean {
    return this.value.length === this.boxes.length;
  }
  set enabled(enabled: boolean) {
    this.element.disabled = !enabled;
  }

  /** Keeps the last typed digit and moves to the next empty box. */
  private acceptInput(index: number): void {
    const box = this.boxes[index]!;
    const digits = box.value.replace(/\D/g, '');
    // A code that is pasted, or filled in by the phone, arrives in one box as a whole.
    if (digits.length >= this.boxes.length) this.value = digits;
    else box.value = digits.slice(-1);
    if (this.look.isSecret) for (const digitBox of this.boxes) digitBox.type = digitBox.value ? 'password' : 'number';
    if (!box.value) return;
    const next = this.boxes.slice(index + 1).find(({ value }) => !value);
    if (next) next.focus();
    else this.onFilled();
  }

  focusEmpty(): void {
    this.boxes.find(({ value }) => !value)?.focus();
  }

  clear(): void {
    for (const box of this.boxes) Object.assign(box, { value: '', type: 'number' });
    this.boxes[0]!.focus();
  }
}
