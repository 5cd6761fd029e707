/*
 * These directives add checks to form controls by attribute. Each one registers itself with
 * Angular's forms as a validator, and the form calls its `validate` with the control, where null
 * means valid. The base class links signal inputs to the form: an effect reads them through
 * `watch` and calls the callback that the form has registered. Pattern validators differ only in
 * their expression and in the key of their error, while the text area has rules of its own.
 */
import { booleanAttribute, Directive, effect, forwardRef, input, type Type } from '@angular/core';
import { NG_VALIDATORS, type AbstractControl, type ValidationErrors, type Validator } from '@angular/forms';

/**
 * `useExisting` hands the form the directive itself, whose inputs the template has set; a new
 * instance would not have them. The function and `forwardRef` delay the lookup of the class, as
 * the decorator names it before it is defined. `multi` lets several validators stand on one
 * control.
 */
const validator = (type: () => Type<Validator>) => ({
  provide: NG_VALIDATORS,
  useExisting: forwardRef(type),
  multi: true,
});

/** Base of the kit's validators. The form validates again when an input of the validator has changed. */
@Directive()
abstract class KitValidator implements Validator {
  /**
   * Does nothing until the form registers its callback, so the effect may run before that.
   */
  private notify = () => {};

  constructor() {
    effect(() => {
      // The effect runs again only for signals that are read here. A subclass that leaves an input
      // out of `watch` gets no new validation when that input changes.
      this.watch();
      this.notify();
    });
  }
  registerOnValidatorChange(notify: () => void): void {
    this.notify = notify;
  }
  /** Reads the inputs that it validates by. */
  protected abstract watch(): void;
  abstract validate(control: AbstractControl): ValidationErrors | null;
}

/** Checks a value against a pattern while `validation` is on. The error stands under the validator's name. */
@Directive()
abstract class PatternValidator extends KitValidator {
  /**
   * Typed as a plain function, which a signal input satisfies. With undefined there is no check.
   */
  abstract readonly expression: () => string | RegExp | undefined;
  readonly invalidMessage = input<string>();
  readonly validation = input(false, { transform: booleanAttribute });
  protected abstract readonly kind: string;

  protected watch(): void {
    this.validation();
    this.expression();
    this.invalidMessage();
  }
  validate({ value }: AbstractControl): ValidationErrors | null {
    const expression = this.expression();
    // `search` takes a string or a RegExp, gives -1 for no match and ignores `lastIndex`, so a
    // global expression works the same on each call. Null is checked as "", so an empty field
    // fails a pattern that needs characters.
    if (!this.validation() || expression === undefined || String(value ?? '').search(expression) >= 0) return null;
    // The key comes from the subclass, as in `{ number: { message: '...' } }`, so errors of
    // different kinds can stand side by side on one control.
    return { [this.kind]: { message: this.invalidMessage() } };
  }
}

@Directive({ selector: '[email-validator]', providers: [validator(() => EmailValidatorDirective)] })
export class EmailValidatorDirective extends PatternValidator {
  /**
   * There is no default, so any value passes until the template gives an expression, even with
   * `validation` on.
   */
  readonly expression = input<string | RegExp>();
  protected readonly kind = 'email';
}

@Directive({ selector: '[phone-validator]', providers: [validator(() => PhoneValidatorDirective)] })
export class PhoneValidatorDirective extends PatternValidator {
  readonly expression = input<string | RegExp>();
  protected readonly kind = 'phone';
}

/** Two, three and five digits, with single hyphens or blanks between them. */
@Directive({ selector: '[number-validator]', providers: [validator(() => NumberValidatorDirective)] })
export class NumberValidatorDirective extends PatternValidator {
  /**
   * A plus may come first: "+12-345 67890" passes, while "123-45-67890" fails, as its groups are
   * cut elsewhere.
   */
  readonly expression = input<string | RegExp>(/^\+?\d{2}[- ]?\d{3}[- ]?\d{5}$/);
  protected readonly kind = 'number';
}

@Directive({ selector: '[password-validator]', providers: [validator(() => PasswordValidatorDirective)] })
export class PasswordValidatorDirective extends PatternValidator {
  /**
   * Each lookahead searches from the start, so the four kinds of character may come in any order.
   * "Abcdef1!" passes with exactly eight; "Abcdefg1" fails for want of a sign.
   */
  readonly expression = input<string | RegExp>(/^(?=.*\d)(?=.*[!@#$%^&*])(?=.*[a-z])(?=.*[A-Z]).{8,}$/);
  protected readonly kind = 'password';
}

@Directive({ selector: '[text-area-validator]', providers: [validator(() => TextAreaValidatorDirective)] })
export class TextAreaValidatorDirective extends KitValidator {
  readonly required = input(false, { transform: booleanAttribute });
  readonly requiredMessage = input('Please enter some text');
  readonly invalidMessage = input('Please enter valid text');

  protected watch(): void {
    this.required();
  }
  validate({ value }: AbstractControl): ValidationErrors | null {
    const text = String(value ?? '');
    // An empty text is wrong only when one is required, but a text of blanks alone is wrong in
    // either case. The message stands directly in the error object, not under a kind as with the
    // pattern validators.
    if (!text) return this.required() ? { message: this.requiredMessage() } : null;
    return text.trim() ? null : { message: this.invalidMessage() };
  }
}

/** Accepts any text. It lets forms name a validator on a text box as on all other fields. */
@Directive({ selector: '[textbox-validator]', providers: [validator(() => TextboxValidatorDirective)] })
export class TextboxValidatorDirective implements Validator {
  readonly invalidMessage = input<string>();
  readonly validation = input(false, { transform: booleanAttribute });
  validate = () => null;
}
