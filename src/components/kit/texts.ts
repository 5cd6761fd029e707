/*
 * Text entry and the small parts around it: options, labels, error messages, attachment pictures
 * and a field with a clear button. One class stands behind six text elements and reads its tag
 * name once, at creation, to settle the input type or a text area. Typed text goes into a signal
 * and on to the form through report, and the form's own writes come back through writeValue. The
 * clearable field is not a form control and shares its text with the parent through a model
 * instead.
 */
import { NgTemplateOutlet } from '@angular/common';
import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  ElementRef,
  inject,
  input,
  model,
  signal,
} from '@angular/core';
import { FormsModule, type AbstractControl } from '@angular/forms';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { mdiClose } from '@mdi/js';
import { IconComponent } from '../core/icon.ts';
import { asFormControl, FormControlBase } from './form-control.ts';

/**
 * Shared by the options of the whole page, so default ids do not repeat from one select to
 * another. It also advances for an option that is given an id, because the default is worked out
 * before inputs are set.
 */
let optionCount = 0;

/** An option of a select. It draws nothing itself. */
@Component({ selector: 'qv-option', changeDetection: ChangeDetectionStrategy.OnPush, template: '<ng-content />' })
export class QVOptionComponent {
  readonly value = input<unknown>();
  /**
   * The select tracks its list by this, so ids set by hand must differ within one select.
   */
  readonly id = input(`qv-option-${optionCount++}`);
  readonly disabled = input(false, { transform: booleanAttribute });
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * Reads the element's text at each access, with the outer spaces cut: " One " gives "One". It is
   * no signal, so a change of the text alone does not notify a reader.
   */
  get viewValue(): string {
    return this.element.textContent?.trim() ?? '';
  }
}

/**
 * Wraps its content in a label element, so a native field placed inside is labelled without an id.
 * The class name must be spelled alike in the styles and the template.
 */
@Component({
  selector: 'qv-label',
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: '.labelPostion { display: table }', // the suite's own spelling
  template: `<label [class.labelPostion]="align() === 'top'"><ng-content /></label>`,
})
export class QVLabelComponent {
  /**
   * Only "top" has an effect, making the label a table box; other values leave it inline.
   */
  readonly align = input<string>();
}

/** Kinds of text entry by their elements; the keyboard of a phone follows them. */
const inputTypes: Record<string, string> = {
  'QV-EMAIL': 'email',
  'QV-NUMBER': 'tel',
  'QV-PASSWORD': 'password',
  'QV-PHONE': 'tel',
};

/**
 * Text entry: plain in "UX1", with its label above it in "UX2", as the framework's field in "UX3". A form holds its
 * text, and the validators of the kit stand on it: `<qv-email label="E-mail" [(ngModel)]="mail" email-validator />`.
 */
