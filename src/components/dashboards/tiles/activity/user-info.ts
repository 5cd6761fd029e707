/*
 * Draws a customer card section by section, in the order of its SECTIONS, and below them either
 * the summary or a history, depending on the chosen part. The card comes in through the tile's
 * data, and what is shown derives from it by signals, so a new card redraws everything. Two things
 * are kept beside the card: the chosen part, which is also written to web storage, and the status
 * in use, which changes on screen before the server has agreed. Each new card is also reported to
 * the parent through onRowSelect.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';
import { mdiAccountOffOutline, mdiAccountOutline } from '@mdi/js';
import { messageOf, plainAlert, writeLog } from '../../../../base/index.ts';
import type { CustomerCard, DashboardRow } from '../../../../contract/index.ts';
import { IconComponent } from '../../../core/icon.ts';
import { page } from '../../../core/page.ts';
import { PictureComponent } from '../../../core/picture.ts';
import { getSVGImage } from '../../engine/pictures.ts';
import { isInUse, saveStatus } from '../../engine/record-status.ts';
import type { TileData } from '../../engine/tile-kind.ts';
import { CustomerHistoryComponent } from './customer-history.ts';
import { CustomerInfoComponent } from './customer-info.ts';
import { StoragePathService } from './storage-path.ts';

/** Path in web storage of the part that the user chose last. The next customer's tile begins with it. */
const chosenPartPath = 'CUSTOMER_INFO~HISTORY';

