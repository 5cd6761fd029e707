import { whileBusy } from '../../base/index.ts';
import { readPosition, writePosition, type Position } from '../../contract/index.ts';
import { h, keepFingersOff, VeltoAlertBox } from '../../kit/index.ts';
import { defaultCentre, MapView, type Pin } from '../../media/index.ts';
import { EntryPopup, type FormatField } from '../../widgets/index.ts';
import { searchPlaces, unchosenText } from '../places/index.ts';
import { findDistances, positionsOf, distanceText } from './distances.ts';
import { Route } from './model.ts';

export const pinsOf = (points: readonly string[]): Pin[] =>
  positionsOf(points).map((position, at) => ({ ...position, title: `Place ${at + 1}`, symbol: String(at + 1) }));

/** Makes a position on the map the route's found place, and writes its address into the search box. */
export async function setFoundOnMap(route: Route, position: Position, box: HTMLInputElement | null): Promise<void> {
  route.setFound(position);
  const { found } = route;
  if (!box) return;
  box.value = writePosition(position);
  const address = await route.addressOf(position);
  if (found === route.found) box.value = address;
}

/** The pins of a route. The found place can be moved on the map, or without one the last place. */
export function editablePinsOf(route: Route, box: HTMLInputElement | null): Pin[] {
  const pins = pinsOf(route.points);
  const { found } = route;
  const last = pins.at(-1);
  const onMove = (to: Position) => void setFoundOnMap(route, to, box);
  if (found) pins.push({ ...found, title: 'Found place', colour: 'var(--badge)', onMove });
  else if (last) last.onMove = (to) => route.moveLast(to);
  return pins;
}

/** Style class for the symbol of a place. The first and the last place have their own, if there are at least two. */
const symbolClass = (at: number, count: number): string =>
  count < 2 ? '' : at === 0 ? 'fromLocation' : at === count - 1 ? 'toLocation' : 'middleLocation';

/**
 * A popup to enter a route. The user searches for places and adds them one by one. The last one can be moved on the
 * map.
 */
export class RoutePopup extends EntryPopup {
  private readonly map: MapView;
  private readonly list = h('ol', { class: 'routePlaces' });
  private readonly note = h('p', { class: 'placeNote', role: 'status' });
  private readonly box = h('input', { id: 'origin-input', type: 'text', placeholder: 'Search for a place' });
  private readonly route: Route;

  constructor(
    private readonly field: Pick<FormatField, 'label' | 'fieldId'>,
    value: string,
    private readonly onSubmit: (route: string) => void,
  ) {
    super(field.label);
    const route = (this.route = new Route(value));
    const { box, note, list, element } = this;
    element.classList.add('popupResize', 'mapPopup');
    box.ariaLabel = 'Search for a place';
    const add = h('button', { type: 'button', class: 'formatButton', onclick: () => this.addFound() }, 'Add');
    this.map = new MapView({ title: `${field.label}: map`, onPress: (at) => void setFoundOnMap(route, at, box) });
    this.map.element.id = `${field.fieldId}.popupmap`;
    element.append(
      h('div', { class: 'mapcontrols' }, h('div', { class: 'placeSearch' }, box), add),
      note,
      list,
      this.map.element,
    );
    const suggestions = searchPlaces(box, (place) => {
      box.value = place.address;
      route.setFound(place);
    });
    // A position can be typed as well.
    box.addEventListener('input', () => route.setFound(readPosition(box.value)));
    route.events.on('change', () => this.draw());
    route.events.on('fault', (words) => (note.textContent = words));
    // The second tap of a double tap would find a place.
    keepFingersOff([this.map.element]);
    this.onDispose(() => {
      suggestions.dispose();
      this.map.dispose();
    });
    this.draw();
  }

  private addFound(): void {
    const isAdded = this.route.addFound();
    if (isAdded) {
      this.box.value = '';
      this.list.scrollTop = this.list.scrollHeight;
    } else this.note.textContent = 'Search for a place, or press the map where it is.';
    this.box.focus();
  }

  private remove(at: number): void {
    this.route.remove(at);
    const buttons = [...this.list.querySelectorAll('button')];
    keepFingersOff(buttons);
    (buttons[at] ?? buttons[at - 1] ?? this.box).focus();
  }

  private draw(): void {
    const { points } = this.route;
    const pins = editablePinsOf(this.route, this.box);
    this.note.textContent = '';
    this.map.draw({ pins, line: positionsOf(points), centre: defaultCentre, maxZoom: 15 });
    this.list.replaceChildren(...points.map((point, at) => this.drawRow(point, at)));
    void this.measure(pins);
  }

  private drawRow(point: string, at: number): HTMLElement {
    const name = `place ${at + 1}`;
    const box = h('input', { id: `${this.field.fieldId}.to${at}`, class: 'to', readonly: true, 'aria-label': name });
    void this.route.addressOf(point).then((address) => (box.value = address));
    const remove = () => this.remove(at);
    const close = { type: 'button', class: 'closeButton icon-close', position: at, 'aria-label': `Remove ${name}` };
    return h(
      'li',
      { class: 'contentHeaderPanel' },
      h('span', { class: symbolClass(at, this.route.points.length) }),
      box,
      h('span', { class: 'distance' }),
      h('button', { ...close, onclick: remove }),
    );
  }

  /** Draws the way and the length of its parts when they are known, unless the route was drawn again meanwhile. */
  private async measure(pins: Pin[]): Promise<void> {
    const rows = [...this.list.querySelectorAll('.distance')];
    const { line, metres } = await findDistances(this.route.points);
    if (this.disposed || !metres.length || !rows[0]?.isConnected) return;
    this.map.draw({ pins, line, maxZoom: 15 });
    for (const [at, part] of metres.entries()) rows[at + 1]!.textContent = distanceText(part);
  }

  protected override finish(): void {
    const typed = this.box.value.trim();
    if (typed && !this.route.found) {
      this.note.textContent = unchosenText(typed);
      return this.box.focus();
    }
    void this.completeRoute().then(() => this.isShowing && super.finish());
  }

  /** Completes the route before it is saved: asks whether to add the found place, and waits for missing heights. */
  private async completeRoute(): Promise<void> {
    const { route, box } = this;
    const question = `${box.value || 'The place that was found'} is not part of the route yet.`;
    if (route.found && (await VeltoAlertBox.getInstance().showConfirm(question, '', 'Add it', 'Leave it out')))
      route.addFound();
    await whileBusy(() => route.heightsLoaded);
  }

  protected submit(): void {
    this.onSubmit(this.route.value);
  }
}
