/*
 * Joins a text box to the place search: typed text and picked addresses both go to the field's
 * `change`, while `show` brings values in without reporting them. A read-only box gets neither
 * suggestions nor listeners.
 */
import { h, Widget } from '../../kit/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import { searchPlaces } from './search.ts';

/** A text box that suggests places on the map. Other places can be typed. */
export class PlaceField extends Widget implements FormatView {
  private readonly box: HTMLInputElement;

  constructor({ label, readOnly, change }: FormatField) {
    const box = h('input', { class: 'formatText', 'aria-label': label, readonly: readOnly, dir: 'auto' });
    super(h('div', { class: 'placeField' }, box));
    this.box = box;
    if (readOnly) return;
    const suggestions = searchPlaces(box, ({ address }) => {
      box.value = address;
      // Setting `value` in a script fires no input or change event, so the pick is reported here.
      change(address);
    });
    this.onDispose(() => suggestions.dispose());
    box.addEventListener('input', () => change(box.value, true));
    box.addEventListener('change', () => change(box.value));
  }

  show(value: string): void {
    if (this.box.value !== value) this.box.value = value;
  }
}
