import { Injectable } from '@angular/core';
import {
  placesPath,
  type PlaceList,
  type PlaceOwner,
  type PlaceTimeEntity,
  type SavedPlace,
} from '../../../contract/index.ts';
import { askForChange, askForJson, unreadable } from '../../core/server.ts';
import { readGeofenceAnswer, readGeofenceList } from './answers.ts';
import { dropGeofence } from './geofences.ts';

/** Asks the suite for the user's places, and changes them there. Its errors have words for the user. */
@Injectable({ providedIn: 'root' })
export class PlaceTimeEntityService {
  /** Ids of the places that the server had when it was last asked. */
  private knownIds = new Set<string | undefined>();

  async getPTEData(): Promise<{ places: PlaceTimeEntity[]; userRights: string }> {
    const answer = await askForJson<PlaceList>({ servlet: `${placesPath}/getPTEData` });
    const places = readGeofenceList(answer);
    this.knownIds = new Set(places.map(({ pteId }) => pteId));
    return { places, userRights: answer.userRights ?? '' };
  }

  /** New places that the server has taken although its answer got lost, by their references. */
  private readonly arrived = new Map<string, PlaceTimeEntity>();

  /** Saves a place, and resolves to the server's version. The same reference counts once. */
  async savePTEData(place: PlaceTimeEntity, reference: string): Promise<PlaceTimeEntity> {
    const json = { ...place, getPTEData: true, entitySource: undefined };
    // An earlier place with the same position and name is not the new one.
    const earlierIds = this.knownIds;
    const isArrived = ({ pteId, geoPos, descr, entityCode }: PlaceTimeEntity) =>
      !earlierIds.has(pteId) && geoPos === place.geoPos && descr === place.descr && entityCode === place.entityCode;
    // Saved twice, a changed place stays the same. A new one would be there twice.
    const look = async () => {
      const found = (await this.getPTEData()).places.find(isArrived);
      if (found) this.arrived.set(reference, found);
      return found !== undefined;
    };
    const question = { servlet: `${placesPath}/savePTEData`, json, reference };
    const { answer } = await askForChange<SavedPlace>(question, place.pteId ? 'repeat' : look);
    return this.arrived.get(reference) ?? readGeofenceAnswer(answer as SavedPlace);
  }

  /** Deletes a saved place and answers with those that remain. */
  async deletePTEData(pteId: string): Promise<PlaceTimeEntity[]> {
    const servlet = `${placesPath}/deletePTEData/${encodeURIComponent(pteId)}`;
    const places = readGeofenceList(await askForJson<PlaceList>({ servlet, method: 'DELETE', isRepeatable: true }));
    dropGeofence(pteId);
    return places;
  }

  async getUserInfo(): Promise<PlaceOwner> {
    const answer = await askForJson<PlaceOwner | null>({ servlet: `${placesPath}/getUserInfo` });
    if (!answer?.result?.UserInfo) throw unreadable();
    return answer;
  }
}
