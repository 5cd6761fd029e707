import { readPosition, writePosition } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { defaultCentre } from '../../media/index.ts';
import type { FormatField, FormatView } from '../../widgets/index.ts';
import { MapFace } from '../places/index.ts';
import { LocationPicker } from './picker.ts';

/** One position on a map, as "(19.079528, 72.896269)". It can be typed as well, also where no map loads. */
export class LocationField extends Widget implements FormatView {
  /** The value that the editor has. It stays as it is while the typed text is no position. */
  private value = '';
  private readonly box: HTMLInputElement;
  private readonly face: MapFace;

  constructor(private readonly field: FormatField) {
    const { label, readOnly, change } = field;
    const box = h('input', { class: 'formatText', 'aria-label': label, readonly: readOnly, dir: 'auto' });
    const open = () => new LocationPicker(field, box.value, (position) => this.setPosition(position)).show();
    const face = new MapFace(label, readOnly ? undefined : open);
    super(h('div', { class: 'locationField wideFormat' }, box, face.element));
    [this.box, this.face] = [box, face];
    this.onDispose(() => face.dispose());
    if (readOnly) return;
    const update = () => (this.value = this.fault ? this.value : box.value);
    box.addEventListener('input', () => change(update(), true));
    box.addEventListener('change', () => {
      const position = readPosition(box.value);
      // The value is stored with parentheses, which users do not type.
      if (position && !box.value.includes('(')) box.value = writePosition(position);
      change(update());
      this.draw();
    });
  }

  get fault(): string {
    const text = this.box.value;
    if (!text.trim() || text === this.value || readPosition(text)) return '';
    return 'This is no position. Press the map to search for the place.';
  }

  show(value: string): void {
    this.value = value;
    if (this.box.value !== value) this.box.value = value;
    this.draw();
  }

  private setPosition(position: string): void {
    this.show(position);
    this.field.change(position);
  }

  private draw(): void {
    const position = readPosition(this.box.value);
    // A read-only field without a position needs no map.
    this.face.element.hidden = this.field.readOnly && !position;
    const pins = position ? [{ ...position, title: this.field.label }] : [];
    this.face.draw({ pins, centre: defaultCentre, maxZoom: 16 });
  }
}
