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
} from '@angular/core';
import { ReactiveFormsModule, type FormGroup } from '@angular/forms';
import type { FormWork } from '../../core/stored-work.ts';
import {
  AutosearchFieldComponent,
  DatepickerFieldComponent,
  DropdownFieldComponent,
  FieldBase,
  FileDropUploadComponent,
} from './fields.ts';
import { createForm, type FormField } from './form-field.ts';

/** A field of a form with its label and its error. Its type decides which control it has. */
@Component({
  selector: 'field-builder',
  imports: [
    AutosearchFieldComponent,
    DatepickerFieldComponent,
    DropdownFieldComponent,
    FileDropUploadComponent,
    ReactiveFormsModule,
  ],
  // Forms do not notify signals when a control changes.
  changeDetection: ChangeDetectionStrategy.Eager,
  styles: `
    .qv-field-label {
      margin-bottom: 2px;
    }
    .qv-field-box {
      display: flex;
      align-items: center;
      gap: var(--space-2);
      min-height: 44px;
    }
    .qv-field-box > input {
      width: 20px;
      height: 20px;
    }
    .qv-field-fault {
      color: var(--danger);
      font-size: var(--text-s);
    }
  `,
  template: `
    <div role="group" [attr.aria-label]="label()" [formGroup]="form()">
      <div class="qv-field-label" aria-hidden="true">{{ label() }}</div>
      @switch (field().type) {
        @case ('checkbox') {
          <ng-container [formGroupName]="field().name">
            @for (option of field().options; track option.key) {
              <label class="qv-field-box">
                <input type="checkbox" [formControlName]="option.key" />{{ option.label ?? option.key }}
              </label>
            }
          </ng-container>
        }
        @case ('dropdown') {
          <dropdown-field [field]="field()" [form]="form()" [reset]="reset()" />
        }
        @case ('date') {
          <datepicker [field]="field()" [form]="form()" />
        }
        @case ('autosearch') {
          <autosearch [field]="field()" [form]="form()" [reset]="reset()" [formControlName]="field().name" />
        }
        @case ('file') {
          <file-drop [field]="field()" [form]="form()" />
        }
        @case ('textarea') {
          <textarea class="qv-field" rows="3" [attr.aria-label]="label()" [formControlName]="field().name"></textarea>
        }
        @default {
          <input class="qv-field" [type]="field().type" [attr.aria-label]="label()" [formControlName]="field().name" />
        }
      }
      @if (!isValid && control.touched) {
        <span class="qv-field-fault" role="alert">{{
          control.errors?.['fault'] ?? 'Please fill in ' + label() + '.'
        }}</span>
      }
    </div>
  `,
})
export class FieldBuilderComponent extends FieldBase {
  /** True once the form was built anew. No field needs it, because each gets the new `form` as well. */
  readonly reset = input(false);
  protected readonly label = computed(() => this.field().label ?? this.field().name);
}

interface DrawnForm {
  fields: FormField[];
  form: FormGroup;
  /** True when the form was built anew. */
  reset: boolean;
}

/** A form that is built from a list of fields. Another list begins it anew. */
@Component({
  selector: 'dynamic-form-builder',
  imports: [FieldBuilderComponent, ReactiveFormsModule],
  changeDetection: ChangeDetectionStrategy.OnPush,
  styles: `
    form {
      display: grid;
      grid-template-columns: repeat(auto-fit, minmax(min(100%, 260px), 1fr));
      gap: var(--space-4);
    }
    .qv-form-foot {
      display: flex;
      grid-column: 1 / -1;
      justify-content: end;
    }
  `,
  template: `
    @let shown = drawn();
    <form novalidate [formGroup]="shown.form" (ngSubmit)="submit()">
      @for (field of shown.fields; track field) {
        <div>
          <field-builder [field]="field" [form]="shown.form" [reset]="shown.reset" />
        </div>
      }
      <div class="qv-form-foot">
        <button type="submit" class="qv-main-button">{{ buttonLabel() }}</button>
      </div>
    </form>
  `,
})
export class DynamicFormBuilderComponent {
  readonly fields = input<FormField[]>([]);
  /**
   * While it is set, the form keeps what the user has entered, also if its fields change. Clearing it begins the form
   * anew. A page sets it before it saves, and clears it after a success.
   */
  readonly errorFlag = input(false);
  readonly buttonLabel = input('Submit');
  /** Keeps the entered values on the device, so that the form has them again after the app or the session has ended. */
  readonly work = input<FormWork | null>(null);
  /** The entered values by the names of the fields; for check boxes, true or false by key. */
  readonly onSubmit = output<Record<string, unknown>>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * The fields with their text, by which an equal list is recognised. Pages may hand over equal lists again and again.
   */
  private readonly source = computed(() => ({
    fields: this.fields(),
    fieldsText: JSON.stringify(this.fields()),
    keepsEntries: Boolean(this.errorFlag()),
  }));
  protected readonly drawn = linkedSignal<ReturnType<typeof this.source>, DrawnForm>({
    source: this.source,
    computation: ({ fields, fieldsText, keepsEntries }, before) => {
      const isSame = before?.source.fieldsText === fieldsText && !before.source.keepsEntries;
      if (before && (keepsEntries || isSame)) return before.value;
      return { fields, form: createForm(fields), reset: Boolean(before) };
    },
  });

  constructor() {
    effect((onCleanup) => {
      const { form, fields } = this.drawn();
      const work = this.work();
      if (!work || !fields.length) return;
      void this.resume(form, work);
      const changes = form.valueChanges.subscribe(() => {
        if (form.dirty) work.keep(form.getRawValue() as Record<string, unknown>);
      });
      onCleanup(() => changes.unsubscribe());
    });
    inject(DestroyRef).onDestroy(() => this.work()?.end());
  }

  private async resume(form: FormGroup, work: FormWork): Promise<void> {
    const values = await work.find();
    if (!values) return;
    form.patchValue(values);
    form.markAsDirty();
    // The page around the form learns of unsaved values by this event.
    this.element.dispatchEvent(new Event('input', { bubbles: true }));
  }

  protected submit(): void {
    const { form } = this.drawn();
    form.markAllAsTouched();
    if (form.valid) this.onSubmit.emit(form.getRawValue() as Record<string, unknown>);
    else this.element.querySelector<HTMLElement>('.ng-invalid:is(input, select, textarea), .ng-invalid input')?.focus();
  }
}
