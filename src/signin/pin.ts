import { equalsIgnoreCase } from '../base/index.ts';
import { passwordDigest } from '../contract/index.ts';
import { h, Widget } from '../kit/index.ts';

/** Where a user's PIN is kept, as its digest. */
export const pinKey = (userId: string): string => `iPin_${userId}`;
export const isPin = (pin: string, digest: string): boolean => equalsIgnoreCase(passwordDigest(pin), digest);

/** Four boxes of one digit each. A box that holds its digit hides it. */
export class PinRow extends Widget<HTMLFieldSetElement> {
  private readonly boxes: HTMLInputElement[];

  constructor(
    label: string,
    /** Runs when no box behind the one just filled is empty. */
    private readonly onEnd: () => void,
  ) {
    super(h('fieldset', { class: 'pin-row' }, h('legend', {}, label)));
    this.boxes = [1, 2, 3, 4].map((place) =>
      h('input', {
        type: 'number',
        class: 'pinTextstylecss loginTextcss',
        inputmode: 'numeric',
        autocomplete: 'off',
        'aria-label': `Digit ${place}`,
      }),
    );
    this.element.append(...this.boxes);
    this.boxes.forEach((box, index) => {
      this.listen(box, 'input', () => this.take(index));
      this.listen(box, 'keydown', ({ key }) => {
        if (key === 'Backspace' && !box.value) this.boxes[index - 1]?.focus();
      });
      this.listen(box, 'focus', () => box.select());
    });
  }

  get value(): string {
    return this.boxes.map((box) => box.value).join('');
  }
  get isComplete(): boolean {
    return this.value.length === this.boxes.length;
  }
  set enabled(enabled: boolean) {
    this.element.disabled = !enabled;
  }

  /** Keeps the digit that was typed last and goes on to the next empty box. */
  private take(index: number): void {
    const box = this.boxes[index]!;
    box.value = box.value.replace(/\D/g, '').slice(-1);
    box.type = box.value ? 'password' : 'number';
    if (!box.value) return;
    const next = this.boxes.slice(index + 1).find(({ value }) => !value);
    if (next) next.focus();
    else this.onEnd();
  }

  /** To the last box without a digit. */
  focusEmpty(): void {
    this.boxes.findLast(({ value }) => !value)?.focus();
  }

  clear(): void {
    for (const box of this.boxes) Object.assign(box, { value: '', type: 'number' });
    this.boxes[0]!.focus();
  }
}
