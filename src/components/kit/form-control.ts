import { Directive, forwardRef, signal, type Type } from '@angular/core';
import { NG_VALUE_ACCESSOR, type ControlValueAccessor } from '@angular/forms';

/** Registers a control of the kit with the form that it stands in. */
export const asFormControl = (type: () => Type<ControlValueAccessor>) => ({
  provide: NG_VALUE_ACCESSOR,
  useExisting: forwardRef(type),
  multi: true,
});

/** Base of controls whose value a form can read and set. They call `report` with each new value. */
@Directive()
export abstract class FormControlBase<Value> implements ControlValueAccessor {
  protected readonly formDisabled = signal(false);
  protected report: (value: Value) => void = () => {};
  protected touched = () => {};

  abstract writeValue(value: Value | null): void;
  registerOnChange(report: (value: Value) => void): void {
    this.report = report;
  }
  registerOnTouched(touched: () => void): void {
    this.touched = touched;
  }
  setDisabledState(isDisabled: boolean): void {
    this.formDisabled.set(isDisabled);
  }
}
