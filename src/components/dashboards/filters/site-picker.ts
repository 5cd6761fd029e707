import { ChangeDetectionStrategy, Component, computed, input, linkedSignal, output, viewChild } from '@angular/core';
import { mdiMagnify } from '@mdi/js';
import { VeltoConstants } from '../../../base/index.ts';
import type { FilterDefinition } from '../../../contract/index.ts';
import { IconComponent } from '../../core/icon.ts';
import { QVAutosuggestComponent } from '../../kit/autosuggest.ts';
import { addressOfLookup, type SuggestItem } from '../../kit/suggestions.ts';
import { openLookup } from '../../lookup/open-lookup.ts';

/** The ways to choose sites that `choices` lists. */
type SiteChoice = '1' | '2' | '3' | '4' | '5';
/** Look-ups of the picker: sites, and the first and last one of a range. */
type LookupId = 11 | 51 | 52;

/** Chooses sites: by name, by the user's own site, entity or facility, or from one to another ("S001~S005"). */
@Component({
  selector: 'site-picker',
  imports: [IconComponent, QVAutosuggestComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host,
    .filterType8 {
      display: grid;
      grid-template-columns: minmax(0, 1fr);
      gap: var(--space-2);
    }
    .filterType8 {
      gap: 4px;
    }
    .qv-chosen {
      flex: 1;
    }
    .qv-sites {
      display: flex;
      align-items: center;
      gap: var(--space-2);
    }
  `,
  template: `
    <label class="filterType8">
      <b>{{ filterInfo().col_descr }}</b>
      <select #list (change)="dropDownSelect($any(list.value))">
        @for (choice of choices(); track choice[0]) {
          <option [value]="choice[0]" [selected]="choice[0] === selectedChoice()">{{ choice[1] }}</option>
        }
      </select>
    </label>
    @if (selectedChoice() === '1') {
      <div class="qv-sites">
        <qv-autosuggest
          class="qv-chosen"
          qvchipEnable
          isPophelp
          minlength="1"
          [qvPlaceholder]="sites().length ? 'Sites' : 'All sites'"
          [dataSource]="dataSource()"
          [displayMetadata]="displayMetadata"
          [chipData]="chips()"
          (chipDataChange)="choose($event)"
        />
        <button type="button" class="qv-icon-button" aria-label="Choose sites" (click)="openPophelp(11)">
          <qv-icon [path]="search" />
        </button>
      </div>
    } @else if (selectedChoice() === '5') {
      <div class="qv-sites">
        <button type="button" (click)="openPophelp(51)">From {{ range()[0] || '…' }}</button>
        <button type="button" (click)="openPophelp(52)">To {{ range()[1] || '…' }}</button>
      </div>
    }
  `,
})
export class SitePickerComponent {
  readonly filterInfo = input.required<FilterDefinition>();
  /** The sites, as the filter's new value. */
  readonly populateData = output<string | string[]>();
  /** The box in which sites are typed. It is there only while sites are chosen by name. */
  readonly box = viewChild(QVAutosuggestComponent);
  protected readonly search = mdiMagnify;
  private readonly value = computed(() => {
    const { changedValue, default_value = '' } = this.filterInfo();
    return [changedValue ?? default_value].flat().join(',').split(',').filter(Boolean);
  });

  /** The filter's value for the user's own sites, financial entity and facility. */
  private readonly ownValues = computed((): Partial<Record<SiteChoice, string>> => {
    const { finEntity, facilityCode } = this.filterInfo().own ?? {};
    return { 2: VeltoConstants.userId, 3: finEntity, 4: facilityCode };
  });
  /** Ways to choose sites. Those by the user's own values are offered only if he has one. */
  protected readonly choices = computed(() => {
    const all: [SiteChoice, string][] = [
      ['1', 'Sites by name'],
      ['2', 'My own sites'],
      ['3', 'Sites of my financial entity'],
      ['4', 'Sites of my facility'],
      ['5', 'From one site to another'],
    ];
    return all.filter(([choice]) => choice === '1' || choice === '5' || this.ownValues()[choice]);
  });
  /** The way that suits the filter's value, or the user's last choice while the filter has none. */
  protected readonly selectedChoice = linkedSignal<string[], SiteChoice>({
    source: this.value,
    computation: ([first], before) => {
      if (!first) return before?.value ?? '1';
      if (first.includes('~')) return '5';
      const owned = Object.entries(this.ownValues()).find(([, value]) => value === first);
      return (owned?.[0] as SiteChoice | undefined) ?? '1';
    },
  });
  protected readonly sites = computed(() => (this.selectedChoice() === '1' ? this.value() : []));
  protected readonly chips = computed(() =>
    this.sites().map((value) => ({ value, displaySuggestText: value, displayChipText: value, image: '' })),
  );
  /** Suggestions have a site's name before its code, as in the look-up. */
  protected readonly displayMetadata = { valueFields: 'Site_Code', chipMetadata: '<Site_Code>' };
  private readonly field = computed(() => ({
    object: this.filterInfo().pophelp?.obj_name ?? '',
    field: this.filterInfo().pophelp?.field_name ?? 'SITE_CODE',
  }));
  protected readonly dataSource = computed(() => addressOfLookup(this.field().object, this.field().field));
  protected readonly range = computed(() => (this.selectedChoice() === '5' ? (this.value()[0] ?? '').split('~') : []));

  protected dropDownSelect(choice: SiteChoice): void {
    this.selectedChoice.set(choice);
    this.emitValueChg(this.ownValues()[choice] ?? []);
  }

  protected async openPophelp(id: LookupId): Promise<void> {
    // Index of the site in the range.
    const end = id === 52 ? 1 : 0;
    const answer = await openLookup({
      ...this.field(),
      title: this.filterInfo().col_descr,
      several: id === 11,
      chosen: id === 11 ? this.sites() : [this.range()[end] ?? ''],
    });
    if (!answer) return;
    if (id === 11) return this.emitValueChg(answer.keys);
    // Until the other end of the range is chosen, it is the same site.
    const [site = ''] = answer.keys;
    this.emitValueChg([site, this.range()[1 - end] || site].sort().join('~'));
  }

  protected choose(chips: SuggestItem[]): void {
    this.emitValueChg(chips.map(({ value }) => value));
  }
  protected emitValueChg(value: string | string[]): void {
    this.populateData.emit(value);
  }
}
