/*
 * Draws buttons, links and toggle buttons in a look that uxDesign picks at run time. Each template
 * that draws something captures its projected content once, in the ng-template named label, and
 * the matching branch stamps it out through ngTemplateOutlet. Content can be projected to one
 * place only, so an ng-content in each branch would leave branches without a label. The design is
 * typed as a string, so an unknown name compiles and gives an empty component. Presses have no
 * output of their own: a parent listens to the native click that bubbles up to the host element.
 */
import { NgTemplateOutlet } from '@angular/common';
import { booleanAttribute, ChangeDetectionStrategy, Component, input } from '@angular/core';
import { MatButtonModule } from '@angular/material/button';
import { MatButtonToggleModule } from '@angular/material/button-toggle';
import { mdiCheck, mdiPlus } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';

/**
 * Design of a control: "UX1" uses plain HTML elements, "UX3" the framework's widgets. Some controls also have "UX2",
 * for instance a text field with its label above it. A control draws nothing for a design that it does not have.
 */
export type UxDesign = 'UX1' | 'UX2' | 'UX3';

/**
 * In UX3, kind selects the Material button: the two floating kinds have directives of their own,
 * and the default branch turns 'raised' into 'elevated' and 'flat' into 'text'. UX1 and UX2 share
 * one plain button, which ignores kind and both class inputs.
 */
@Component({
  selector: 'qv-button',
  imports: [MatButtonModule, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-template #label><ng-content /></ng-template>
    @let classes = buttonClass() + ' ' + fontIconClass();
    @switch (uxDesign()) {
      @case ('UX3') {
        @switch (kind()) {
          @case ('fab') {
            <button matFab type="button" [class]="classes" [disabled]="qvDisabled()" [attr.autofocus]="autofocus()">
              <ng-container [ngTemplateOutlet]="label" />
            </button>
          }
          @case ('mini-fab') {
            <button matMiniFab type="button" [class]="classes" [disabled]="qvDisabled()" [attr.autofocus]="autofocus()">
              <ng-container [ngTemplateOutlet]="label" />
            </button>
          }
          @default {
            <button
              [matButton]="kind() === 'raised' ? 'elevated' : 'text'"
              type="button"
              [class]="classes"
              [disabled]="qvDisabled()"
              [attr.autofocus]="autofocus()"
            >
              <ng-container [ngTemplateOutlet]="label" />
            </button>
          }
        }
      }
      @case ('UX1')
      @case ('UX2') {
        <button type="button" [disabled]="qvDisabled()" [attr.autofocus]="autofocus()">
          <ng-container [ngTemplateOutlet]="label" />
        </button>
      }
    }
  `,
})
export class QVButtonComponent {
  readonly uxDesign = input<string>('UX1');
  readonly kind = input<'flat' | 'raised' | 'fab' | 'mini-fab'>('flat');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  readonly qvAutofocus = input(false, { transform: booleanAttribute });
  readonly buttonClass = input('');
  readonly fontIconClass = input('');
  /**
   * Null removes the attribute and an empty text writes it. Binding false directly would give
   * autofocus="false", which a browser still takes as switched on, since only the presence of the
   * attribute counts.
   */
  protected readonly autofocus = () => (this.qvAutofocus() ? '' : null);
}

/** A placeholder for a floating button. It draws nothing. */
@Component({ selector: 'qv-fab-button', changeDetection: ChangeDetectionStrategy.OnPush, template: '' })
export class QVFabButtonComponent {
  readonly uxDesign = input<string>();
}

/**
 * An anchor has no disabled state, so qvDisabled replaces the address with '#' and adds a class
 * for the style sheet; the button inside the UX1 anchor is disabled as well. UX2 matches no
 * branch, nor does a role other than 'link' or 'button'.
 */
@Component({
  selector: 'qv-link',
  imports: [MatButtonModule, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-template #label><ng-content /></ng-template>
    @let address = qvDisabled() ? '#' : link();
    @let isKnown = uxDesign() === 'UX1' || uxDesign() === 'UX3';
    @if (isKnown && role() === 'link') {
      <a [href]="address" [class.roleDisabled]="qvDisabled()"><ng-container [ngTemplateOutlet]="label" /></a>
    } @else if (uxDesign() === 'UX1' && role() === 'button') {
      <a [href]="address">
        <button type="button" [disabled]="qvDisabled()" [class.buttonDisabled]="qvDisabled()">
          <ng-container [ngTemplateOutlet]="label" />
        </button>
      </a>
    } @else if (uxDesign() === 'UX3' && role() === 'button') {
      <a matButton="elevated" [href]="address" [class.buttonDisabled]="qvDisabled()">
        <ng-container [ngTemplateOutlet]="label" />
      </a>
    }
  `,
})
export class QVLinkComponent {
  readonly uxDesign = input<string>('UX1');
  readonly role = input<string>('link');
  readonly link = input('');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
}

/**
 * The parent owns the state: in UX1 a press changes nothing by itself, as aria-pressed and the
 * icon both follow qvChecked. False is written out as the text "false" and not removed, so a
 * released button is still announced as one that toggles.
 */
@Component({
  selector: 'qv-toggle-button',
  imports: [IconComponent, MatButtonToggleModule, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-template #label>
      <ng-content />
      <qv-icon [path]="qvChecked() ? pressed : released" />
    </ng-template>
    @if (uxDesign() === 'UX3') {
      <mat-button-toggle [checked]="qvChecked()" [disabled]="qvDisabled()">
        <ng-container [ngTemplateOutlet]="label" />
      </mat-button-toggle>
    } @else if (uxDesign() === 'UX1') {
      <button type="button" [attr.aria-pressed]="qvChecked()" [disabled]="qvDisabled()">
        <ng-container [ngTemplateOutlet]="label" />
      </button>
    }
  `,
})
export class QVToggleButtonComponent {
  readonly uxDesign = input<string>('UX1');
  readonly qvChecked = input(false, { transform: booleanAttribute });
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  protected readonly pressed = mdiCheck;
  protected readonly released = mdiPlus;
}
