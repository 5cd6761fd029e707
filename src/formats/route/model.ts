import { Events } from '../../base/index.ts';
import {
  readPosition,
  readRoute,
  writePosition,
  writeRoute,
  writeRoutePoint,
  type Place,
  type Position,
} from '../../contract/index.ts';
import { mapService } from '../../media/index.ts';

/** Height in a stored point such as "(19.07, 72.89,14)"; 0 if it has none. */
const heightOf = (point = '') => Number(/,([^,]*)\)$/.exec(point)?.[1]) || 0;

/** A route while it is changed: its places, and one that was found and is not part of it yet. */
export class Route {
  /** `change` comes after every change, `move` only after the last place was moved on the map. */
  readonly events = new Events<{ change: Route; move: Route; fault: string }>();
  /** The places of the route, as the field stores them. */
  readonly points: string[];
  /** The place that was found and can be added. */
  found: Position | null = null;
  /** Resolves when the heights of all places have arrived. */
  heightsLoaded: Promise<unknown> = Promise.resolve();
  private readonly addresses = new Map<string, string>();

  constructor(value: string) {
    this.points = readRoute(value);
  }

  get value(): string {
    return writeRoute(this.points);
  }

  /** Sets the place that was found by a search, a press on the map or a typed position. Null forgets it. */
  setFound(place: Position | Place | null): void {
    if (place && 'address' in place) this.addresses.set(writePosition(place), place.address);
    this.found = place && { latitude: place.latitude, longitude: place.longitude };
    this.events.emit('change', this);
  }

  /** Adds the found place at the end of the route. Returns false if there is none. */
  addFound(): boolean {
    const { found } = this;
    this.found = null;
    if (found) this.setPoint(this.points.length, found);
    return found !== null;
  }

  moveLast(to: Position): void {
    this.setPoint(Math.max(0, this.points.length - 1), to);
    this.events.emit('move', this);
  }

  remove(at: number): void {
    this.points.splice(at, 1);
    this.events.emit('change', this);
  }

  /** Sets a place of the route. Until the map service has answered its height, it has that of the place before it. */
  private setPoint(at: number, position: Position): void {
    const point = writeRoutePoint(position, heightOf(this.points[at - 1]));
    this.points[at] = point;
    this.events.emit('change', this);
    const heightRequest = mapService.findHeight(position).then(
      (height) => {
        const index = this.points.indexOf(point);
        if (index >= 0) this.points[index] = writeRoutePoint(position, height);
      },
      () => this.events.emit('fault', 'The height of this place is not known.'),
    );
    this.heightsLoaded = Promise.all([this.heightsLoaded, heightRequest]);
  }

  /** Finds the address of a place. Resolves to its position if it has none, or if the map service gives no answer. */
  async addressOf(place: Position | string): Promise<string> {
    const position = typeof place === 'string' ? readPosition(place)! : place;
    const key = writePosition(position);
    const address = this.addresses.get(key) ?? (await mapService.findAddress(position).catch(() => ''));
    if (address) this.addresses.set(key, address);
    return address || key;
  }
}
