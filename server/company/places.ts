import type { Place, Position, Way } from '../../src/contract/index.ts';
import { customers } from './sales.ts';
import { pick } from './samples.ts';

/** Towns of the sample company's country, with their positions on its maps. */
const towns: Record<string, Position> = {
  'Port Ellery': { latitude: 19.079528, longitude: 72.896269 },
  Norwick: { latitude: 19.1312, longitude: 72.9274 },
  Highbridge: { latitude: 19.1084, longitude: 72.8716 },
  Eastmoor: { latitude: 19.0467, longitude: 72.9415 },
  'Salt Quay': { latitude: 19.0238, longitude: 72.8702 },
};
const streets = ['Mill Road', 'Harbour Street', 'Station Road', 'Orchard Lane', 'King Street', 'Bridge Road'];

const radians = (degrees: number) => (degrees * Math.PI) / 180;
function metresBetween(one: Position, other: Position): number {
  const down = radians(other.latitude - one.latitude);
  const right = radians(other.longitude - one.longitude) * Math.cos(radians((one.latitude + other.latitude) / 2));
  return Math.round(Math.hypot(down, right) * 6371000);
}

/** A number from 0 to 1 that looks random, but is always the same for the same two numbers. */
const chance = (one: number, other: number) => Math.abs(Math.sin(one * 12.9898 + other * 78.233) * 43758.5453) % 1;

/** Address of a position. Empty if no town is within 25 km. */
export function addressOf(position: Position): string {
  const [town, townPosition] = Object.entries(towns).toSorted(
    ([, one], [, other]) => metresBetween(position, one) - metresBetween(position, other),
  )[0]!;
  if (metresBetween(position, townPosition) > 25000) return '';
  const [row, column] = [position.latitude * 500, position.longitude * 500].map(Math.round) as [number, number];
  return `${1 + Math.floor(chance(row, column) * 90)} ${pick(streets, row + column)}, ${town}`;
}

/** Position of a customer, near one of the towns. */
export function positionOf(custCode: string): Position {
  const index = Number(custCode.replace(/\D/g, '')) || 0;
  // The customers take the five towns in turn. C1001 is in the first one.
  const { latitude, longitude } = pick(Object.values(towns), index + 4);
  const round = (degrees: number) => Number(degrees.toFixed(6));
  return {
    latitude: round(latitude + (chance(index, 1) - 0.5) * 0.024),
    longitude: round(longitude + (chance(index, 2) - 0.5) * 0.024),
  };
}

const townPart = (town: string) => ({ long_name: town, types: ['locality', 'political'] });
const places: Place[] = [
  ...Object.entries(towns).map(([name, position]) => ({
    name,
    address: name,
    address_components: [townPart(name)],
    ...position,
  })),
  ...customers().map(({ cust_code = '', cust_name = '' }) => {
    const position = positionOf(cust_code);
    const address = addressOf(position);
    const [, street = '', town = ''] = /^\d+ (.*), (.*)$/.exec(address) ?? [];
    const address_components = [{ long_name: street, types: ['political', 'sublocality'] }, townPart(town)];
    return { name: cust_name, address: `${cust_name}, ${address}`, address_components, ...position };
  }),
];

/** Up to 8 places whose address contains all words of the text. */
export function findPlaces(text: string): Place[] {
  const words = text.toLowerCase().split(/\s+/);
  return places.filter(({ address }) => words.every((word) => address.toLowerCase().includes(word))).slice(0, 8);
}

/** Height above the sea, in metres. */
export const heightOf = ({ latitude, longitude }: Position): number =>
  Math.round(20 + 15 * Math.sin(latitude * 90) + 12 * Math.cos(longitude * 70));

/** The way that leads through all stops in their order. Its roads run north to south or east to west. */
export function wayBetween(stops: Position[]): Way {
  const way: Way = { metres: [], line: stops.slice(0, 1) };
  stops.slice(1).forEach((stop, index) => {
    const before = stops[index]!;
    const corner = { latitude: before.latitude, longitude: stop.longitude };
    way.metres.push(metresBetween(before, corner) + metresBetween(corner, stop));
    way.line.push(corner, stop);
  });
  return way;
}

const tileSize = 256;
/** Position in pixels on a map of the whole world, counted from its upper left corner. */
function pixelOf({ latitude, longitude }: Position, zoom: number): [x: number, y: number] {
  const sine = Math.sin(radians(latitude));
  const size = tileSize * 2 ** zoom;
  return [size * (0.5 + longitude / 360), size * (0.5 - Math.log((1 + sine) / (1 - sine)) / (4 * Math.PI))];
}

const escape = (text: string) => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** A tile of the map as an SVG: streets, parks, the sea in the west, and the names of towns and customers. */
export function drawTile(zoom: number, column: number, row: number): string {
  const [left, top] = [column * tileSize, row * tileSize];
  const block = tileSize / 4;
  const parts: string[] = [];
  for (let index = 0; index < 16; index++) {
    const [x, y] = [index % 4, Math.floor(index / 4)];
    // One block in ten is a park.
    if (chance(column * 4 + x, row * 4 + y) > 0.1) continue;
    parts.push(`<path fill="#cfe6c3" d="M${x * block} ${y * block}h${block}v${block}h-${block}z"/>`);
  }
  // Every eighth street is a main road. These are drawn last, so that they cross the others.
  for (const isMain of [false, true])
    for (let line = 0; line <= 4; line++) {
      const style = isMain ? 'stroke="#f5d58a" stroke-width="8"' : 'stroke="#fff" stroke-width="4"';
      const at = line * block;
      if (((column * 4 + line) % 8 === 0) === isMain) parts.push(`<path ${style} d="M${at} 0v${tileSize}"/>`);
      if (((row * 4 + line) % 8 === 0) === isMain) parts.push(`<path ${style} d="M0 ${at}h${tileSize}"/>`);
    }
  const coast = pixelOf({ latitude: 0, longitude: 72.835 }, zoom)[0] - left;
  if (coast > 0) parts.push(`<path fill="#a9cfe8" d="M0 0h${Math.min(coast, tileSize)}v${tileSize}H0z"/>`);
  for (const place of places) {
    const isTown = place.name === place.address;
    // A map of a large area shows only the names of towns, or none.
    if (zoom < (isTown ? 9 : 15)) continue;
    const [x, y] = pixelOf(place, zoom);
    if (Math.abs(x - left - tileSize / 2) > tileSize || Math.abs(y - top - tileSize / 2) > tileSize) continue;
    const style = isTown ? 'font-size="15" font-weight="bold"' : 'font-size="11"';
    parts.push(
      `<text x="${Math.round(x - left)}" y="${Math.round(y - top) + 14}" ${style}>${escape(place.name)}</text>`,
    );
  }
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${tileSize}" height="${tileSize}"><path fill="#eceae4" d="M0 0h${tileSize}v${tileSize}H0z"/><g font-family="sans-serif" text-anchor="middle" fill="#3b4754" stroke="#fff" stroke-width="0">${parts.join('')}</g></svg>`;
}
