import { NgTemplateOutlet } from '@angular/common';
import {
  afterNextRender,
  afterRenderEffect,
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  contentChildren,
  DestroyRef,
  Directive,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  model,
  output,
  signal,
  untracked,
  viewChild,
  viewChildren,
  type TemplateRef,
} from '@angular/core';
import { filter, firstValueFrom } from 'rxjs';
import { messageOf, writeLog } from '../../base/index.ts';
import { readPosition, writeCoordinates, type Position } from '../../contract/index.ts';
import { mapService, MapView, type Pin } from '../../media/index.ts';
import { isBrowserPage, page } from '../core/page.ts';
import { AlertDialogService } from './alert-dialog.ts';
import { asFormControl, FormControlBase } from './form-control.ts';

/** An address that the map service has found for a position. */
export interface FoundAddress {
  formatted_address: string;
}

/** A place on a `qv-map`. */
@Directive({ selector: 'qv-marker' })
export class QVMarkerComponent {
  /** The place as the parent has set it, or to which the user has moved the marker. */
  readonly lat = model.required<number>();
  readonly lng = model.required<number>();
  readonly label = input('');
  readonly draggable = input(false, { transform: booleanAttribute });
  /** Address of the place, once it was looked up. */
  readonly descr = input('');
  readonly isInfoWindowOpen = input(false);
  /** Content of the marker's window. Its context is the marker. */
  readonly qvMapInfoWindow1 = input<TemplateRef<{ $implicit: QVMarkerComponent }>>();
  /** The parent's record that the marker stands for. */
  readonly extraJSON = input<unknown>();

  /** Position on the map. It lies a little beside `lat` and `lng` where another marker has the same place. */
  readonly position = linkedSignal<Position>(() => ({ latitude: Number(this.lat()), longitude: Number(this.lng()) }), {
    // The parent may set the position that the user has just chosen.
    equal: (one, other) => one.latitude === other.latitude && one.longitude === other.longitude,
  });
  readonly address = linkedSignal(() => this.descr());
  /** True while the address belongs to the earlier position. */
  addrAppend = false;
  moveTo(position: Position): void {
    this.lat.set(position.latitude);
    this.lng.set(position.longitude);
    this.position.set(position);
  }
  get oldLat(): number {
    return this.position().latitude;
  }
  get oldLng(): number {
    return this.position().longitude;
  }
}

/** Coordinates without a position: the map shows that of the device then. */
const noPosition = '0,0';

/** A marker is moved aside by at most this share of its coordinates. */
const largestShift = 1e-6;
const moveAside = (degrees: number): number => degrees * (1 + (Math.random() * 2 - 1) * largestShift);
const isBeside = (one: Position, other: Position): boolean =>
  (['latitude', 'longitude'] as const).every(
    (axis) => Math.abs(one[axis] - other[axis]) <= 3 * largestShift * Math.abs(one[axis]),
  );

/**
 * A map with markers, which the user can move:
 * `<qv-map [geoPosition]="place"><qv-marker draggable label="Home" [lat]="19.08" [lng]="72.9" /></qv-map>`
 * A position with the latitude 0 stands for that of the device.
 */
