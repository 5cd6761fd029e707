import { VeltoConstants } from '../../base/index.ts';
import { readPosition, writePosition, type Position } from '../../contract/index.ts';
import { h, keepFingersOff } from '../../kit/index.ts';
import { defaultCentre, mapService, MapView } from '../../media/index.ts';
import { EntryPopup, type FormatField } from '../../widgets/index.ts';
import { searchPlaces, unchosenText } from '../places/index.ts';

/** The words before the label's colon, with a capital letter: "Shop" for " shop : ". */
function titleOf(label: string): string {
  const words = label.split(':')[0]!.trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** A popup to choose one position on a map: by a search, by a press, or by moving the pin. */
export class LocationPicker extends EntryPopup {
  private readonly map: MapView;
  private readonly note = h('p', { class: 'placeNote', role: 'status' });
  /** Says why "Done" was refused. It is on the page only then. */
  private readonly fault = h('p', { class: 'placeNote', role: 'alert' });
  private position: Position | null;
  /** The text in the search box while no place is chosen for it. */
  private searchText = '';

  constructor(
    { label, fieldId }: Pick<FormatField, 'label' | 'fieldId'>,
    value: string,
    private readonly onSubmit: (position: string) => void,
  ) {
    super(titleOf(label));
    this.element.classList.add('popupResize', 'mapPopup');
    const box = h('input', {
      id: 'pac-input',
      type: 'text',
      placeholder: 'Search for a place',
      'aria-label': 'Search for a place',
    });
    this.map = new MapView({ title: `${label}: map`, onPress: (at) => this.move(at) });
    this.map.element.id = `${fieldId}.popupmap`;
    this.element.append(
      h('div', { class: 'controls' }, h('div', { class: 'placeSearch' }, box)),
      this.note,
      this.map.element,
    );
    const suggestions = searchPlaces(box, (place) => {
      box.value = place.address;
      this.move(place);
    });
    // A position can be typed as well.
    box.addEventListener('input', () => {
      this.fault.remove();
      const typed = readPosition(box.value);
      if (typed) this.move(typed);
      else this.searchText = box.value.trim();
    });
    // The second tap of a double tap would move the pin.
    keepFingersOff([this.map.element]);
    this.onDispose(() => {
      suggestions.dispose();
      this.map.dispose();
    });
    // If no position is chosen yet, the user's own is the most likely one.
    this.position = readPosition(value) ?? readPosition(VeltoConstants.currentGeoPos);
    this.draw();
  }

  private move({ latitude, longitude }: Position): void {
    this.position = { latitude, longitude };
    this.searchText = '';
    this.fault.remove();
    this.draw();
  }

  private draw(): void {
    const { position } = this;
    const onMove = (to: Position) => this.move(to);
    this.map.draw({
      pins: position ? [{ ...position, title: 'Chosen place', onMove }] : [],
      centre: defaultCentre,
    });
    if (position) void this.showAddress(position);
    else this.note.textContent = 'Press the map where the place is.';
  }

  private async showAddress(position: Position): Promise<void> {
    this.note.textContent = writePosition(position);
    const address = await mapService.findAddress(position).catch(() => writePosition(position));
    if (position === this.position) this.note.textContent = address || 'No results found';
  }

  protected submit(): boolean | void {
    if (this.searchText) {
      this.fault.textContent = unchosenText(this.searchText);
      this.note.before(this.fault);
    }
    if (!this.position || this.searchText) return false;
    this.onSubmit(writePosition(this.position));
  }
}
