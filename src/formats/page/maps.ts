import { debugLog, messageOf } from '../../base/index.ts';
import { readPosition, readRoute, writePosition, type Place, type Position } from '../../contract/index.ts';
import { defaultCentre, mapService, MapView } from '../../media/index.ts';
import { searchPlaces } from '../places/index.ts';
import { setFoundOnMap, editablePinsOf, pinsOf, positionsOf, Route } from '../route/index.ts';

/** Maps in pages of the suite that only show something. They are drawn again when the page asks for it. */
const inlineMaps = new Set<MapView>();

/** Whether the user changes the map in this element. Maps in other elements only show a value. */
const isPopupMap = (id: string) => id.split('.').at(-1) === 'popupmap';
const boxOf = (id: string) => document.getElementById(id) as HTMLInputElement | null;

const searches = new WeakMap<HTMLInputElement, { dispose(): void }>();
/** Lets a box search for places. This replaces an earlier search in the same box. */
function offerPlaces(box: HTMLInputElement | null, pick: (place: Place) => void): void {
  if (!box) return;
  searches.get(box)?.dispose();
  searches.set(box, searchPlaces(box, pick));
}

/** Reports a value to the page, which puts it into its current field. */
const report = (value: string) => (window as { setLatlong?: (value: string) => void }).setLatlong?.(value);

function drawMap(container: HTMLElement, onPress?: (at: Position) => void): MapView {
  const isStill = !isPopupMap(container.id);
  const map = new MapView({ title: 'Map', isStill, onPress });
  Object.assign(map.element.style, { width: '100%', height: '100%' });
  container.replaceChildren(map.element);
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

/** The route that the user changes: the one whose popup map was drawn last. */
let editedRoute: { route: Route; mapId: string } | null = null;

/** Writes the address of each place into its box on the page. */
function writeAddresses({ route, mapId }: NonNullable<typeof editedRoute>): void {
  route.points.forEach((point, at) => {
    const box = boxOf(`${mapId}.to${at}`);
    if (box) void route.addressOf(point).then((address) => (box.value = address));
  });
}

function reportRoute({ route }: NonNullable<typeof editedRoute>): void {
  void route.heightsLoaded.then(() => report(route.value));
}

/**
 * Maps in pages of the suite, which draw a location or a route themselves. Drawing reports nothing; what the user
 * changes goes to the page's `setLatlong`. That is another function than `setLatLong`, which adds to the route.
 */
export const mapFunctions = {
  /** Draws the map of a location: one position. */
  initialize(mapId: string, value: string): void {
    const container = document.getElementById(mapId);
    if (!container) return;
    const box = isPopupMap(mapId) ? boxOf('pac-input') : null;
    let chosen = readPosition(value);
    const draw = (position: Position) => {
      const onMove = isPopupMap(mapId) ? choose : undefined;
      map.draw({ pins: [{ ...position, title: 'Chosen place', onMove }] });
    };
    const move = (position: Position) => {
      chosen = position;
      draw(position);
      report(writePosition(position));
    };
    /** Takes the position that was pressed on the map, and writes its address into the search box. */
    const choose = (position: Position) => {
      move(position);
      const writeAddress = (address: string) => box && address && position === chosen && (box.value = address);
      mapService.findAddress(position).then(writeAddress, (error) => debugLog(`No address: ${messageOf(error)}`));
    };
    const map = drawMap(container, isPopupMap(mapId) ? choose : undefined);
    if (chosen) draw(chosen);
    else map.draw({ pins: [], centre: defaultCentre });
    offerPlaces(box, ({ latitude, longitude }) => move({ latitude, longitude }));
  },

  /** Draws the map of a route through several places. */
  initMap(mapId: string, value: string): void {
    const container = document.getElementById(mapId);
    if (!container) return;
    const route = new Route(value);
    const routeOnPage = { route, mapId };
    const isEditable = isPopupMap(mapId);
    const box = isEditable ? boxOf('origin-input') : null;
    const map = drawMap(container, isEditable ? (at) => void setFoundOnMap(route, at, box) : undefined);
    const draw = () => {
      const pins = isEditable ? editablePinsOf(route, box) : pinsOf(readRoute(value));
      map.draw({ pins, line: positionsOf(route.points), centre: defaultCentre, maxZoom: 15 });
      writeAddresses(routeOnPage);
    };
    draw();
    if (!isEditable) return;
    editedRoute = routeOnPage;
    route.events.on('change', draw);
    route.events.on('move', () => reportRoute(routeOnPage));
    offerPlaces(box, (found) => {
      box!.value = found.address;
      route.setFound(found);
    });
  },

  /** The address of the place that was just found; the page adds a box for it, then calls `setLatLong`. */
  getPlaceValue(): string {
    const box = boxOf('origin-input');
    const address = editedRoute?.route.found ? (box?.value ?? '') : '';
    if (box && address) box.value = '';
    box?.focus();
    return address;
  },
  /** Adds the place that was just found to the end of the route. */
  setLatLong(): void {
    if (editedRoute?.route.addFound()) reportRoute(editedRoute);
  },
  removePoint(position: number | string): void {
    editedRoute?.route.remove(Number(position));
    if (editedRoute) reportRoute(editedRoute);
  },

  refreshMap: refreshMaps,
  refreshBipolarMap: refreshMaps,

  /** Offers places under a box of the page, and passes the chosen one to the page as JSON. */
  initAutocomplete(box: HTMLInputElement, map: HTMLElement | null, placeValues: (place: string) => void): void {
    box.placeholder = '';
    if (map) map.style.display = 'none';
    offerPlaces(box, (place) => {
      box.value = place.address;
      placeValues(JSON.stringify(place));
    });
  },
};
