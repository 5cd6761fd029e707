/*
 * Answers requests about saved places: listing, saving and deleting them, naming their owner, and
 * finding customers by a typed text. The places live in memory, in one array for each company and
 * user, which is filled with examples on first use. Listing, saving and deleting all get that
 * array from `placesOf`, and the last two change it in place, so a later list shows their effect.
 * Saving goes through `answerOnce`, so that a repeated request can recognise the place that it
 * added before.
 */
import {
  errorAnswer,
  placesPath,
  writeCoordinates,
  writePophelpAnswer,
  type GeofenceRecord,
  type PlaceList,
  type PlaceOwner,
  type PlaceTimeEntity,
  type SavedPlace,
} from '../../src/contract/index.ts';
import { headOf, matches, recordsOf, type Company, type User } from '../company/index.ts';
import { positionOf } from '../company/places.ts';
import { answerOnce } from '../once.ts';
import type { Conversation, Reply, SessionCall } from '../suite.ts';

/** A place as the database stores it, with dates as texts. */
type StoredPlace = Omit<PlaceTimeEntity, 'addDate' | 'chgDate'> & { pteId: string; addDate: string; chgDate: string };

/** Places by company, and then by user code. */
const placesByUser = new WeakMap<Company, Map<string, StoredPlace[]>>();

/**
 * Cuts the ISO text to whole seconds, in UTC: `2026-11-02T09:12:00.000Z` becomes `2026-11-02
 * 09:12:00`, the same form as the dates of the example places.
 */
const writeDate = (date: Date) => date.toISOString().slice(0, 19).replace('T', ' ');
const pictureOf = (object: string, value: string) =>
  `/tarvex/CustomMenuImageServlet?fldValue=${value}&objName=${object}`;

function createPlaces(company: Company, user: User): StoredPlace[] {
  const audit = { addUser: user.code, addTerm: 'PHONE', chgUser: user.code, chgTerm: 'PHONE', userId: user.code };
  /** A place of a customer ("C"), or of the user himself ("H"), who lives next to customer C1020. */
  const place = (pteId: string, entityType: 'H' | 'C', code: string, name: string, descr: string): StoredPlace => ({
    pteId,
    geoPos: writeCoordinates(positionOf(entityType === 'H' ? 'C1020' : code)),
    entityType,
    locationType: entityType,
    entityCode: code,
    entityDescr: name,
    descr,
    imgUrl: pictureOf(entityType === 'H' ? 'users' : 'customer', entityType === 'H' ? name : code),
    ...audit,
    addDate: '2026-11-02 09:12:00',
    chgDate: '2026-11-02 09:12:00',
    recStat: 'Y',
  });
  // The company must have a customer at each index used below, so at least four of them, as the
  // highest index is 3.
  const customerAt = (index: number) => headOf(recordsOf(company, 'customer')[index]!);
  const ofCustomer = (pteId: string, index: number, descr = '') => {
    const { cust_code = '', cust_name = '' } = customerAt(index);
    return place(pteId, 'C', cust_code, cust_name, descr || cust_name);
  };
  return [
    place('101', 'H', user.employeeCode, user.name, 'Home'),
    ofCustomer('102', 0),
    ofCustomer('103', 3, 'Back door of the kitchen'),
  ];
}

/**
 * Returns the stored array itself and not a copy, because saving and deleting splice it. The weak
 * map lets the lists disappear together with their company.
 */
function placesOf({ suite: { company }, session: { user } }: SessionCall): StoredPlace[] {
  const places = placesByUser.get(company) ?? new Map<string, StoredPlace[]>();
  placesByUser.set(company, places);
  if (!places.has(user.code)) places.set(user.code, createPlaces(company, user));
  return places.get(user.code)!;
}

/** Letters of a user's rights. Technicians may add places, but not change them. */
const rightsOf = ({ designation }: User) => (designation === 'Service Technician' ? 'AV' : '*');

