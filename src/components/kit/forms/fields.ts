/*
 * Ties the fields of a described form to the controls of its `FormGroup`. Fields built on
 * `FieldBase` look their control up by the field's name and change it directly or bind it in their
 * template. The auto-search field is a form control itself: the form hands it a value through
 * `writeValue`, and it answers through `report`, so the text it shows can differ from the value
 * the form holds. A drop-down with `dataArray` passes its work on to that field. The file field
 * stores only file names in the form and gives the files themselves to the page's `onUpload`.
 */
import {
  ChangeDetectionStrategy,
  Component,
  computed,
  Directive,
  effect,
  input,
  linkedSignal,
  signal,
  untracked,
} from '@angular/core';
import { ReactiveFormsModule, type AbstractControl, type FormGroup } from '@angular/forms';
import { PictureComponent } from '../../core/picture.ts';
import { QVAutosuggestComponent } from '../autosuggest.ts';
import { QVDateInputComponent } from '../date-input.ts';
import { asFormControl, FormControlBase } from '../form-control.ts';
import type { SuggestItem } from '../suggestions.ts';
import type { FormField } from './form-field.ts';

/** Base of fields that find their control in the form, by the name in the field's description. */
@Directive()
export abstract class FieldBase {
  /**
   * Both inputs are required, and Angular throws if they are read before they are bound. The
   * getters below therefore work in templates, effects and handlers, but not directly in a
   * constructor.
   */
  readonly field = input.required<FormField>();
  readonly form = input.required<FormGroup>();

  /**
   * The name is passed as a one-element path, because Angular splits a plain string at its dots:
   * "a.b" would be looked up as `b` within `a`. The form must have a control of this name,
   * otherwise the getters that read its state throw.
   */
  get control(): AbstractControl {
    return this.form().get([this.field().name])!;
  }
  /**
   * Read from the control at each call. Control state is not a signal, so a `computed` around it
   * would not notice when an entry becomes valid.
   */
  get isValid(): boolean {
    return this.control.valid;
  }
  get isDirty(): boolean {
    return this.control.dirty;
  }
}

/**
 * Adds only the binding to the kit's date input, which reads and writes the form's control by its
 * name. Without a label the field's name is announced.
 */
