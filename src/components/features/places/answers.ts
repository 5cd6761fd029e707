import { messageOf, writeLog } from '../../../base/index.ts';
import { placesPath, type PlaceList, type PlaceTimeEntity, type SavedPlace } from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { unreadable } from '../../core/server.ts';
import { keepGeofences } from './geofences.ts';

/** Reads a date of the server, which writes them in UTC: "2026-12-31 14:05:00". */
function readDate(text: string): Date {
  const blank = text.lastIndexOf(' ');
  return new Date(blank < 0 ? text : `${text.slice(0, blank)}T${text.slice(blank + 1)}Z`);
}

/** Returns the address of the look-up that offers owners for a place, by the type of owner. */
export const entitySourceOf = (entityType: string): string =>
  `${page.getQVHostURL()}/tarvex/${placesPath}/getEntityData/${entityType}`;

/** Makes a place of a JSON record, whose dates are texts. */
export const placeOf = (record: PlaceTimeEntity): PlaceTimeEntity => ({
  ...record,
  addDate: readDate(String(record.addDate ?? '')),
  chgDate: readDate(String(record.chgDate ?? '')),
  descr: String(record.descr ?? '').trim(),
  // Older versions wrote this word where a picture could not be loaded.
  imgUrl: record.imgUrl === 'ERROR' ? '' : record.imgUrl,
  entitySource: entitySourceOf(record.entityType),
});

function readPlace(text: string): PlaceTimeEntity {
  const record = JSON.parse(text) as PlaceTimeEntity | null;
  if (!record?.pteId || typeof record.geoPos !== 'string') throw new Error('This is not a place.');
  return placeOf({ ...record, pteId: String(record.pteId) });
}

/**
 * Reads a list of places, which the suite calls PTEs (place-time entities). One that cannot be read is left out, and
 * logged. Throws if that is so for all of them.
 */
export function mapPTEs(answer: PlaceList | null): PlaceTimeEntity[] {
  const status = answer?.status;
  if (status === 'error') throw new Error('Session timeout...');
  if (!status || typeof status !== 'object') throw unreadable();
  const texts = Object.values(status);
  const places = texts.flatMap((text) => {
    try {
      return [readPlace(text)];
    } catch (error) {
      writeLog(`Exception in mapPTEs: ${messageOf(error)}`);
      return [];
    }
  });
  if (texts.length && !places.length) throw unreadable();
  return places;
}

/** Reads the answer to a save: the place as the server has it. The area around it goes to the phone. */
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

/** Reads a list of places. The areas around them go to the phone. */
export function readGeofenceList(answer: PlaceList): PlaceTimeEntity[] {
  const places = mapPTEs(answer);
  void keepGeofences(answer.geofence);
  return places;
}
