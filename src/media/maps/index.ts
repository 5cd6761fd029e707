import type { LatLngTuple, Layer, Map as LeafletMap, Marker } from 'leaflet';
import { messageOf, writeLog } from '../../base/index.ts';
import type { Position } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import './maps.css';
import { mapService } from './service.ts';

export { MapService, mapService } from './service.ts';

/** A place that is marked on a map. */
export interface Pin extends Position {
  /** Name of the place, for screen readers and for the tip under a resting pointer. */
  title: string;
  /** Letter or number in the pin; a dot where there is none. */
  symbol?: string;
  colour?: string;
  /** Called when the user has moved the pin, by finger or with the arrow keys. Without it the pin cannot be moved. */
  onMove?(to: Position): void;
  /** Returns the content of the popup that a press on the pin opens. */
  createPopupContent?(): HTMLElement | Promise<HTMLElement>;
}

export interface MapContent {
  pins: Pin[];
  /** Further pins, which may lie outside the view. */
  extraPins?: Pin[];
  /** Positions that a line joins in this order. */
  line?: Position[];
  /** Centre of a map without pins; without it the map stays where it is. */
  centre?: Position;
  /** Closest zoom level that the map chooses by itself. */
  maxZoom?: number;
}

export interface MapSettings {
  /** Title of the map, for screen readers. */
  title: string;
  /** Makes the map a still picture, which the user cannot move. */
  isStill?: boolean;
  /** Called when the user presses the map beside the pins. */
  onPress?(at: Position): void;
}

/** Centre of a map that has nothing to show. */
export const defaultCentre: Position = { latitude: 19.079528, longitude: 72.89626900000007 };

const tupleOf = ({ latitude, longitude }: Position): LatLngTuple => [latitude, longitude];
/** Rounds to six decimals of a degree, which are about 10 cm. */
const round = (degrees: number) => Math.round(degrees * 1e6) / 1e6;
const arrowDirections: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

let library: typeof import('./library.ts') | undefined;

/**
 * A map as large as its element. The library loads with the first map. If it doesn't, or no picture arrives, the map
 * shows a message and a button that tries again.
 *
 *   const map = new MapView({ title: 'Customers' });
 *   map.draw({ pins: [{ latitude: 19.08, longitude: 72.9, title: 'Harbour Hotel' }] });
 */
export class MapView extends Widget {
  private readonly mapElement = h('div', { class: 'map-ground' });
  private readonly note = h('div', { class: 'map-note', role: 'status', hidden: true });
  private content: MapContent = { pins: [] };
  private map: LeafletMap | undefined;
  private layers: Layer[] = [];
  /** Positions that the view was last fitted to. It moves again only when the content has other ones. */
  private shownPositions = '';
  private hasView = false;
  /** Index of the pin whose popup is open. It opens again when the same pins are drawn anew. */
  private openIndex = -1;
  private drawnPins: Pin[] | undefined;

  constructor(private readonly settings: MapSettings) {
    super(h('div', { class: 'map-view', role: 'region', 'aria-label': settings.title }));
    this.mapElement.inert = Boolean(settings.isStill);
    // The library focuses a map that is pressed. If the page scrolled to it, the press would miss its pin.
    this.mapElement.focus = () => HTMLElement.prototype.focus.call(this.mapElement, { preventScroll: true });
    this.element.append(this.mapElement, this.note);
    const size = new ResizeObserver(() => this.refit());
    size.observe(this.element);
    this.onDispose(() => {
      size.disconnect();
      this.map?.remove();
      this.map = undefined;
    });
    void this.load();
  }

  /** Replaces all pins and lines. The view moves if the new ones are at other positions. */
  draw(content: MapContent): void {
    this.content = content;
    this.update();
  }

  private async load(): Promise<void> {
    this.note.hidden = true;
    try {
      library ??= await import('./library.ts');
    } catch (error) {
      writeLog(`The map's code has not arrived: ${messageOf(error)}`);
      return this.showFailure(() => void this.load());
    }
    this.refit();
  }

  /** Shows over the map that it cannot be loaded, with a button that tries again. */
  private showFailure(again: () => void): void {
    const button = h('button', { type: 'button', onclick: again }, 'Try again');
    this.note.replaceChildren('The map cannot be loaded now.', ...(this.settings.isStill ? [] : [button]));
    this.note.hidden = false;
  }

  private createMap(leaflet: typeof import('./library.ts')): LeafletMap {
    const { isStill, onPress } = this.settings;
    const isMovable = !isStill;
    const map = leaflet.map(this.mapElement, {
      zoomControl: isMovable,
      dragging: isMovable,
      scrollWheelZoom: isMovable,
      doubleClickZoom: isMovable,
      touchZoom: isMovable,
      boxZoom: isMovable,
      keyboard: isMovable,
      fadeAnimation: false,
    });
    map.attributionControl.setPrefix(false);
    const tiles = leaflet.tileLayer(mapService.addressOf('tiles'), {
      maxZoom: 19,
      attribution: mapService.addressOf('credits').replace(/[<>&]/g, ''),
    });
    tiles.on('tileerror', () => this.showFailure(() => tiles.redraw()));
    tiles.on('tileload', () => (this.note.hidden = true));
    tiles.addTo(map);
    if (onPress) map.on('click', ({ latlng }) => onPress(this.positionOf(latlng)));
    return map;
  }

  private positionOf(at: { wrap(): { lat: number; lng: number } }): Position {
    const { lat, lng } = at.wrap();
    return { latitude: round(lat), longitude: round(lng) };
  }

