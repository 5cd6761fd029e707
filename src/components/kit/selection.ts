/*
 * Choice controls that draw either the browser's own element or the framework's, depending on
 * uxDesign; the switch has a single look. The checkbox, switch and select are form controls:
 * writeValue puts the form's value into a signal without emitting, while a user's action sets the
 * signal, calls report and then emits qvChange. The radio button stands apart, holding no state
 * and only emitting its value. Checkbox and radio button hand their native input and label as
 * templates to a shared component that puts them in order, and the select builds its list from
 * hidden option components.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  contentChildren,
  input,
  linkedSignal,
  output,
  signal,
  ViewEncapsulation,
  type TemplateRef,
} from '@angular/core';
import { MatCheckboxModule } from '@angular/material/checkbox';
import { MatRadioModule } from '@angular/material/radio';
import { MatSelectModule } from '@angular/material/select';
import { asFormControl, FormControlBase } from './form-control.ts';
import { QVOptionComponent } from './texts.ts';

/**
 * A native box or button with its label. The `position` of the label is "before" or "after"; any other draws nothing.
 */
@Component({
  selector: 'qv-labelled',
  imports: [NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  // The styles must reach the input, which comes from the template of another component.
  encapsulation: ViewEncapsulation.None,
  styles: `
    .qv-labelled {
      display: inline-flex;
      align-items: center;
      gap: var(--space-2);
      min-height: 44px;
    }
    .qv-labelled > input {
      width: 20px;
      height: 20px;
    }
  `,
  template: `
    @if (parts().length) {
      <label class="qv-labelled">
        @for (part of parts(); track part) {
          <ng-container [ngTemplateOutlet]="part" />
        }
      </label>
    }
  `,
})
export class LabelledComponent {
  /**
   * Both templates are declared in the component that uses this one, so their bindings and
   * handlers keep working on that component; here they are only placed.
   */
  readonly label = input.required<TemplateRef<unknown>>();
  readonly input = input.required<TemplateRef<unknown>>();
  readonly position = input.required<string>();
  /**
   * "before" gives label then input, "after" input then label. Another word, such as "above",
   * finds no entry and gives an empty list, so not even the label element is drawn.
   */
  protected readonly parts = computed(() => {
    const parts = { before: [this.label(), this.input()], after: [this.input(), this.label()] };
    return parts[this.position() as keyof typeof parts] ?? [];
  });
}

/**
 * A box to tick. For boxes, radio buttons and selects, the `uxDesign` "UX1" draws the browser's own element, and "UX3"
 * the framework's.
 */
@Component({
  selector: 'qv-checkbox',
  imports: [LabelledComponent, MatCheckboxModule, NgTemplateOutlet],
  providers: [asFormControl(() => QVCheckboxComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-template #label><ng-content /></ng-template>
    <ng-template #box>
      <input
        [name]="qvName()"
        [type]="qvType()"
        [required]="qvRequired()"
        [checked]="isChecked()"
        [value]="qvValue()"
        [indeterminate]="qvIndeterminate()"
        [id]="qvId()"
        [attr.align]="qvAlign()"
        [disabled]="isDisabled()"
        (change)="change($event)"
        (blur)="touched()"
      />
    </ng-template>
    @if (uxDesign() === 'UX3') {
      <mat-checkbox
        [checked]="isChecked()"
        [indeterminate]="qvIndeterminate()"
        [disabled]="isDisabled()"
        [required]="qvRequired()"
        [labelPosition]="qvLabelPosition() === 'before' ? 'before' : 'after'"
        (change)="change($event)"
      >
        <ng-container [ngTemplateOutlet]="label" />
      </mat-checkbox>
    } @else if (uxDesign() === 'UX1') {
      <qv-labelled [label]="label" [input]="box" [position]="qvLabelPosition()" />
    }
  `,
})
export class QVCheckboxComponent extends FormControlBase<boolean> {
  /**
   * Compared exactly: a value other than "UX1" or "UX3" matches no branch of the template, and
   * nothing is drawn.
   */
  readonly uxDesign = input<string>('UX1');
  /**
   * Name, type, value, id and alignment reach only the native box of "UX1".
   */
  readonly qvName = input('');
  readonly qvType = input('checkbox');
  /**
   * booleanAttribute makes the bare attribute count as true and the text "false" as false, so it
   * can be written without a binding.
   */
  readonly qvRequired = input(false, { transform: booleanAttribute });
  readonly qvChecked = input(false, { transform: booleanAttribute });
  /**
   * Goes to the element only. The form is given true or false, not this value.
   */
  readonly qvValue = input<unknown>('on');
  readonly qvIndeterminate = input(false, { transform: booleanAttribute });
  readonly qvId = input('');
  readonly qvAlign = input<string>();
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  /**
   * The two designs treat other words differently: "above" draws nothing in "UX1", but puts the
   * label after the box in "UX3".
   */
  readonly qvLabelPosition = input<string>('after');
  /** The event of the box that was ticked. */
  readonly qvChange = output<unknown>();
  /**
   * Starts from qvChecked and may then be overwritten by the form or the user. With qvChecked at
   * false, a tick makes this true, and it stays so until qvChecked changes or something else is
   * written.
   */
  protected readonly isChecked = linkedSignal(() => this.qvChecked());
  /**
   * Either side can disable the box, and enabling it needs both to agree.
   */
  protected readonly isDisabled = computed(() => this.qvDisabled() || this.formDisabled());

  /**
   * Null unticks the box. Nothing is reported from here, so a write by the form does not come back
   * to it as a user's change.
   */
  writeValue(value: boolean | null): void {
    this.isChecked.set(Boolean(value));
  }
  /**
   * The framework's event carries checked itself, while a browser event has it on its target; the
   * "in" test tells them apart. The signal is set first because report reads it, and listeners of
   * qvChange run last, receiving the event in whichever form it came.
   */
  protected change(event: Event | { checked: boolean }): void {
    this.isChecked.set('checked' in event ? event.checked : (event.target as HTMLInputElement).checked);
    this.report(this.isChecked());
    this.qvChange.emit(event);
  }
}

/**
 * A radio button that keeps no choice of its own: qvChecked stays as the parent set it, whatever
 * the user presses. The parent learns of a choice through change and has to store it. Unlike the
 * other controls here, it offers no form accessor, so ngModel cannot stand on it.
 */
@Component({
  selector: 'qv-radio-button',
  imports: [LabelledComponent, MatRadioModule, NgTemplateOutlet],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-template #label><ng-content /></ng-template>
    <ng-template #button>
      <input
        [type]="qvType()"
        [id]="qvId()"
        [name]="name()"
        [required]="qvRequired()"
        [disabled]="qvDisabled()"
        [checked]="qvChecked()"
        [value]="qvValue()"
        (change)="changeInput($event)"
      />
    </ng-template>
    @if (uxDesign() === 'UX3') {
      <mat-radio-button
        [name]="name()"
        [value]="qvValue()"
        [checked]="qvChecked()"
        [disabled]="qvDisabled()"
        [labelPosition]="qvLabelPosition() === 'before' ? 'before' : 'after'"
        (change)="change.emit(qvValue())"
      >
        <ng-container [ngTemplateOutlet]="label" />
      </mat-radio-button>
    } @else if (uxDesign() === 'UX1') {
      <qv-labelled [label]="label" [input]="button" [position]="qvLabelPosition()" />
    }
  `,
})
export class QVRadioButtonComponent {
  readonly uxDesign = input<string>('UX1');
  /**
   * Emitted with its type intact: the plain attribute qvValue="7" yields the text "7", a binding
   * to 7 yields the number.
   */
  readonly qvValue = input<unknown>();
  readonly qvLabelPosition = input<string>('after');
  readonly qvType = input('radio');
  readonly qvId = input('');
  /** Radio buttons of one name exclude each other. */
  readonly name = input('');
  readonly qvRequired = input(false, { transform: booleanAttribute });
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  readonly qvChecked = input(false, { transform: booleanAttribute });
  /** The value that the button stands for. */
  readonly change = output<unknown>();

  /**
   * Serves the native button only; the framework's button emits straight from the template.
   * Without the stop, a parent's (change) handler would run twice for one press, once with the
   * value and once with the bubbling event.
   */
  protected changeInput(event: Event): void {
    // The browser's own event would also reach listeners of `change`.
    event.stopPropagation();
    // Read from the input property, as the element's own value would always be text.
    this.change.emit(this.qvValue());
  }
}

/**
 * An on/off button that assistive technology hears as a switch, its state given by aria-checked.
 * The type "button" keeps a press from submitting a surrounding form.
 */
@Component({
  selector: 'qv-switch',
  providers: [asFormControl(() => QVSwitchComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <button
      type="button"
      role="switch"
      class="switch-track"
      [attr.aria-checked]="isOn()"
      [attr.aria-label]="qvName()"
      [disabled]="formDisabled()"
      (click)="toggle()"
      (blur)="touched()"
    ></button>
  `,
})
export class QVSwitchComponent extends FormControlBase<boolean> {
  /**
   * Serves as the accessible label of the button, which has no text of its own.
   */
  readonly qvName = input('');
  /** Changes nothing, because every switch is rounded. */
  readonly isRounded = input(false, { transform: booleanAttribute });
  /** Reports whether the switch is on. */
  readonly qvChange = output<boolean>();
  /**
   * Off until the form writes a value or the user presses; there is no input for a starting state.
   */
  protected readonly isOn = signal(false);

  /**
   * Null counts as off, and nothing is emitted.
   */
  writeValue(value: boolean | null): void {
    this.isOn.set(Boolean(value));
  }
  /**
   * Flips before reporting, so that the form and the listeners both get the new state: from off, a
   * press sends true to each.
   */
  protected toggle(): void {
    this.isOn.update((on) => !on);
    this.report(this.isOn());
    this.qvChange.emit(this.isOn());
  }
}

/**
 * A select whose options are written as qv-option children. These are projected into a hidden
 * block, so that their text exists in the page and can be read, and the visible list is then built
 * from them.
 */
@Component({
  selector: 'qv-select',
  imports: [MatSelectModule],
  providers: [asFormControl(() => QVSelectComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-hidden {
      display: none;
    }
    select {
      width: 100%;
    }
  `,
  template: `
    <div class="qv-hidden"><ng-content select="qv-option" /></div>
    @if (uxDesign() === 'UX3') {
      <mat-select [value]="value()" [disabled]="formDisabled()" [aria-label]="label()" (valueChange)="choose($event)">
        @for (option of options(); track option.id()) {
          <mat-option [value]="option.value()" [disabled]="option.disabled()">{{ option.viewValue }}</mat-option>
        }
      </mat-select>
    } @else if (uxDesign() === 'UX1') {
      <select [disabled]="formDisabled()" [attr.aria-label]="label()" (change)="chooseAt($event)" (blur)="touched()">
        @for (option of options(); track option.id()) {
          <option [selected]="option.value() === value()" [disabled]="option.disabled()">{{ option.viewValue }}</option>
        }
      </select>
    }
  `,
})
export class QVSelectComponent extends FormControlBase<unknown> {
  readonly uxDesign = input<string>('UX1');
  readonly label = input('');
  /** The value of the option that was chosen. */
  readonly qvChange = output<unknown>();
  /**
   * In the order of the content, which is also the order of the drawn list; chooseAt relies on
   * this to turn an index into an option.
   */
  protected readonly options = contentChildren(QVOptionComponent);
  /**
   * The native list marks an option as selected by strict equality, so the number 2 does not match
   * an option whose value is the text "2".
   */
  protected readonly value = signal<unknown>(undefined);

  writeValue(value: unknown): void {
    this.value.set(value);
  }
  /**
   * The native options carry no value, since the browser would turn it into text; the index leads
   * back to the original. With options 1 and 2, choosing "Two" gives index 1 and so the number 2.
   * An index of -1 finds no option and passes undefined on.
   */
  protected chooseAt({ target }: Event): void {
    this.choose(this.options()[(target as HTMLSelectElement).selectedIndex]?.value());
  }
  /**
   * Both designs end here, the framework's list with the value directly and the native one by way
   * of chooseAt.
   */
  protected choose(value: unknown): void {
    this.value.set(value);
    this.report(value);
    this.qvChange.emit(value);
  }
}
