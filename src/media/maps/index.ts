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
  sign?: string;
  colour?: string;
  /** Called when the user has moved the pin, by finger or with the arrow keys. Without it the pin cannot be moved. */
  moved?(to: Position): void;
  /** Returns the content of the popup that a press on the pin opens. */
  tell?(): HTMLElement | Promise<HTMLElement>;
}

export interface MapContent {
  pins: Pin[];
  /** Further pins, which the view does not follow. */
  beside?: Pin[];
  /** Positions that a line joins in this order. */
  line?: Position[];
  /** Centre of a map without pins; without it the map stays where it is. */
  centre?: Position;
  /** Closest zoom level that the map chooses by itself. */
  closest?: number;
}

export interface MapSettings {
  /** Title of the map, for screen readers. */
  title: string;
  /** Makes the map a still picture, which the user cannot move. */
  isStill?: boolean;
  /** Called when the user presses the map beside the pins. */
  pressed?(at: Position): void;
}

/** Centre of a map that has nothing to show. */
export const defaultCentre: Position = { latitude: 19.079528, longitude: 72.89626900000007 };

const tupleOf = ({ latitude, longitude }: Position): LatLngTuple => [latitude, longitude];
/** Rounds to six decimals, which is exact to a hand's breadth. */
const round = (degrees: number) => Math.round(degrees * 1e6) / 1e6;
const arrows: Record<string, [right: number, down: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

let library: typeof import('./library.ts') | undefined;

/**
 * A map as large as its element. The library loads with the first one. Where that fails, or no picture arrives, the map
 * says so and offers to try again.
 *
 *   const map = new MapView({ title: 'Customers' });
 *   map.draw({ pins: [{ latitude: 19.08, longitude: 72.9, title: 'Harbour Hotel' }] });
 */
export class MapView extends Widget {
  private readonly ground = h('div', { class: 'map-ground' });
  private readonly note = h('div', { class: 'map-note', role: 'status', hidden: true });
  private content: MapContent = { pins: [] };
  private map: LeafletMap | undefined;
  private layers: Layer[] = [];
  /** Positions that the view was last fitted to. It moves again only when the content has other ones. */
  private shown = '';
  private isPlaced = false;
  /** Index of the pin whose popup is open. It opens again when the same pins are drawn anew. */
  private open = -1;
  private drawn: Pin[] | undefined;

  constructor(private readonly settings: MapSettings) {
    super(h('div', { class: 'map-view', role: 'region', 'aria-label': settings.title }));
    this.ground.inert = Boolean(settings.isStill);
    this.element.append(this.ground, this.note);
    const size = new ResizeObserver(() => this.refit());
    size.observe(this.element);
    this.onDispose(() => {
      size.disconnect();
      this.map?.remove();
      this.map = undefined;
    });
    void this.load();
  }

  /** Draws these pins and lines in place of those before. The view follows when they are elsewhere. */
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
      return this.tell(() => void this.load());
    }
    this.refit();
  }

  /** Shows over the map that it cannot be loaded, with a button that tries again. */
  private tell(again: () => void): void {
    const button = h('button', { type: 'button', onclick: again }, 'Try again');
    this.note.replaceChildren('The map cannot be loaded now.', ...(this.settings.isStill ? [] : [button]));
    this.note.hidden = false;
  }

  private start(leaflet: typeof import('./library.ts')): LeafletMap {
    const { isStill, pressed } = this.settings;
    const moves = !isStill;
    const map = leaflet.map(this.ground, {
      zoomControl: moves,
      dragging: moves,
      scrollWheelZoom: moves,
      doubleClickZoom: moves,
      touchZoom: moves,
      boxZoom: moves,
      keyboard: moves,
      fadeAnimation: false,
    });
    map.attributionControl.setPrefix(false);
    const tiles = leaflet.tileLayer(mapService.addressOf('tiles'), {
      maxZoom: 19,
      attribution: mapService.addressOf('credits').replace(/[<>&]/g, ''),
    });
    tiles.on('tileerror', () => this.tell(() => tiles.redraw()));
    tiles.on('tileload', () => (this.note.hidden = true));
    tiles.addTo(map);
    if (pressed) map.on('click', ({ latlng }) => pressed(this.positionOf(latlng)));
    return map;
  }

  private positionOf(at: { wrap(): { lat: number; lng: number } }): Position {
    const { lat, lng } = at.wrap();
    return { latitude: round(lat), longitude: round(lng) };
  }

  private update(): void {
    if (!this.map || !library) return;
    const { pins, beside = [], line = [] } = this.content;
    const hadFocus = this.layers.findIndex((layer) => (layer as Marker).getElement?.() === document.activeElement);
    const { open } = this;
    for (const layer of this.layers.splice(0)) layer.remove();
    this.follow();
    this.layers = [...pins, ...beside].map((pin) => this.drawPin(pin, library!).addTo(this.map!));
    (this.layers[hadFocus] as Marker | undefined)?.getElement()?.focus({ preventScroll: true });
    if (line.length > 1)
      this.layers.push(
        library.polyline(line.map(tupleOf), { className: 'map-line', interactive: false }).addTo(this.map),
      );
    this.open = -1;
    if (pins === (this.drawn ?? pins)) this.layers[open]?.fire('click');
    this.drawn = pins;
  }

  private follow(): void {
    const { pins, line = [], centre = this.isPlaced ? undefined : defaultCentre, closest = 17 } = this.content;
    const all = [...pins, ...line].map(tupleOf);
    if (!all.length && centre) all.push(tupleOf(centre));
    const wanted = all.join(' ');
    if (!all.length || wanted === this.shown) return;
    this.shown = wanted;
    const bounds = library!.latLngBounds(all);
    // The view stays as the user has moved it if it shows the place already.
    const moves = !this.settings.isStill && this.isPlaced;
    if (moves && all.length === 1 && this.map!.getBounds().contains(bounds)) return;
    this.isPlaced = true;
    this.map!.fitBounds(bounds, { padding: [32, 40], maxZoom: closest, animate: false });
  }

  /** Fits the map to its element. It begins when that is first seen: a closed group or popup has no size. */
  refit(): void {
    if (!library || this.disposed || !this.element.offsetWidth) return;
    if (this.map) this.map.invalidateSize({ animate: false });
    else {
      this.map = this.start(library);
      this.update();
    }
  }

  private drawPin(pin: Pin, leaflet: typeof import('./library.ts')): Marker {
    const { title, sign = '', colour = '', moved, tell } = pin;
    const html = h('span', { class: 'map-pin', style: colour && `--pin: ${colour}` }, h('b', {}, sign || '•'));
    const marker = leaflet.marker(tupleOf(pin), {
      icon: leaflet.divIcon({ html, className: 'map-marker', iconSize: [44, 44], iconAnchor: [22, 40] }),
      title,
      alt: title,
      draggable: Boolean(moved),
      autoPan: true,
      // At the same place, a pin that can be pressed lies above one that cannot.
      zIndexOffset: moved || tell ? 0 : -1000,
      interactive: Boolean(moved ?? tell),
      keyboard: Boolean(moved ?? tell),
    });
    marker.on('add', () => marker.getElement()!.setAttribute('aria-label', title));
    if (moved) {
      marker.on('dragend', () => moved(this.positionOf(marker.getLatLng())));
      marker.on('add', () =>
        marker.getElement()!.addEventListener('keydown', (event) => this.onKey(event, marker, moved)),
      );
    }
    if (tell)
      marker
        .on('click', () => {
          this.open = this.layers.indexOf(marker);
          void this.showTold(marker, tell);
        })
        .on('keypress', ({ originalEvent }) => originalEvent.key === 'Enter' && marker.fire('click'))
        .on('keydown', ({ originalEvent }) => originalEvent.key === 'Escape' && marker.closePopup())
        .on('popupclose', () => (this.open = -1));
    return marker;
  }

  /** The arrow keys carry a pin; it is put down when they are let go. */
  private onKey(event: KeyboardEvent, marker: Marker, moved: (to: Position) => void): void {
    const way = arrows[event.key];
    if (!way) return;
    event.preventDefault();
    event.stopPropagation();
    const map = this.map!;
    const step = event.shiftKey ? 40 : 8;
    const at = map.latLngToContainerPoint(marker.getLatLng()).add([way[0] * step, way[1] * step]);
    marker.setLatLng(map.containerPointToLatLng(at));
    map.panInside(marker.getLatLng(), { padding: [40, 48] });
    if (event.repeat) return;
    marker.getElement()!.addEventListener('keyup', () => moved(this.positionOf(marker.getLatLng())), { once: true });
  }

  private async showTold(marker: Marker, tell: () => HTMLElement | Promise<HTMLElement>): Promise<void> {
    const told = await tell();
    if (!this.map || !marker.getElement()?.isConnected) return;
    // Room for the buttons at the left
    const left = 56;
    const maxWidth = Math.min(350, this.map.getSize().x - left - 48);
    const popup = marker
      .unbindPopup()
      .bindPopup(told, { minWidth: 160, maxWidth, offset: [0, -32], autoPanPaddingTopLeft: [left, 8] })
      .openPopup()
      .getPopup()!;
    // A part of the text may arrive later, such as an address. The whole popup stays in view.
    const size = new ResizeObserver(() => requestAnimationFrame(() => popup.isOpen() && popup.update()));
    size.observe(told);
    marker.once('popupclose', () => size.disconnect());
  }

  /**
   * Opens the popup of a pin, as if it had been pressed. While the map still loads, the popup opens once it is there.
   */
  press(index: number): void {
    if (this.map) this.layers[index]?.fire('click');
    else this.open = index;
  }
}