@Component({
  selector: 'datepicker',
  imports: [QVDateInputComponent, ReactiveFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-container [formGroup]="form()">
      <qv-date-input [label]="field().label ?? field().name" [formControlName]="field().name" />
    </ng-container>
  `,
})
export class DatepickerFieldComponent extends FieldBase {}

/** A text box with suggestions. The form holds the value of the entry that was picked. */
@Component({
  selector: 'autosearch',
  imports: [QVAutosuggestComponent],
  providers: [asFormControl(() => AutosearchFieldComponent)],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <qv-autosuggest
      minlength="1"
      qvPlaceholder="Type to search"
      [dataSource]="dataSource()"
      [displayMetadata]="field().displayMetadata"
      [isPophelp]="field().isPophelp"
      [qvValue]="shown()"
      [qvDisabled]="formDisabled()"
      (onSelectionChange)="choose($event)"
      (onChangeValue)="report('')"
    />
  `,
})
export class AutosearchFieldComponent extends FormControlBase<string> {
  readonly field = input.required<FormField>();
  /** Every field gets its form and whether that was built anew. This one needs neither. */
  readonly form = input<FormGroup>();
  readonly reset = input(false);
  /**
   * The text in the box, which is a label where the form holds a key.
   */
  protected readonly shown = signal('');
  /**
   * `dataArray` wins over `dataSource`, even when it is empty. An entry without a label shows its
   * key, so `{ key: 'D' }` becomes `{ key: 'D', label: 'D' }`. With neither source the list is
   * empty.
   */
  protected readonly dataSource = computed(() => {
    const { dataArray, dataSource = [] } = this.field();
    return dataArray?.map(({ key, label = key }) => ({ key, label })) ?? dataSource;
  });

  /**
   * Turns the form's key into the text to show: with `{ key: 'S', label: 'Son' }` in `dataArray`,
   * "S" shows "Son". A value that matches no entry shows as it is, and null empties the box.
   * `untracked` keeps a caller that runs in a reactive context from depending on `field`.
   */
  writeValue(value: string | null): void {
    const choice = untracked(this.field).dataArray?.find(({ key }) => key === value);
    this.shown.set(choice?.label ?? value ?? '');
  }
  /**
   * Only a pick gives the form a value. Typing reports an empty string from the template, so text
   * that was changed after a pick no longer counts as that choice, and a required field is
   * unfilled again.
   */
  protected choose({ value, displayChipText }: SuggestItem): void {
    this.shown.set(displayChipText);
    this.report(value);
    this.touched();
  }
}

/** A list to choose from. With `dataArray` it is searched by typing. */
@Component({
  selector: 'dropdown-field',
  imports: [AutosearchFieldComponent, ReactiveFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    <ng-container [formGroup]="form()">
      @if (field().dataArray) {
        <autosearch [field]="field()" [formControlName]="field().name" />
      } @else {
        <select class="qv-field" [attr.aria-label]="field().label ?? field().name" [formControlName]="field().name">
          <option value="">Choose</option>
          @for (option of field().options; track option.key) {
            <option [value]="option.key">{{ option.label ?? option.key }}</option>
          }
        </select>
      }
    </ng-container>
  `,
})
export class DropdownFieldComponent extends FieldBase {
  /** True once the form was built anew. The field does not need it. */
  readonly reset = input(false);

  constructor() {
    super();
    // `defaultVal` is only a switch, its content is not used: with 'x' and the options S and D the
    // control gets "S". A field with its own `value` is left alone. Reading `control` also tracks
    // `form`, so a form built anew gets its first option again. `setValue` does not mark the
    // control dirty, so this choice does not count as an entry by the user.
    effect(() => {
      const { defaultVal, options, value } = this.field();
      if (defaultVal && options?.length && !value) this.control.setValue(options[0]!.key);
    });
  }
}

/** Takes files, by a button or dropped. The form holds their names. */
@Component({
  selector: 'file-drop',
  imports: [PictureComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    .qv-drop {
      padding: var(--space-4);
      border: 2px dashed var(--line);
      border-radius: var(--radius);
      text-align: center;
    }
    .hovering {
      border-color: var(--mat-sys-primary);
      background: var(--mat-sys-primary-container);
    }
    label {
      display: inline-flex;
      align-items: center;
      min-height: 44px;
      color: var(--action);
      text-decoration: underline;
      cursor: pointer;
    }
    label:focus-within {
      outline: 2px solid var(--focus);
    }
    input {
      position: absolute;
      width: 1px;
      height: 1px;
      opacity: 0;
    }
    qv-picture {
      width: 96px;
      height: 96px;
    }
  `,
  template: `
    <div
      class="qv-drop"
      [class.hovering]="isHovering()"
      (dragover)="$event.preventDefault(); isHovering.set(true)"
      (dragleave)="isHovering.set(false)"
      (drop)="drop($event)"
    >
      @if (field().value) {
        <div><qv-picture [src]="$any(field().value)" [alt]="field().label ?? ''" /></div>
      }
      Drag a file here or
      <label>browse<input #files type="file" multiple (change)="upload(files.files)" /></label>
      to upload.
      @if (names()) {
        <div>{{ names() }}</div>
      }
    </div>
  `,
})
export class FileDropUploadComponent extends FieldBase {
  /**
   * Set again and again while something is dragged over the box. Leaving and dropping both have to
   * clear it, since a drop is not followed by a `dragleave`.
   */
  protected readonly isHovering = signal(false);
  /** A form that begins anew has no files yet. */
  protected readonly names = linkedSignal({ source: this.form, computation: () => '' });

  /**
   * Without `preventDefault` the browser would open the dropped file in place of the page. The
   * `dragover` handler must prevent its default too, or the browser would not allow a drop here at
   * all.
   */
  protected drop(event: DragEvent): void {
    event.preventDefault();
    this.isHovering.set(false);
    this.upload(event.dataTransfer?.files ?? null);
  }
  /**
   * An empty or missing list keeps the earlier choice. Otherwise the new names replace the old
   * ones, as in "a.txt, b.txt", and as a text that is not empty they satisfy the required check.
   * `setValue` leaves the control pristine, hence the explicit `markAsDirty`. `onUpload` comes
   * last, so the page finds the names already in the form.
   */
  protected upload(files: FileList | null): void {
    if (!files?.length) return;
    this.names.set([...files].map(({ name }) => name).join(', '));
    this.control.setValue(this.names());
    this.control.markAsDirty();
    this.field().onUpload?.(files);
  }
}
