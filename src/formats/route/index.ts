/*
 * Draws a stored route on a map with numbered pins and, unless the field is read-only, lets a
 * popup replace it. A new value, from outside or from the popup, becomes the current one and is
 * drawn at once with straight lines between its places. If the way by road and its length arrive
 * later, they replace that first drawing.
 */
import { readRoute } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import { defaultCentre } from '../../media/index.ts';
import { sheets } from '../../styles/index.ts';
import type { Format, FormatField, FormatView } from '../../widgets/index.ts';
import { MapFace } from '../places/index.ts';
import { findDistances, positionsOf, distanceText } from './distances.ts';
import { pinsOf, RoutePopup } from './popup.ts';

export { positionsOf } from './distances.ts';
export { Route } from './model.ts';
export { editablePinsOf, pinsOf, setFoundOnMap } from './popup.ts';

/** A field that shows a route through several places on a map, with its length. */
export class RouteMap extends Widget implements FormatView {
  private readonly face: MapFace;
  private readonly note = h('p', { class: 'placeNote' });
  private value = '';

  constructor(private readonly field: FormatField) {
    const { label, readOnly } = field;
    const face = new MapFace(label, readOnly ? undefined : () => this.open());
    super(h('div', { class: 'bipolarMapContainer wideFormat' }, face.element));
    this.face = face;
    this.element.append(this.note);
    this.onDispose(() => face.dispose());
  }

  private open(): void {
    const setRoute = (route: string) => {
      this.show(route);
      this.field.change(route);
    };
    new RoutePopup(this.field, this.value, setRoute).show();
  }

  show(value: string): void {
    this.value = value;
    void this.draw();
  }

  private async draw(): Promise<void> {
    const { value } = this;
    const points = readRoute(value);
    const pins = pinsOf(points);
    // An editable field keeps its map even without places, because the map face holds the callback
    // that opens the popup.
    this.face.element.hidden = this.field.readOnly && !points.length;
    this.face.draw({ pins, line: positionsOf(points), centre: defaultCentre, maxZoom: 15 });
    this.note.textContent = points.length ? `${points.length} places` : 'No places yet';
    const { line, metres } = await findDistances(points);
    // A slow answer for an earlier value must not draw over a newer one. Without lengths, as with
    // fewer than two places or a failed request, the straight lines and the plain count stay.
    if (value !== this.value || !metres.length) return;
    this.face.draw({ pins, line, maxZoom: 15 });
    // There is one length for each step between places: 400 and 350 give "3 places, 750 m".
    const length = metres.reduce((sum, part) => sum + part, 0);
    this.note.textContent = `${points.length} places, ${distanceText(length)}`;
  }
}

/** Loads the route format, with the style sheet that has the symbols of its places. */
export async function loadRouteMap(): Promise<Format> {
  await sheets.FieldWorkSheet.ensureInjected();
  return (field) => new RouteMap(field);
}