@Component({
  selector: 'qv-map',
  imports: [NgTemplateOutlet],
  providers: [asFormControl(() => QVMapComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  host: { '(window:resize)': 'onResize()' },
  styles: `
    :host {
      display: block;
    }
    .qv-map {
      height: 200px;
    }
    .qv-map ::ng-deep .map-view {
      height: 100%;
    }
    .qv-map-large {
      height: min(420px, 60vh);
    }
    .qv-map-large.qv-map-small-screen {
      height: min(320px, 60vh);
    }
    .qv-map-text {
      margin: var(--space-2) 0 0;
      color: var(--ink-soft);
    }
    .qv-map-info + .qv-map-info {
      margin-top: var(--space-3);
    }
    .qv-map-info p {
      margin: var(--space-2) 0;
    }
  `,
  template: `
    <div
      #mapElement
      class="qv-map"
      [class.qv-map-large]="largeView()"
      [class.qv-map-small-screen]="isSmallScreen()"
    ></div>
    @if (information()) {
      <p class="qv-map-text" role="status">{{ information() }}</p>
    }
    <div hidden>
      @for (marker of markers(); track marker) {
        <div #window class="qv-map-info">
          <b>{{ marker.label() }}</b>
          <p>{{ marker.address() }}</p>
          <ng-container
            [ngTemplateOutlet]="marker.qvMapInfoWindow1() ?? null"
            [ngTemplateOutletContext]="{ $implicit: marker }"
          />
        </div>
      }
    </div>
  `,
})
export class QVMapComponent extends FormControlBase<string> {
  /** "19.079528,72.896269" */
  readonly geoPosition = input(noPosition);
  readonly largeView = input(true);
  /** The position of the device, once it was taken over. */
  readonly onLocationChange = output<string>();
  /** A marker that the user has moved. */
  readonly onMarkerChange = output<QVMarkerComponent>();
  readonly onAddressSelection = output<FoundAddress>();

  private readonly children = contentChildren(QVMarkerComponent);
  /** Markers that have a position. */
  protected readonly markers = computed(() =>
    this.children().filter((marker) => Number.isFinite(marker.oldLat) && Number.isFinite(marker.oldLng)),
  );
  private readonly windows = viewChildren<ElementRef<HTMLElement>>('window');
  protected readonly isSmallScreen = signal(isBrowserPage() || innerWidth <= 800);
  protected readonly information = signal('');
  private readonly mapElement = viewChild.required<ElementRef<HTMLElement>>('mapElement');
  private readonly dialogs = inject(AlertDialogService);
  private readonly destroyRef = inject(DestroyRef);
  private readonly view = new MapView({ title: 'Map' });
  /** The position that the map shows, as text: the one that was set, or that of the device. */
  private readonly position = linkedSignal(() => this.geoPosition());
  private readonly centre = computed(() => {
    const position = readPosition(this.position());
    return position?.latitude ? position : undefined;
  });

  constructor() {
    super();
    this.destroyRef.onDestroy(() => this.view.dispose());
    afterNextRender(() => this.mapElement().nativeElement.append(this.view.element));
    // The markers have their positions only after the page was drawn.
    afterRenderEffect(() => this.separateMarkers());
    afterRenderEffect(() => this.draw());
    effect((onCleanup) => {
      const centre = this.centre();
      let isCurrent = true;
      onCleanup(() => (isCurrent = false));
      untracked(() => {
        this.information.set('');
        if (centre) void this.showAddress(centre, () => isCurrent);
        else this.showDevicePosition(() => isCurrent);
      });
    });
    afterRenderEffect(() => {
      const open = this.markers().findIndex((marker) => marker.isInfoWindowOpen());
      if (open >= 0) this.view.press(open);
    });
  }

  writeValue(value: string | null): void {
    this.position.set(value || noPosition);
  }

  onResize(): void {
    this.isSmallScreen.set(isBrowserPage() || innerWidth <= 800);
  }

  /** Moves markers at exactly the same place aside, so that each can be pressed and dragged. */
  private separateMarkers(): void {
    const markers = this.markers();
    for (const marker of this.children())
      if (!markers.includes(marker)) writeLog(`Exception in latlng bound: "${marker.label()}" has no position.`);
    for (const marker of markers) {
      const { latitude, longitude } = marker.position();
      const isSame = (other: QVMarkerComponent) => other.oldLat === latitude && other.oldLng === longitude;
      if (markers.some((other) => other !== marker && isSame(other)))
        marker.position.set({ latitude: moveAside(latitude), longitude: moveAside(longitude) });
    }
  }

  private draw(): void {
    const [markers, windows, centre] = [this.markers(), this.windows(), this.centre()];
    const pins = markers.map((marker, index): Pin => ({
      ...marker.position(),
      title: marker.label() || `Place ${index + 1}`,
      symbol: marker.label().charAt(0).toUpperCase(),
      onMove: marker.draggable() ? (to) => void this.multiMarkerDragEnd(marker, to) : undefined,
      createPopupContent: () => {
        // Markers at one place cover each other, so the window shows all of them.
        const here = markers.filter((other) => isBeside(other.position(), marker.position()));
        const content = document.createElement('div');
        for (const other of here) {
          void this.clickedMarker(other);
          content.append(windows[markers.indexOf(other)]!.nativeElement);
        }
        return content;
      },
    }));
    const extraPins = !pins.length && centre ? [{ ...centre, title: 'The chosen place' }] : [];
    this.view.draw({ pins, extraPins, centre, maxZoom: 16 });
  }

  private showDevicePosition(isCurrent: () => boolean): void {
    page.getCurrentLatLongPosition(
      (position) => {
        if (!isCurrent()) return;
        this.position.set(writeCoordinates(position));
        this.report(this.position());
        this.onLocationChange.emit(this.position());
      },
      (reason) => isCurrent() && this.information.set(reason),
    );
  }

  /** Looks up an address. Empty after a failure: then the earlier address stays. */
  private async findAddress(position: Position): Promise<string> {
    try {
      return await mapService.findAddress(position);
    } catch (error) {
      writeLog(`qv-mapComponent:Exception: ${messageOf(error)}`);
      return '';
    }
  }

  private async showAddress(centre: Position, isCurrent: () => boolean): Promise<void> {
    const address = await this.findAddress(centre);
    if (!address || !isCurrent()) return;
    this.information.set(address);
    this.onAddressSelection.emit({ formatted_address: address });
  }

  /** Looks up the address of a pressed marker, if it has none or that of an earlier position. */
  async clickedMarker(marker: QVMarkerComponent): Promise<void> {
    if (marker.address() && !marker.addrAppend) return;
    const position = marker.position();
    const address = await this.findAddress(position);
    if (!address || position !== marker.position()) return;
    marker.addrAppend = false;
    marker.address.set(address);
  }

  /** Moves a marker when the user has confirmed it. */
  async multiMarkerDragEnd(marker: QVMarkerComponent, to: Position): Promise<void> {
    const question = this.dialogs.confirm('Confirm', 'Are you sure, you want to change the location?');
    const answer = await firstValueFrom(question.pipe(filter(Boolean)), { defaultValue: 'NO' });
    if (this.destroyRef.destroyed) return;
    if (answer !== 'YES') return this.draw();
    marker.addrAppend = true;
    marker.moveTo(to);
    void this.clickedMarker(marker);
    this.report(writeCoordinates(to));
    this.onMarkerChange.emit(marker);
  }
}
