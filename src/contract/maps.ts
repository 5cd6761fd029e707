/**
 * Positions and routes as fields hold them, and the services behind maps. Settled: we write a position's text
 * ourselves, "(19.079528, 72.896269)". A route's point has its height in metres behind it,
 * "(19.079528, 72.896269,10)", and "~" joins the points. Each text stays as it was until the user moves its point.
 */
export interface Position {
  latitude: number;
  longitude: number;
}

export const writePosition = ({ latitude, longitude }: Position): string => `(${latitude}, ${longitude})`;
export const writeRoutePoint = (position: Position, height: number): string =>
  `${writePosition(position).slice(0, -1)},${height})`;

/** Reads a position, also without its parentheses. Null for any other text and for impossible positions. */
export function readPosition(text: string): Position | null {
  const [, first, second] = /^\s*\(?\s*(-?\d+(?:\.\d+)?)\s*,\s*(-?\d+(?:\.\d+)?)\s*(?:,[^,]*)?\)?\s*$/.exec(text) ?? [];
  const [latitude, longitude] = [Number(first), Number(second)];
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? { latitude, longitude } : null;
}

/** Returns the texts of a route's points. */
export const readRoute = (text: string): string[] => text.split('~').filter((point) => readPosition(point));
export const writeRoute = (points: readonly string[]): string => points.join('~');

/** A place that a search has found. */
export interface Place extends Position {
  name: string;
  /** The place in one line, its name included. */
  address: string;
  /** The parts of its address, the smallest first. Some services leave them out. */
  address_components?: AddressComponent[];
}
export interface AddressComponent {
  long_name: string;
  /** "locality" and "political" for a town, "political" and "sublocality" for a part of one. */
  types: string[];
}

/** The way by road between several positions. */
export interface Way {
  /** Length of each part of the way, from one position to the next. */
  metres: number[];
  line: Position[];
}

/**
 * Addresses of the map services, with the parts that each request fills in in braces. The suite answers them all, so
 * that keys to outside services stay there. A start page may name others:
 *
 *   <meta name="map-tiles" content="https://maps.example.com/{z}/{x}/{y}.png">
 *
 * Each but the pictures answers JSON: `places` a list of `Place`, `address` `{ address }`, `height` `{ height }`, `way`
 * a `Way`. Positions are asked for as "19.079528,72.896269", several with "~" between them.
 */
export const mapServices = {
  tiles: '/tarvex/MapTiles/{z}/{x}/{y}.svg',
  places: '/tarvex/MapServiceServlet?ACTION=PLACES&text={text}',
  address: '/tarvex/MapServiceServlet?ACTION=ADDRESS&at={at}',
  height: '/tarvex/MapServiceServlet?ACTION=HEIGHT&at={at}',
  way: '/tarvex/MapServiceServlet?ACTION=WAY&at={at}',
  /** Names of the map's makers, which stand in its corner. */
  credits: '',
};

/** Writes a position for a request to a map service: "19.079528,72.896269". */
export const writeCoordinates = ({ latitude, longitude }: Position): string => `${latitude},${longitude}`;

/** Reads the answer of a map service. Throws for anything else, such as a sign-in page or half a text. */
export function readMapAnswer<Answer>(text: string): Answer {
  try {
    return JSON.parse(text) as Answer;
  } catch (error) {
    throw new Error('The answer did not arrive as a whole.', { cause: error });
  }
}
