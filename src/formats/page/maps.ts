import { debugLog, messageOf } from '../../base/index.ts';
import { readPosition, readRoute, writePosition, type Place, type Position } from '../../contract/index.ts';
import { defaultCentre, mapService, MapView } from '../../media/index.ts';
import { searchPlaces } from '../places/index.ts';
import { findOnMap, livePinsOf, pinsOf, positionsOf, Route } from '../route/index.ts';

/** Maps that stand still in pages of the suite. */
const inlineMaps = new Set<MapView>();

/** An element whose id ends so holds the map that is changed; any other shows one. */
const isPopupMap = (id: string) => id.split('.').at(-1) === 'popupmap';
const boxOf = (id: string) => document.getElementById(id) as HTMLInputElement | null;

const searches = new WeakMap<HTMLInputElement, { dispose(): void }>();
/** Lets a box search for places. This replaces an earlier search in the same box. */
function search(box: HTMLInputElement | null, pick: (place: Place) => void): void {
  if (!box) return;
  searches.get(box)?.dispose();
  searches.set(box, searchPlaces(box, pick));
}

/** Reports a value to the page, which puts it into its current field. */
const report = (value: string) => (window as { setLatlong?: (value: string) => void }).setLatlong?.(value);

function drawMap(place: HTMLElement, pressed?: (at: Position) => void): MapView {
  const isStill = !isPopupMap(place.id);
  const map = new MapView({ title: 'Map', isStill, pressed });
  Object.assign(map.element.style, { width: '100%', height: '100%' });
  place.replaceChildren(map.element);
  if (isStill) inlineMaps.add(map);
  return map;
}

function refreshMaps(): void {
  for (const map of inlineMaps) {
    if (map.element.isConnected) map.refit();
    else {
      map.dispose();
      inlineMaps.delete(map);
    }
  }
}

/** The route that can be changed: the one that was drawn last. */
let drawn: { route: Route; mapId: string } | null = null;

/** Writes the address of each place into its box on the page. */
function tellAddresses({ route, mapId }: NonNullable<typeof drawn>): void {
  route.points.forEach((point, at) => {
    const box = boxOf(`${mapId}.to${at}`);
    if (box) void route.addressOf(point).then((address) => (box.value = address));
  });
}

function reportRoute({ route }: NonNullable<typeof drawn>): void {
  void route.settled.then(() => report(route.value));
}

/**
 * Maps in pages of the suite, which draw a location or a route themselves. Drawing reports nothing; what the user
 * changes goes to the page's `setLatlong`. That is another function than `setLatLong`, which adds to the route.
 */
export const mapFunctions = {
  initialize(mapId: string, value: string): void {
    const place = document.getElementById(mapId);
    if (!place) return;
    const box = isPopupMap(mapId) ? boxOf('pac-input') : null;
    let chosen = readPosition(value);
    const draw = (position: Position) => {
      const moved = isPopupMap(mapId) ? choose : undefined;
      map.draw({ pins: [{ ...position, title: 'Chosen place', moved }] });
    };
    const move = (position: Position) => {
      chosen = position;
      draw(position);
      report(writePosition(position));
    };
    /** Takes the position that was pressed on the map, and writes its address into the search box. */
    const choose = (position: Position) => {
      move(position);
      const tell = (address: string) => box && address && position === chosen && (box.value = address);
      mapService.findAddress(position).then(tell, (error) => debugLog(`No address: ${messageOf(error)}`));
    };
    const map = drawMap(place, isPopupMap(mapId) ? choose : undefined);
    if (chosen) draw(chosen);
    else map.draw({ pins: [], centre: defaultCentre });
    search(box, ({ latitude, longitude }) => move({ latitude, longitude }));
  },

  initMap(mapId: string, value: string): void {
    const place = document.getElementById(mapId);
    if (!place) return;
    const route = new Route(value);
    const shown = { route, mapId };
    const isOpen = isPopupMap(mapId);
    const box = isOpen ? boxOf('origin-input') : null;
    const map = drawMap(place, isOpen ? (at) => void findOnMap(route, at, box) : undefined);
    const draw = () => {
      const pins = isOpen ? livePinsOf(route, box) : pinsOf(readRoute(value));
      map.draw({ pins, line: positionsOf(route.points), centre: defaultCentre, closest: 15 });
      tellAddresses(shown);
    };
    draw();
    if (!isOpen) return;
    drawn = shown;
    route.events.on('change', draw);
    route.events.on('move', () => reportRoute(shown));
    search(box, (found) => {
      box!.value = found.address;
      route.find(found);
    });
  },

  /** The address of the place that was just found; the page adds a box for it, then calls `setLatLong`. */
  getPlaceValue(): string {
    const box = boxOf('origin-input');
    const address = drawn?.route.found ? (box?.value ?? '') : '';
    if (box && address) box.value = '';
    box?.focus();
    return address;
  },
  setLatLong(): void {
    if (drawn?.route.addFound()) reportRoute(drawn);
  },
  removePoint(position: number | string): void {
    drawn?.route.remove(Number(position));
    if (drawn) reportRoute(drawn);
  },

  refreshMap: refreshMaps,
  refreshBipolarMap: refreshMaps,

  /** A search for places in a page's own box. */
  initAutocomplete(box: HTMLInputElement, map: HTMLElement | null, placeValues: (place: string) => void): void {
    box.placeholder = '';
    if (map) map.style.display = 'none';
    search(box, (place) => {
      box.value = place.address;
      placeValues(JSON.stringify(place));
    });
  },
};
