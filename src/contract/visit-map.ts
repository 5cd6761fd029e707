import { xmlElement } from '../base/index.ts';
import { readMapAnswer, readPosition, type Position } from './maps.ts';

/**
 * The map of a day's visits, for a calendar of type M: `CalendarMapServlet`, with the calendar's name as `obj_name` and
 * `provider_type=MAP`. Settled: `GET_DATA` with `date`, in the application's form, and `USER_ARG` gives the map's data,
 * or "false" where there are none; `GET_XSL` the style sheet (XSLT 1.0) that makes a visit's details of its XML.
 */
export const visitMapServlet = 'CalendarMapServlet';

/** A visit as the server describes it for the map. Parts that it does not know are missing, or null. */
interface VisitMarker {
  /** "19.079528,72.896269" */
  geo_position?: string;
  /** "yes": the address of the place is among the details. */
  disp_locality?: string;
  /** "pinColor" and the sign in the pin. */
  marker_color?: string;
  details?: Record<string, { markerInfoXml?: string }>;
}

export interface VisitMapData {
  /** In the order of the visits. Some servers write lists as objects with the keys "0", "1" and so on. */
  VISIT_INFO?: Record<string, VisitMarker> | VisitMarker[];
  /** Last positions of people. */
  LAST_GEO_POS_INFO?: Record<string, { last_geo_pos?: string }> | { last_geo_pos?: string }[];
}

export interface ShownVisit {
  /** Null for a visit whose position is not known. */
  position: Position | null;
  symbol: string;
  hasLocality: boolean;
  /** Fragments of XML. */
  details: string;
}

export interface VisitMap {
  visits: ShownVisit[];
  lastSeen: Position[];
}

export function readVisitMap(text: string): VisitMap {
  const isEmpty = ['', 'false'].includes(text.trim());
  const { VISIT_INFO, LAST_GEO_POS_INFO }: VisitMapData = isEmpty ? {} : readMapAnswer<VisitMapData>(text);
  return {
    visits: Object.values(VISIT_INFO ?? {}).map(({ geo_position, disp_locality, marker_color, details }) => ({
      position: readPosition(geo_position ?? ''),
      symbol: (marker_color ?? '').replace('pinColor', ''),
      hasLocality: disp_locality === 'yes',
      details: Object.values(details ?? {})
        .map(({ markerInfoXml }) => markerInfoXml ?? '')
        .join(''),
    })),
    lastSeen: Object.values(LAST_GEO_POS_INFO ?? {}).flatMap(
      ({ last_geo_pos }) => readPosition(last_geo_pos ?? '') ?? [],
    ),
  };
}

/** Writes a visit as the XML that the style sheet reads. */
export function writeVisitXml({ details }: ShownVisit, address: string): string {
  const value = { xml: xmlElement('label', {}, 'Visited Locality : ') + xmlElement('value', {}, address) };
  return `<Root>${details}${address && xmlElement('visit_location', {}, value)}</Root>`;
}