/** A customer: his details, and his calls and courses by choice. */
@Component({
  selector: 'user-info',
  imports: [CustomerHistoryComponent, CustomerInfoComponent, IconComponent, PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .feeds-container {
      display: grid;
      gap: var(--space-3);
      margin-bottom: var(--space-3);
    }
    .qv-info-section {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      min-width: 0;
      overflow-wrap: anywhere;
    }
    .qv-info-texts {
      display: grid;
      flex: 1;
      min-width: 0;
    }
    .customer-name {
      font-weight: 600;
    }
    qv-picture {
      flex: none;
      width: 24px;
      height: 24px;
    }
    .qv-info-photo {
      overflow: hidden;
      width: 56px;
      height: 56px;
      border-radius: 50%;
      color: var(--mat-sys-primary);
      background: var(--mat-sys-primary-container);
    }
    .qv-info-status {
      display: flex;
      gap: var(--space-3);
      align-items: center;
      min-height: 44px;
      padding: 0;
      border: 0;
      color: var(--danger);
      background: none;
    }
    .qv-info-status[aria-pressed='true'] {
      color: var(--ink-soft);
    }
  `,
  template: `
    <div class="feeds-container">
      @for (section of customer().SECTIONS; track $index) {
        @switch (section.kind) {
          @case ('profile') {
            <div class="qv-info-section">
              <qv-picture class="qv-info-photo" [src]="getUserImage()"><qv-icon [path]="icons.person" /></qv-picture>
              <div class="qv-info-texts">
                @for (entry of section.detail; track $index) {
                  @if (entry.type === 'text') {
                    <span class="customer-name" [style.font-size]="entry.fontSize" [style.color]="entry.color">{{
                      entry.displayVal
                    }}</span>
                  } @else if (entry.type === 'icon' && entry.displayVal) {
                    <qv-picture [alt]="entry.value ?? ''" [src]="imageOf(entry.displayVal)" />
                  }
                }
              </div>
            </div>
          }
          @case ('icon') {
            <div class="qv-info-section">
              <qv-picture [src]="imageOf(section.icon ?? '')" />
              <div class="qv-info-texts">
                @for (entry of section.detail; track $index) {
                  <span [style.font-size]="entry.fontSize" [style.color]="entry.color">{{
                    entry.displayVal || 'NA'
                  }}</span>
                }
              </div>
            </div>
          }
          @case ('choice') {
            <select class="qv-field" aria-label="Show" (change)="choose($event)">
              @for (choice of section.choices; track choice.id) {
                <option [value]="choice.id" [selected]="choice.id === part()">{{ choice.value }}</option>
              }
            </select>
          }
          @case ('deactivate') {
            <button
              type="button"
              class="qv-info-status"
              [attr.aria-pressed]="!isActive()"
              [title]="section.detail?.[0]?.value ?? ''"
              [disabled]="isSaving()"
              (click)="deactivate()"
            >
              <qv-icon [path]="icons.off" />{{ isActive() ? section.detail?.[0]?.value : 'Not in use. Use again' }}
            </button>
          }
        }
      }
    </div>
    @if (part() === 'SUMMARY') {
      <qv-customer-info [customerInfo]="customer()" [dashboardData]="dashboardData()" />
    } @else {
      <qv-customer-history
        [template]="part()"
        [callHistory]="customer().CALL_HISTORY"
        [courseHistory]="customer().COURSE_HISTORY"
      />
    }
  `,
})
export class UserInfoComponent {
  /**
   * The card itself lies two levels down, in data.data, and is read through the customer signal
   * below.
   */
  readonly dashboardData = input.required<TileData>();
  /** Selects the customer, so that the tile's links are for him. */
  readonly onRowSelect = output<DashboardRow>();

  /**
   * Drawn as vector paths: the person stands in the photo's place as the content of its picture
   * element, the other marks the status button.
   */
  protected readonly icons = { person: mdiAccountOutline, off: mdiAccountOffOutline };
  private readonly storage = inject(StoragePathService);
  /**
   * The cast checks nothing at run time. As a computed signal it returns the same object until the
   * tile's data change, and the effect and the status below rely on that to run once for each
   * card.
   */
  protected readonly customer = computed(() => this.dashboardData().data.data as CustomerCard);
  /**
   * Gathers the choices of all sections into one list. A section without choices counts as an
   * empty one, so it adds nothing.
   */
  private readonly choices = computed(() => this.customer().SECTIONS.flatMap(({ choices = [] }) => choices));
  /**
   * Storage is read once, when the component is created. Later the signal leads and storage only
   * follows it.
   */
  private readonly chosenPart = signal(String(this.storage.getItem(chosenPartPath) ?? ''));
  /**
   * A stored part counts only if this customer offers it. With the choices SUMMARY and ORDERS, a
   * stored CALLS matches nothing, so the first choice, SUMMARY, is shown; the stored value stays
   * as it is for a customer who does offer it. A card without choices shows the summary too.
   */
  protected readonly part = computed(
    () => (this.choices().find(({ id }) => id === this.chosenPart()) ?? this.choices()[0])?.id ?? 'SUMMARY',
  );
  /**
   * Must be writable, because deactivate sets it ahead of the server, and must also follow the
   * card. A linked signal does both: a new card object discards the local value and reads
   * CURR_STATUS again.
   */
  protected readonly isActive = linkedSignal(() => isInUse(this.customer().CURR_STATUS));
  /**
   * Disables the status button during a save, so a second press can't send the opposite status
   * while the first is under way.
   */
  protected readonly isSaving = signal(false);

  constructor() {
    // Runs once at the start and again for each new card. Reading the customer here is what makes
    // the effect depend on it.
    effect(() => {
      const customer = this.customer();
      // Listeners run inside this call, and without untracked the signals they read would trigger
      // the effect as well. They get a shallow copy, so setting a field on the row leaves the card
      // unchanged.
      untracked(() => this.onRowSelect.emit({ ...customer }));
    });
  }

  protected getUserImage(): string {
    return page.getResourceImage('customer', this.customer().CUST_CODE);
  }
  protected imageOf(name: string): string {
    // An empty name gives an empty source instead of a request for a picture called ".svg".
    return name && getSVGImage(`${name}.svg`);
  }

  protected choose({ target }: Event): void {
    // Set before the storage is tried, so the tile switches to the chosen part even when the
    // choice can't be kept.
    this.chosenPart.set((target as HTMLSelectElement).value);
    try {
      // Writing to web storage can throw, for instance when its quota is used up. That costs the
      // user only the memory of his choice, so it is logged and not shown.
      this.storage.setItem(chosenPartPath, this.chosenPart());
    } catch (error) {
      writeLog(`The choice is not kept: ${messageOf(error)}`);
    }
  }

  /** Reverses the customer's status, and saves it at once. A refusal sets it back. */
  protected async deactivate(): Promise<void> {
    // Taken before the wait, since the tile may show another customer by the time the answer
    // comes.
    const { CUST_CODE } = this.customer();
    const isActive = !this.isActive();
    // Shown at once. The button changes its text and its pressed state without waiting for the
    // server.
    this.isActive.set(isActive);
    this.isSaving.set(true);
    try {
      await saveStatus('customer', CUST_CODE, isActive);
    } catch (error) {
      // Sets the old status back only if the same customer is still on screen. Otherwise the
      // signal already holds the other customer's status, and this would overwrite it. The alert
      // appears in both cases.
      if (this.customer().CUST_CODE === CUST_CODE) this.isActive.set(!isActive);
      plainAlert(messageOf(error));
    }
    // Reached after a success and after a refusal, since the catch block ends normally, so the
    // button can be pressed again.
    this.isSaving.set(false);
  }
}