  private update(): void {
    if (!this.map || !library) return;
    const { pins, extraPins = [], line = [] } = this.content;
    const focusedIndex = this.layers.findIndex((layer) => (layer as Marker).getElement?.() === document.activeElement);
    const { openIndex } = this;
    for (const layer of this.layers.splice(0)) layer.remove();
    this.fitView();
    this.layers = [...pins, ...extraPins].map((pin) => this.drawPin(pin, library!).addTo(this.map!));
    (this.layers[focusedIndex] as Marker | undefined)?.getElement()?.focus({ preventScroll: true });
    if (line.length > 1)
      this.layers.push(
        library.polyline(line.map(tupleOf), { className: 'map-line', interactive: false }).addTo(this.map),
      );
    this.openIndex = -1;
    if (pins === (this.drawnPins ?? pins)) this.layers[openIndex]?.fire('click');
    this.drawnPins = pins;
  }

  /** Moves the view to the positions of the content, unless it has been there already. */
  private fitView(): void {
    const { pins, line = [], centre = this.hasView ? undefined : defaultCentre, maxZoom = 17 } = this.content;
    const positions = [...pins, ...line].map(tupleOf);
    if (!positions.length && centre) positions.push(tupleOf(centre));
    const key = positions.join(' ');
    if (!positions.length || key === this.shownPositions) return;
    this.shownPositions = key;
    const bounds = library!.latLngBounds(positions);
    // The view stays as the user has moved it if it shows the place already.
    const isUserView = !this.settings.isStill && this.hasView;
    if (isUserView && positions.length === 1 && this.map!.getBounds().contains(bounds)) return;
    this.hasView = true;
    this.map!.fitBounds(bounds, { padding: [32, 40], maxZoom, animate: false });
  }

  /**
   * Fits the map to its element. The map is made when the element first has a size: a closed group or popup has none.
   */
  refit(): void {
    if (!library || this.disposed || !this.element.offsetWidth) return;
    if (this.map) this.map.invalidateSize({ animate: false });
    else {
      this.map = this.createMap(library);
      this.update();
    }
  }

  private drawPin(pin: Pin, leaflet: typeof import('./library.ts')): Marker {
    const { title, symbol = '', colour = '', onMove, createPopupContent } = pin;
    const html = h('span', { class: 'map-pin', style: colour && `--pin: ${colour}` }, h('b', {}, symbol || '•'));
    const marker = leaflet.marker(tupleOf(pin), {
      icon: leaflet.divIcon({ html, className: 'map-marker', iconSize: [44, 44], iconAnchor: [22, 40] }),
      title,
      alt: title,
      draggable: Boolean(onMove),
      autoPan: true,
      // At the same place, a pin that can be pressed lies above one that cannot.
      zIndexOffset: onMove || createPopupContent ? 0 : -1000,
      interactive: Boolean(onMove ?? createPopupContent),
      keyboard: Boolean(onMove ?? createPopupContent),
    });
    marker.on('add', () => marker.getElement()!.setAttribute('aria-label', title));
    if (onMove) {
      marker.on('dragend', () => onMove(this.positionOf(marker.getLatLng())));
      marker.on('add', () =>
        marker.getElement()!.addEventListener('keydown', (event) => this.onKey(event, marker, onMove)),
      );
    }
    if (createPopupContent)
      marker
        .on('click', () => {
          this.openIndex = this.layers.indexOf(marker);
          void this.openPopup(marker, createPopupContent);
        })
        .on('keypress', ({ originalEvent }) => originalEvent.key === 'Enter' && marker.fire('click'))
        .on('keydown', ({ originalEvent }) => originalEvent.key === 'Escape' && marker.closePopup())
        .on('popupclose', () => (this.openIndex = -1));
    return marker;
  }

  /** Moves a pin with the arrow keys. `onMove` is called when the key is released. */
  private onKey(event: KeyboardEvent, marker: Marker, onMove: (to: Position) => void): void {
    const direction = arrowDirections[event.key];
    if (!direction) return;
    event.preventDefault();
    event.stopPropagation();
    const map = this.map!;
    const step = event.shiftKey ? 40 : 8;
    const at = map.latLngToContainerPoint(marker.getLatLng()).add([direction[0] * step, direction[1] * step]);
    marker.setLatLng(map.containerPointToLatLng(at));
    map.panInside(marker.getLatLng(), { padding: [40, 48] });
    if (event.repeat) return;
    marker.getElement()!.addEventListener('keyup', () => onMove(this.positionOf(marker.getLatLng())), { once: true });
  }

  private async openPopup(marker: Marker, createContent: () => HTMLElement | Promise<HTMLElement>): Promise<void> {
    const content = await createContent();
    if (!this.map || !marker.getElement()?.isConnected) return;
    // Pixels at the left that the zoom buttons need.
    const left = 56;
    const maxWidth = Math.min(350, this.map.getSize().x - left - 48);
    const popup = marker
      .unbindPopup()
      .bindPopup(content, { minWidth: 160, maxWidth, offset: [0, -32], autoPanPaddingTopLeft: [left, 8] })
      .openPopup()
      .getPopup()!;
    // A part of the text may arrive later, such as an address. The whole popup stays in view.
    const size = new ResizeObserver(() => requestAnimationFrame(() => popup.isOpen() && popup.update()));
    size.observe(content);
    marker.once('popupclose', () => size.disconnect());
  }

  /**
   * Opens the popup of a pin, as if it had been pressed. While the map still loads, the popup opens once it is there.
   */
  press(index: number): void {
    if (this.map) this.layers[index]?.fire('click');
    else this.openIndex = index;
  }
}
