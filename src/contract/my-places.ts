/**
 * Places that a user keeps: his own ones and those of a record. Settled: the suite answers below `placesPath`.
 *
 * | path | answers |
 * | --- | --- |
 * | `getPTEData` | `PlaceList` |
 * | `savePTEData` (POST, a `PlaceTimeEntity` as JSON) | `SavedPlace` |
 * | `deletePTEData/ID` (DELETE) | `PlaceList` without that place |
 * | `getUserInfo` | `PlaceOwner` |
 * | `getEntityData/C` | rows of a look-up, with the columns of `entityColumns` |
 */
export const placesPath = 'rest/placeTimeEntity';

/** "H" belongs to the user himself, "C" to a record. */
export type EntityType = 'H' | 'C';

/** A place and its owner. */
export interface PlaceTimeEntity {
  /** Empty until the server has it. */
  pteId?: string;
  /** "19.079528,72.896269"; "0,0" while there is none. */
  geoPos: string;
  entityType: EntityType;
  /** The same letter once more. The map shows it before the name of the place. */
  locationType: EntityType;
  /** Code and name of the user or record that it belongs to. */
  entityCode: string;
  entityDescr: string;
  descr: string;
  /** Path of the owner's picture. */
  imgUrl: string;
  /** Users and devices of the first and of the last change. */
  addUser: string;
  addTerm: string;
  chgUser: string;
  chgTerm: string;
  userId: string;
  addDate: Date;
  chgDate: Date;
  /** "Y" for a new place. */
  recStat: string;
  /** True in each place that the app sends. */
  getPTEData?: boolean;
  /** Address of the look-up for its type. */
  entitySource?: string;
  /** Visiting hours, for a doctor's place. */
  fromTime?: Date;
  toTime?: Date;
}

/** The word that the suite answers when the session has ended. */
type SessionEnded = 'error';

export interface PlaceList {
  /** Each place as JSON, by any key. Its dates are written "2026-12-31 14:05:00", in UTC. */
  status: Record<string, string> | SessionEnded;
  /** Letters of what the user may do; "E" and "*" let him change saved places. */
  userRights?: string;
  geofence?: GeofenceRecord[];
}
export interface SavedPlace {
  /** The place as JSON. */
  status: string;
  geofence?: GeofenceRecord[];
}

/** An area that the phone watches. It notifies the user when he comes near. */
export interface GeofenceRecord {
  XMLData: { imgURL: string; [name: string]: unknown };
  [name: string]: unknown;
}

export interface PlaceOwner {
  result: { UserInfo: { entityCode: string; empName: string } };
}

/** Columns and texts with which the look-up shows records. */
export const entityColumns = {
  suggestMetadata: '<strg_name>  (<locality_descr>)',
  valueFields: 'strg_code',
  chipMetadata: '<strg_name>',
};

/** Stands in the audit fields of a new place until the server has filled them. */
const auditCode = 'SYSTEM';

/** Returns a new place without a position. */
export const createPlace = (now = new Date()): PlaceTimeEntity => ({
  geoPos: '0,0',
  entityType: 'C',
  locationType: 'C',
  entityCode: '',
  entityDescr: '',
  descr: '',
  imgUrl: '',
  addUser: auditCode,
  addTerm: auditCode,
  chgUser: auditCode,
  chgTerm: auditCode,
  userId: auditCode,
  addDate: now,
  chgDate: now,
  recStat: 'Y',
  getPTEData: true,
});
