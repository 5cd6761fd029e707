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

const heightIn = (point = '') => Number(/,([^,]*)\)$/.exec(point)?.[1]) || 0;

/** A route while it is changed: its places, and one that was found and is not part of it yet. */
export class Route {
  readonly events = new Events<{ change: Route; move: Route; fault: string }>();
  /** The places of the route, as the field stores them. */
  readonly points: string[];
  found: Position | null = null;
  /** Resolves when the heights of all places have arrived. */
  settled: Promise<unknown> = Promise.resolve();
  private readonly addresses = new Map<string, string>();

  constructor(value: string) {
    this.points = readRoute(value);
  }

  get value(): string {
    return writeRoute(this.points);
  }

  /** Takes a place that was found by a search, a press on the map or a typed position. */
  find(place: Position | Place | null): void {
    if (place && 'address' in place) this.addresses.set(writePosition(place), place.address);
    this.found = place && { latitude: place.latitude, longitude: place.longitude };
    this.events.emit('change', this);
  }

  /** Adds the found place at the end of the route. Returns false if there is none. */
  addFound(): boolean {
    const { found } = this;
    this.found = null;
    if (found) this.put(this.points.length, found);
    return found !== null;
  }

  moveLast(to: Position): void {
    this.put(Math.max(0, this.points.length - 1), to);
    this.events.emit('move', this);
  }

  remove(at: number): void {
    this.points.splice(at, 1);
    this.events.emit('change', this);
  }

  /** Sets a place of the route. It gets the height that the service tells, or else that of the place before it. */
  private put(at: number, position: Position): void {
    const point = writeRoutePoint(position, heightIn(this.points[at - 1]));
    this.points[at] = point;
    this.events.emit('change', this);
    const asked = mapService.findHeight(position).then(
      (height) => {
        const place = this.points.indexOf(point);
        if (place >= 0) this.points[place] = writeRoutePoint(position, height);
      },
      () => this.events.emit('fault', 'The height of this place is not known.'),
    );
    this.settled = Promise.all([this.settled, asked]);
  }

  /** The address of a place, or its position where it has none or the service is out of reach. */
  async addressOf(place: Position | string): Promise<string> {
    const position = typeof place === 'string' ? readPosition(place)! : place;
    const key = writePosition(position);
    const known = this.addresses.get(key) ?? (await mapService.findAddress(position).catch(() => ''));
    if (known) this.addresses.set(key, known);
    return known || key;
  }
}
