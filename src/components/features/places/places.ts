import {
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';
import { mdiAccount, mdiFormatListBulleted, mdiMapMarker, mdiPlus, mdiStore } from '@mdi/js';
import { filter, firstValueFrom } from 'rxjs';
import { messageOf, writeLog } from '../../../base/index.ts';
import {
  createPlace,
  entityColumns,
  writeCoordinates,
  type EntityType,
  type Place,
  type PlaceTimeEntity,
  type PluginConfig,
} from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { StoredWork } from '../../core/stored-work.ts';
import { MessageComponent } from '../../core/message.ts';
import type { PluginComponent } from '../../core/plugin-host.ts';
import { AlertDialogService } from '../../kit/alert-dialog.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { ExpansionRowComponent } from '../../kit/expansion-row.ts';
import { QVMapComponent, QVMarkerComponent } from '../../kit/map.ts';
import type { SuggestItem } from '../../kit/suggestions.ts';
import { entitySourceOf, placeOf } from './answers.ts';
import { EditedPlace, parsePTEArray, positionOf, type PlaceWork } from './edited-place.ts';
import { PlaceSearchComponent } from './place-search.ts';
import { PlaceTimeEntityService } from './place-service.ts';

/** Address of a user's photo. The server takes his name for the case that there is none. */
const photoOf = (entityCode: string, entityDescr: string): string =>
  `/tarvex/CustomMenuImageServlet?fldValue=${encodeURIComponent(entityCode)}&objName=users` +
  `&docAttachType=Profile%20Image&ALT_FLD_VALUE=%20${encodeURIComponent(entityDescr)}`;

/** The places of the signed-in user, as a list in which he changes them, and on a map. */
@Component({
  selector: 'place-time-entity',
  imports: [
    ExpansionRowComponent,
    IconComponent,
    MessageComponent,
    PlaceSearchComponent,
    QVAutosuggestComponent,
    QVMapComponent,
    QVMarkerComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './places.html',
  styleUrl: './places.css',
})
export class PlaceTimeEntityComponent implements PluginComponent {
  readonly pluginMetadata = input.required<PluginConfig>();
  readonly selected = output<unknown>();

  /** The places. The suite calls a place with its owner a "place-time entity", or PTE. */
  protected readonly ptes = signal<EditedPlace[]>([]);
  protected readonly mapMarkers = computed(() => parsePTEArray(this.ptes()));
  protected readonly mapFocusGeoPos = computed(() => this.mapMarkers().at(-1)?.extraJSON.entry().geoPos ?? '0,0');
  /** Index of the open place; -1 for none. */
  protected readonly openExpansionId = signal(-1);
  protected readonly isLoading = signal(true);
  /** The error message when the places cannot be loaded. */
  protected readonly errorMessage = signal('');
  /** True for the list, false for the map. */
  protected readonly view = signal(true);
  /**
   * Texts in the open form for which nothing has been chosen yet. The name is null until the user types one. They end
   * with the form.
   */
  protected readonly typed = linkedSignal<unknown, { name: string | null; address: string }>({
    source: () => [this.openExpansionId(), this.view()],
    computation: () => ({ name: null, address: '' }),
  });
  protected readonly unsaved = computed(() => this.ptes().filter(({ isChanged }) => isChanged()));

  protected readonly icons = {
    add: mdiPlus,
    list: mdiFormatListBulleted,
    map: mdiMapMarker,
    H: mdiAccount,
    C: mdiStore,
  };
  protected readonly entityTypes: { type: EntityType; text: string }[] = [
    { type: 'H', text: 'Personal' },
    { type: 'C', text: 'Business contact' },
  ];
  protected readonly displayMetadata = entityColumns;
  private userRights = '';
  private readonly storedWork = new StoredWork<PlaceWork[]>('place-time-entity');
  private readonly pteService = inject(PlaceTimeEntityService);
  private readonly dialogs = inject(AlertDialogService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  constructor() {
    // The component stays alive when its popup closes, and gets new metadata when it shows again. Changes may have been
    // saved or discarded elsewhere by then: those on the device count.
    effect(() => {
      this.pluginMetadata();
      untracked(() => void this.load(true));
    });
    effect(() => {
      const work = this.unsaved().map((place) => place.work);
      if (work.length) this.storedWork.keep(work);
      else void this.storedWork.drop();
    });
    inject(DestroyRef).onDestroy(() => this.storedWork.end());
  }

  isUnsaved = (): boolean => this.unsaved().length > 0;

  protected async load(isShownAgain = false): Promise<void> {
    this.errorMessage.set('');
    this.isLoading.set(true);
    try {
      const { places, userRights } = await this.pteService.getPTEData();
      this.userRights = userRights;
      const storedPlaces = (await this.storedWork.find()) ?? [];
      const edited = storedPlaces.map(({ entry, reference }) => {
        const savedPlace = places.find(({ pteId }) => pteId && pteId === entry.pteId);
        return new EditedPlace(placeOf(entry), reference, savedPlace);
      });
      this.show(places, this.isUnsaved() && !isShownAgain ? this.unsaved() : edited);
    } catch (error) {
      this.errorMessage.set(messageOf(error));
    }
    this.isLoading.set(false);
  }
  /** Shows the server's places with the changes that it does not have yet. */
  private show(entries: readonly PlaceTimeEntity[], edited: readonly EditedPlace[]): void {
    const findEdited = (id?: string) => edited.find((place) => id && place.entry().pteId === id);
    const saved = entries.map((entry) => findEdited(entry.pteId) ?? new EditedPlace(entry));
    this.closeAllExpansion();
    this.ptes.set([...saved, ...edited.filter(({ isNew }) => isNew)]);
  }

  /** Runs one change at a time. A failure leaves the places as they are. */
  private async whileLoading(work: () => Promise<void>): Promise<void> {
    if (this.isLoading()) return;
    this.isLoading.set(true);
    try {
      await work();
    } catch (error) {
      this.dialogs.alert('Error', messageOf(error));
    }
    this.isLoading.set(false);
  }

  /** Whether the user may change a place. If not, a message says so. */
  private mayEdit(place: EditedPlace): boolean {
    // Rights are letters. Each of these two lets him change saved places.
    const mayEdit = place.isNew || /[E*]/.test(this.userRights);
    if (!mayEdit) this.dialogs.alert('Error', 'Not authorized to edit');
    return mayEdit;
  }

  protected async entityChange(place: EditedPlace, entityType: EntityType): Promise<void> {
    const { descr, ...earlierValues } = place.entry();
    const entitySource = entitySourceOf(entityType);
    this.typed().name = null;
    place.change({ entityType, locationType: entityType, entitySource, entityCode: '', entityDescr: '', imgUrl: '' });
    if (descr === earlierValues.entityDescr) place.change({ descr: '' });
    if (entityType === 'C') return;
    await this.whileLoading(async () => {
      try {
        const { entityCode, empName } = (await this.pteService.getUserInfo()).result.UserInfo;
        this.setEntity(place, entityCode, empName, photoOf(entityCode, empName));
      } catch (error) {
        place.change({ ...earlierValues, descr: place.entry().descr || descr });
        throw error;
      }
    });
  }

  protected selectedValueChange(place: EditedPlace, { value, displayChipText, image }: SuggestItem): void {
    this.typed().name = null;
    this.setEntity(place, value, displayChipText, image);
  }
  /** Sets the person or business that the place belongs to. */
  private setEntity(place: EditedPlace, entityCode: string, entityDescr: string, imgUrl: string): void {
    const { descr, entityDescr: lastName } = place.entry();
    // A description that is only a name follows the name.
    const hasOwnDescription = descr.trim() && descr !== lastName;
    place.change({ entityCode, entityDescr, imgUrl, descr: hasOwnDescription ? descr : entityDescr });
  }

  protected setOpenExpansionId(index: number, place: EditedPlace): void {
    if (index === this.openExpansionId()) return this.closeAllExpansion();
    if (this.mayEdit(place)) this.openExpansionId.set(index);
  }
  protected closeAllExpansion(): void {
    this.openExpansionId.set(-1);
  }

  protected addNewEntry(): void {
    this.view.set(true);
    // On an upright phone the list may fill the screen.
    if (innerHeight > innerWidth)
      setTimeout(() => this.element.querySelector('#pteAddPanel')?.scrollIntoView({ behavior: 'smooth' }), 200);
    if (this.ptes().some(({ isNew }) => isNew)) {
      this.dialogs.alert('Error', 'Please save previously added entry first...');
      return;
    }
    const place = new EditedPlace({ ...createPlace(), entitySource: entitySourceOf('C') });
    this.ptes.update((places) => [...places, place]);
    this.openExpansionId.set(this.ptes().length - 1);
  }

  protected async deletePteData(place: EditedPlace): Promise<void> {
    const { pteId, descr } = place.entry();
    const others = () => this.ptes().filter((other) => other !== place);
    if (!pteId) {
      this.closeAllExpansion();
      return this.ptes.set(others());
    }
    const question = this.dialogs.confirm('Confirm', `Delete "${descr}"?`);
    if ((await firstValueFrom(question.pipe(filter(Boolean)), { defaultValue: 'NO' })) !== 'YES') return;
    await this.whileLoading(async () => {
      try {
        const remaining = await this.pteService.deletePTEData(pteId);
        this.show(
          remaining,
          others().filter((other) => other.isChanged() || other.isNew),
        );
      } catch (error) {
        writeLog(`error occured while deleting :: ${messageOf(error)}`);
        throw error;
      }
    });
  }

  /** Returns a message about the first missing value, or an empty text. */
  private findFault(entry: PlaceTimeEntity): string {
    const { name, address } = this.typed();
    if (!entry.entityCode || (name ?? entry.entityDescr) !== entry.entityDescr)
      return 'Please choose whose place this is.';
    if (!entry.descr.trim()) return 'Please describe the place.';
    if (address) return `Please find "${address}" and choose the place, or clear the text.`;
    return positionOf(entry) ? '' : 'This place has no position yet. Please find it by its name or address.';
  }

  protected async savePteData(place: EditedPlace): Promise<void> {
    if (!this.mayEdit(place)) return;
    const fault = this.findFault(place.entry());
    if (fault) {
      this.dialogs.alert('Error', fault);
      return;
    }
    await this.whileLoading(async () => {
      await place.save((sent, reference) => this.pteService.savePTEData(sent, reference));
      // The list may have the new place already, if the answer to an earlier try was lost.
      const isTwin = (other: EditedPlace) => other !== place && other.entry().pteId === place.entry().pteId;
      this.ptes.update((places) => places.filter((other) => !isTwin(other)));
      if (!place.isChanged()) this.closeAllExpansion();
    });
  }

  protected discard(place: EditedPlace): void {
    if (place.isNew) this.ptes.update((places) => places.filter((other) => other !== place));
    else place.discard();
    this.closeAllExpansion();
  }

  /** Opens the form of a place on the map. */
  protected editPteData({ extraJSON }: QVMarkerComponent): void {
    const place = extraJSON() as EditedPlace;
    if (!this.mayEdit(place)) return;
    this.openExpansionId.set(this.ptes().indexOf(place));
    this.view.set(true);
  }

  protected locationChange(geoPos: string, place: EditedPlace): void {
    if (geoPos !== place.entry().geoPos) place.change({ geoPos });
  }
  protected move(marker: QVMarkerComponent): void {
    const place = marker.extraJSON() as EditedPlace;
    if (!this.mayEdit(place)) {
      const { latitude, longitude } = positionOf(place.entry())!;
      marker.moveTo({ latitude, longitude });
      return;
    }
    this.typed().address = '';
    this.locationChange(writeCoordinates(marker.position()), place);
  }
  protected setPosition(found: Place, place: EditedPlace): void {
    this.locationChange(writeCoordinates(found), place);
  }
}