@Component({
  selector: 'qv-textbox, qv-email, qv-number, qv-password, qv-phone, qv-textarea',
  imports: [MatFormFieldModule, MatInputModule, NgTemplateOutlet],
  providers: [asFormControl(() => QVTextComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-text-above {
      display: grid;
      gap: 4px;
    }
    input,
    textarea {
      width: 100%;
    }
  `,
  template: `
    <ng-template #field>
      @if (isArea) {
        <textarea
          [attr.aria-label]="label()"
          [disabled]="isDisabled()"
          [value]="text()"
          (input)="enter($event)"
          (blur)="touched()"
        ></textarea>
      } @else {
        <input
          [type]="type"
          [attr.aria-label]="label()"
          [disabled]="isDisabled()"
          [value]="text()"
          (input)="enter($event)"
          (blur)="touched()"
        />
      }
    </ng-template>
    @switch (uxDesign()) {
      @case ('UX1') {
        <ng-container [ngTemplateOutlet]="field" />
      }
      @case ('UX2') {
        <label class="qv-text-above">{{ label() }}<ng-container [ngTemplateOutlet]="field" /></label>
      }
      @case ('UX3') {
        <mat-form-field>
          <mat-label>{{ label() }}</mat-label>
          @if (isArea) {
            <textarea
              matInput
              [disabled]="isDisabled()"
              [value]="text()"
              (input)="enter($event)"
              (blur)="touched()"
            ></textarea>
          } @else {
            <input
              matInput
              [type]="type"
              [disabled]="isDisabled()"
              [value]="text()"
              (input)="enter($event)"
              (blur)="touched()"
            />
          }
        </mat-form-field>
      }
    }
  `,
})
export class QVTextComponent extends FormControlBase<string> {
  readonly uxDesign = input<string>('UX1');
  readonly label = input('');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  protected readonly text = signal('');
  /**
   * The component's own input and the form can each disable the field, and neither can override
   * the other.
   */
  protected readonly isDisabled = computed(() => this.qvDisabled() || this.formDisabled());
  /**
   * Must stay above isArea and type, since fields are initialised in order and both read it. Being
   * upper case, it fits the keys of inputTypes.
   */
  private readonly tag = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement.tagName;
  protected readonly isArea = this.tag === 'QV-TEXTAREA';
  /**
   * QV-TEXTBOX has no entry and falls back to "text". QV-NUMBER becomes "tel", so what is typed
   * stays text and is not converted to a number.
   */
  protected readonly type = inputTypes[this.tag] ?? 'text';

  /**
   * Null becomes the empty text, so the signal always holds a string. The form is not told of its
   * own write.
   */
  writeValue(value: string | null): void {
    this.text.set(value ?? '');
  }
  /**
   * Runs at every input event and not only on leaving the field, so the form and its validators
   * follow each keystroke. The cast also covers the text area, which has a value property too.
   */
  protected enter({ target }: Event): void {
    this.text.set((target as HTMLInputElement).value);
    this.report(this.text());
  }
}

/** The errors that the kit's validators have found in a control. */
@Component({
  selector: 'qv-error-list',
  changeDetection: ChangeDetectionStrategy.Eager,
  styles: '.qv-error { color: var(--danger); font-size: var(--text-s) }',
  template: `
    @for (message of listOfErrors(); track $index) {
      <div class="qv-error" role="alert">{{ message }}</div>
    }
  `,
})
export class QVErrorListComponent {
  /**
   * The errors of a control are a plain property that no signal announces, so the component uses
   * eager change detection and reads them anew at each check.
   */
  readonly control = input.required<AbstractControl>();

  /** An error carries its message itself, or under its validator's name. */
  listOfErrors(): string[] {
    // A control without errors has null here, which becomes an empty list.
    const errors = Object.values(this.control().errors ?? {}) as (string | { message?: string })[];
    // An entry { email: { message: 'Wrong' } } and an entry { message: 'Wrong' } both give
    // "Wrong". Angular's own { required: true } has no message; it turns into empty text and is
    // filtered out, so no blank alert is drawn.
    return errors.map((error) => (typeof error === 'string' ? error : (error.message ?? ''))).filter(Boolean);
  }
}

/** An attached picture under a mask. */
@Component({
  selector: 'qv-attachment-image',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <div class="img-mask" [class.img-mask-icon]="attachType() === 'Icon'"></div>
    <div [class]="isSmallIcon() ? 'qv-small-image-icon' : 'qv-image-icon'">
      @if (src()) {
        <img [src]="src()" [alt]="alt()" />
      }
    </div>
  `,
})
export class QVAttachmentImageComponent {
  /**
   * The exact word "Icon" adds the icon style to the mask; other kinds keep the plain mask.
   */
  readonly attachType = input('');
  /**
   * Has no attribute transform, so it needs a binding to a boolean.
   */
  readonly isSmallIcon = input(false);
  /**
   * While empty, no img element is made, though the mask and the frame are still drawn.
   */
  readonly src = input('');
  readonly alt = input('');
}

/** Text entry that can be emptied at once. */
@Component({
  selector: 'qv-clear-input',
  imports: [FormsModule, IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    :host {
      display: flex;
    }
    /* The component's own button replaces the browser's. */
    input::-webkit-search-cancel-button {
      display: none;
    }
  `,
  template: `
    <input type="search" class="qv-field" [placeholder]="label()" [attr.aria-label]="label()" [(ngModel)]="value" />
    @if (value()) {
      <button type="button" class="qv-icon-button" aria-label="Clear" (click)="_clearInput($event)">
        <qv-icon [path]="clear" />
      </button>
    }
  `,
})
export class QVClearInputComponent {
  readonly label = input('');
  /**
   * Typing and clearing both write here, and a parent bound with [(value)] receives each change.
   * The clear button exists only while this is not empty.
   */
  readonly value = model('');
  protected readonly clear = mdiClose;
  /**
   * Keeps the click from reaching listeners around the component. Setting the empty text also
   * removes the button that was just pressed.
   */
  _clearInput(event: Event): void {
    event.stopPropagation();
    this.value.set('');
  }
}