const geofenceOf = ({ pteId, geoPos, descr, imgUrl }: StoredPlace): GeofenceRecord => ({
  id: pteId,
  geoPos,
  XMLData: { title: descr, imgURL: imgUrl },
});

const json = (value: unknown): Reply => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });

/**
 * Each place in `status` is a JSON text inside the JSON answer, keyed by its id, so a reader has
 * to parse twice, as `savedIdIn` does for a single place.
 */
const writeList = (call: SessionCall): Reply =>
  json({
    status: Object.fromEntries(placesOf(call).map((place) => [place.pteId, JSON.stringify(place)])),
    userRights: rightsOf(call.session.user),
    geofence: placesOf(call).map(geofenceOf),
  } satisfies PlaceList);

/** Id of the place in an earlier answer. */
const savedIdIn = (reply: Reply): string => {
  const { status } = JSON.parse((reply as { body: string }).body) as SavedPlace;
  return (JSON.parse(status) as StoredPlace).pteId;
};

function save(call: SessionCall): Reply {
  const entered = JSON.parse(call.body) as PlaceTimeEntity;
  const places = placesOf(call);
  const { code } = call.session.user;
  // Only an entry with an id is an edit. One without an id is a new place, which every user may
  // add.
  if (entered.pteId && rightsOf(call.session.user) !== '*')
    return errorAnswer({ id: 'RIGHTS', message: 'Not authorized to edit', description: entered.descr });
  return answerOnce(call, (before) => {
    // When a request without an id is repeated, the id comes from the first answer. The place is
    // then found and replaced instead of being added twice.
    const earlierId = before && savedIdIn(before);
    const storedPlace = places.find(({ pteId }) => pteId === (entered.pteId || earlierId));
    const now = writeDate(new Date());
    const audit = { chgUser: code, chgTerm: 'PHONE', userId: code, chgDate: now };
    const added = {
      addUser: storedPlace?.addUser ?? code,
      addTerm: storedPlace?.addTerm ?? 'PHONE',
      addDate: storedPlace?.addDate ?? now,
    };
    // The next id is one above the highest in the list: after 101, 102 and 103 comes 104. The
    // floor of 100 makes 101 the first id of an empty list, where the maximum would otherwise be
    // -Infinity.
    const pteId = storedPlace?.pteId ?? String(Math.max(100, ...places.map((place) => Number(place.pteId))) + 1);
    // The order of the spreads matters: the audit values and the id come after `entered`, so
    // whatever the client sent for them is overwritten, and the creation data of an existing place
    // survive an edit.
    const place: StoredPlace = { ...entered, ...audit, ...added, pteId };
    if (storedPlace) places.splice(places.indexOf(storedPlace), 1, place);
    else places.push(place);
    return json({ status: JSON.stringify(place), geofence: [geofenceOf(place)] } satisfies SavedPlace);
  });
}

const conversation = (path: string, answer: Conversation['answer']): Conversation => ({
  path: `${placesPath}/${path}`,
  answer,
});

export const conversations: Conversation[] = [
  conversation('getPTEData', writeList),
  conversation('savePTEData', save),
  conversation('deletePTEData/', (call) => {
    const places = placesOf(call);
    const index = places.findIndex(({ pteId }) => pteId === call.path.split('/').at(-1));
    // A missing place is no error: an earlier request has deleted it, but its answer was lost.
    if (index >= 0) places.splice(index, 1);
    return writeList(call);
  }),
  conversation('getUserInfo', ({ session: { user } }) =>
    json({ result: { UserInfo: { entityCode: user.employeeCode, empName: user.name } } } satisfies PlaceOwner),
  ),
  conversation('getEntityData/', ({ suite: { company }, get }) => {
    const found = recordsOf(company, 'customer')
      .map(headOf)
      .filter((values) => matches(values, get('text')));
    return writePophelpAnswer({
      rows: found.map(({ cust_code = '', cust_name = '', city = '' }) => ({
        strg_code: cust_code,
        strg_name: cust_name,
        locality_descr: city,
        image: pictureOf('customer', cust_code),
      })),
    });
  }),
];
