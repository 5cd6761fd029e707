/*
 * Two host pages place the kit's controls in templates as a screen would, so that tests can drive
 * them from outside. Values flow in through static signals and events flow out into static mocks;
 * the instance fields only alias these so that the templates can reach them. Since the statics
 * belong to the class, its instances share them, and a value or recorded call left by one test is
 * still there for the next until something resets it.
 */
import { Component, signal, viewChildren } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { vi } from 'vitest';
import { QVLinkComponent } from './buttons.ts';
import { QVMapComponent, QVMarkerComponent } from './map.ts';
import { QVCheckboxComponent, QVRadioButtonComponent, QVSelectComponent } from './selection.ts';
import { QVErrorListComponent, QVOptionComponent, QVTextComponent } from './texts.ts';
import {
  EmailValidatorDirective,
  NumberValidatorDirective,
  PasswordValidatorDirective,
  TextAreaValidatorDirective,
} from './validators.ts';

/** Controls of the kit as a screen uses them. */
@Component({
  imports: [
    EmailValidatorDirective,
    FormsModule,
    NumberValidatorDirective,
    PasswordValidatorDirective,
    QVCheckboxComponent,
    QVErrorListComponent,
    QVLinkComponent,
    QVOptionComponent,
    QVRadioButtonComponent,
    QVSelectComponent,
    QVTextComponent,
    TextAreaValidatorDirective,
  ],
  template: `
    <qv-number #n="ngModel" [ngModel]="text()" number-validator validation invalidMessage="number" />
    <qv-password #p="ngModel" [ngModel]="text()" password-validator validation invalidMessage="password" />
    <qv-email #e="ngModel" [ngModel]="text()" email-validator [expression]="'@'" invalidMessage="email" />
    <qv-textarea #t="ngModel" [ngModel]="text()" text-area-validator required />
    @for (control of [n.control, p.control, e.control, t.control]; track $index) {
      <qv-error-list [control]="control" />
    }
    <qv-checkbox id="before" qvLabelPosition="before" (qvChange)="heard('box')">Before</qv-checkbox>
    <qv-checkbox id="nowhere" qvLabelPosition="above">Nowhere</qv-checkbox>
    <qv-radio-button name="r" qvValue="7" (change)="heard($event)">Seven</qv-radio-button>
    <qv-select [ngModel]="2" (qvChange)="heard($event)">
      <qv-option [value]="1"> One </qv-option>
      <qv-option [value]="2"> Two </qv-option>
    </qv-select>
    <qv-link link="/x" qvDisabled>Off</qv-link>
    <qv-link link="/x" uxDesign="UX2">None</qv-link>
  `,
})
export class KitPage {
  /**
   * Feeds all four text controls, so one set() puts the same text before the number, password,
   * email and text area validators.
   */
  static readonly text = signal('');
  /**
   * Gets the fixed word "box" from the first checkbox, but the emitted value from the radio button
   * and the select.
   */
  static readonly heard = vi.fn();
  protected readonly text = KitPage.text;
  protected readonly heard = KitPage.heard;
}

/** A map with two markers at one place, and one without a place. */
@Component({
  imports: [QVMapComponent, QVMarkerComponent],
  template: `
    <qv-map [geoPosition]="position()" (onLocationChange)="heard($event)" (onMarkerChange)="heard($event.position())">
      <qv-marker draggable label="Home" [lat]="19.08" [(lng)]="longitude" />
      <qv-marker label="Nowhere" [lat]="unknown" [lng]="72.89" />
      <qv-marker label="Office" descr="1 Old Street" [lat]="19.08" [lng]="72.89" />
    </qv-map>
  `,
})
export class MapPage {
  static readonly position = signal('19.08,72.89');
  /** Longitude of the first marker. */
  static readonly longitude = signal(72.89);
  static readonly heard = vi.fn();
  /**
   * Undefined until a page is built; a later instance replaces the earlier one.
   */
  static shown: MapPage;
  /**
   * Once the view exists, holds the three markers in template order, including the one whose
   * latitude is NaN.
   */
  readonly markers = viewChildren(QVMarkerComponent);
  protected readonly unknown = NaN;
  protected readonly position = MapPage.position;
  /**
   * Bound both ways to the first marker, so a longitude that the marker emits lands in the static
   * signal.
   */
  protected readonly longitude = MapPage.longitude;
  protected readonly heard = MapPage.heard;

  constructor() {
    MapPage.shown = this;
  }
}
