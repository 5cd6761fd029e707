/*
 * Puts the kit's larger controls on one page with fixed sample data, to be tried by hand. The
 * handlers bound in the template end in showEvent, directly or by way of moved, which turns what
 * it receives into JSON and stores it in lastEvent. One output element at the end of the page
 * shows that text for all of them, so a new event replaces the one before, whichever control it
 * came from.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { QVAutosuggestComponent } from './autosuggest.ts';
import { DynamicFormBuilderComponent } from './forms/dynamic-form.ts';
import type { FormField } from './forms/form-field.ts';
import { QVMapComponent, QVMarkerComponent } from './map.ts';
import { addressOfLookup } from './suggestions.ts';
import { QVTimePickerComponent } from './time-picker.ts';
import { QVTreeviewComponent, type TreeItem } from './treeview.ts';

/**
 * Builds one node of the sample tree; a person without children gets an empty list. It has no
 * parameter for collapsed, which is why the node E3 is spread into a new object that adds it.
 */
const person = (emp_code: string, empname: string, designation: string, children: TreeItem[] = []): TreeItem => ({
  text: empname,
  itemData: { emp_code, empname, designation },
  children,
});

/** The page `trials/controls.html`. The events of each control are written under it. */
@Component({
  selector: 'qv-controls-trial',
  imports: [
    DynamicFormBuilderComponent,
    QVMapComponent,
    QVMarkerComponent,
    QVAutosuggestComponent,
    QVTimePickerComponent,
    QVTreeviewComponent,
  ],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 320px), 1fr));
      gap: var(--space-5);
      padding: var(--space-4);
    }
    section {
      min-width: 0;
    }
  `,
  template: `
    <section>
      <h2>Suggestions</h2>
      <qv-autosuggest qvPlaceholder="Region" [dataSource]="regions" (onSelectionChange)="showEvent($event)" />
      <h2>Chips</h2>
      <qv-autosuggest qvchipEnable isPophelp qvPlaceholder="Sites" minlength="2" [dataSource]="sites" />
    </section>
    <section>
      <h2>Tree</h2>
      <qv-treeview
        itemTemplate="right-expand"
        [items]="people"
        [selectedValues]="['E2']"
        (onSelect)="showEvent($event)"
      />
    </section>
    <section>
      <h2>Time</h2>
      <qv-time-picker label="From" qvValue="09:30" (onTimeSelection)="showEvent($event)" />
      <h2>Time in one button</h2>
      <qv-time-picker isCustomTimePicker label="To" (onTimeSelection)="showEvent($event)" />
    </section>
    <section>
      <h2>Map</h2>
      <qv-map geoPosition="19.079528,72.896269" (onMarkerChange)="moved($event)">
        @for (place of places; track place) {
          <qv-marker
            draggable
            [lat]="place.at[0]"
            [lng]="place.at[1]"
            [label]="place.name"
            [qvMapInfoWindow1]="window"
          />
        }
      </qv-map>
      <ng-template #window let-marker>
        <button type="button" (click)="showEvent(marker.label())">EDIT</button>
      </ng-template>
      <h2>Map of the own position</h2>
      <qv-map [largeView]="false" (onLocationChange)="showEvent($event)" />
    </section>
    <section>
      <h2>Form</h2>
      <dynamic-form-builder buttonLabel="Add" [fields]="fields" (onSubmit)="showEvent($event)" />
    </section>
    <output>{{ lastEvent() }}</output>
  `,
})
export class ControlsTrial {
  protected readonly sites = addressOfLookup('', 'SITE_CODE');
  /**
   * The index becomes part of the code, so North is R0 and West is R3. This control gets its
   * entries as an array, whereas sites holds the result of addressOfLookup.
   */
  protected readonly regions = ['North', 'South', 'East', 'West'].map((NAME, index) => ({ CODE: `R${index}`, NAME }));
  protected readonly people = [
    person('E1', 'Maya Rao', 'Regional manager', [
      person('E2', 'Omar Diaz', 'Sales representative'),
      { ...person('E3', 'Lena Fischer', 'Area manager', [person('E4', 'Tom Hill', 'Trainee')]), collapsed: true },
    ]),
    person('E5', 'Ines Costa', 'Key accounts'),
  ];
  /**
   * Office and Store share one position on purpose of the sample: two markers then lie on top of
   * each other, and tracking by object still tells them apart. The const assertion keeps each
   * position a pair, so that at[0] and at[1] are known to be numbers.
   */
  protected readonly places = [
    { name: 'Home', at: [19.08, 72.89] },
    { name: 'Office', at: [19.09, 72.9] },
    { name: 'Store', at: [19.09, 72.9] },
  ] as const;
  /**
   * Hands on two values of the marker and not the component itself, because showEvent serializes
   * its argument and JSON.stringify throws on objects that refer to each other in a circle.
   */
  protected moved = ({ oldLat, oldLng }: QVMarkerComponent): void => this.showEvent([oldLat, oldLng]);
  /**
   * Six fields of six different types, so one submission exercises them together. Among the
   * options of news, Mail has a value and SMS has none, which covers both forms.
   */
  protected readonly fields: FormField[] = [
    { name: 'name', type: 'text', label: 'Name' },
    { name: 'birth', type: 'date', label: 'Date of birth' },
    {
      name: 'relation',
      type: 'dropdown',
      label: 'Relation',
      defaultVal: true,
      options: [
        { key: 'S', label: 'Son' },
        { key: 'D', label: 'Daughter' },
      ],
    },
    {
      name: 'customer',
      type: 'autosearch',
      label: 'Customer',
      isPophelp: true,
      dataSource: addressOfLookup('sales_order', 'cust_code'),
    },
    { name: 'news', type: 'checkbox', label: 'News by', options: [{ key: 'Mail', value: true }, { key: 'SMS' }] },
    { name: 'photo', type: 'file', label: 'Photo' },
  ];
  protected readonly lastEvent = signal('');
  /**
   * A plain text appears in quotes, so EDIT on the first marker shows "Home" with them. An event
   * that gives the same JSON as the last one leaves the page unchanged, since the signal then
   * keeps an equal value.
   */
  protected showEvent = (event: unknown): void => this.lastEvent.set(JSON.stringify(event));
}
