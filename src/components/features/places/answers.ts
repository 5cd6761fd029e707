import { messageOf, writeLog } from '../../../base/index.ts';
import { placesPath, type PlaceList, type PlaceTimeEntity, type SavedPlace } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { unreadable } from '../../core/server.ts';
import { keepGeofences } from './geofences.ts';

/** "2026-12-31 14:05:00" is in UTC. */
function readDate(text: string): Date {
  const blank = text.lastIndexOf(' ');
  return new Date(blank < 0 ? text : `${text.slice(0, blank)}T${text.slice(blank + 1)}Z`);
}

export const entitySourceOf = (entityType: string): string =>
  `${page.getQVHostURL()}/tarvex/${placesPath}/getEntityData/${entityType}`;

function readPlace(text: string): PlaceTimeEntity {
  const place = JSON.parse(text) as PlaceTimeEntity;
  if (typeof place?.pteId !== 'string' || typeof place.geoPos !== 'string') throw new Error('This is no place.');
  return {
    ...place,
    addDate: readDate(String(place.addDate ?? '')),
    chgDate: readDate(String(place.chgDate ?? '')),
    descr: String(place.descr ?? '').trim(),
    // Older versions wrote this word where a picture could not be loaded.
    imgUrl: place.imgUrl === 'ERROR' ? '' : place.imgUrl,
    entitySource: entitySourceOf(place.entityType),
  };
}

/** Reads a list of places. One that cannot be read is left out, and logged. */
export function mapPTEs(answer: PlaceList | null): PlaceTimeEntity[] {
  const status = answer?.status;
  if (status === 'error') throw new Error('Session timeout...');
  if (!status || typeof status !== 'object') throw unreadable();
  return Object.values(status).flatMap((text) => {
    try {
      return [readPlace(text)];
    } catch (error) {
      writeLog(`Exception in mapPTEs: ${messageOf(error)}`);
      return [];
    }
  });
}

/** The place that was saved. Its area goes to the phone. */
export function readGeofenceAnswer(answer: SavedPlace | null): PlaceTimeEntity {
  let place: PlaceTimeEntity;
  try {
    place = readPlace(answer!.status);
  } catch {
    throw unreadable();
  }
  void keepGeofences(answer!.geofence);
  return place;
}

/** The places of a list. Their areas go to the phone. */
export function readGeofenceList(answer: PlaceList): PlaceTimeEntity[] {
  const places = mapPTEs(answer);
  void keepGeofences(answer.geofence);
  return places;
}
