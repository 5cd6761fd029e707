import { signal } from '@angular/core';
import { getRandomNumber } from '../../../base/index.ts';
import { readPosition, type PlaceTimeEntity, type Position } from '../../../contract/index.ts';

/** A changed place as the device keeps it until the server has it. */
export interface PlaceWork {
  entry: PlaceTimeEntity;
  reference: string;
}

/** A place of the list, with the user's changes. */
export class EditedPlace {
  readonly entry;
  readonly isChanged;
  /** Reference of the next save. It stays until the server has accepted the save. */
  private reference: string;

  /** A place of the server, or a changed one that was kept with its reference. `saved` is what the server has of it. */
  constructor(
    entry: PlaceTimeEntity,
    reference?: string,
    private saved = entry,
  ) {
    this.entry = signal(entry);
    this.isChanged = signal(reference !== undefined);
    this.reference = reference ?? String(getRandomNumber());
  }

  /** The changed place as the device keeps it. */
  get work(): PlaceWork {
    return { entry: this.entry(), reference: this.reference };
  }

  get isNew(): boolean {
    return !this.entry().pteId;
  }
  change(values: Partial<PlaceTimeEntity>): void {
    this.entry.update((entry) => ({ ...entry, ...values }));
    this.isChanged.set(true);
  }

  /** Brings back what the server has. */
  discard(): void {
    this.entry.set(this.saved);
    this.isChanged.set(false);
  }

  /**
   * Saves the place by `save`, which resolves to the server's version. Changes made meanwhile stay, and are not saved
   * yet.
   */
  async save(save: (entry: PlaceTimeEntity, reference: string) => Promise<PlaceTimeEntity>): Promise<void> {
    const sent = this.entry();
    const saved = (this.saved = await save(sent, this.reference));
    this.reference = String(getRandomNumber());
    if (this.entry() !== sent) return this.change({ pteId: saved.pteId });
    this.entry.set(saved);
    this.isChanged.set(false);
  }
}

/** Null for "0,0": the place has no position yet. */
export function positionOf({ geoPos }: PlaceTimeEntity): Position | null {
  const position = readPosition(geoPos);
  return position && (position.latitude || position.longitude) ? position : null;
}

/** A place on the map. */
export interface PlaceMarker {
  lat: number;
  lng: number;
  /** Name of the place. Its first letter stands in the marker. */
  label: string;
  /** True for a new place: its window offers to save it. */
  isInfoWindowOpen: boolean;
  /** The place that the marker stands for. */
  extraJSON: EditedPlace;
}

/** Markers of all places that have a position. */
export const parsePTEArray = (places: readonly EditedPlace[]): PlaceMarker[] =>
  places.flatMap((place) => {
    const entry = place.entry();
    const position = positionOf(entry);
    if (!position) return [];
    const label = `${entry.locationType} ${entry.descr || entry.entityDescr}`.trim();
    const { latitude: lat, longitude: lng } = position;
    return [{ lat, lng, label, isInfoWindowOpen: place.isNew, extraJSON: place }];
  });
