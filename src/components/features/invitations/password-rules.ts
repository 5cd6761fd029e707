import { inject, Injectable, signal, type WritableSignal } from '@angular/core';
import type { AbstractControl, ValidationErrors, Validator } from '@angular/forms';
import { askForChange, whileSaving } from '../../core/server.ts';

/** The user whose password is set. No part of his name or code may stand in the password. */
export interface PasswordUser {
  userCode?: string;
  firstName?: string;
  middleName?: string;
  lastName?: string;
}

interface PasswordRule {
  /** Key of its error. */
  id: string;
  description: string;
  /** The password is null while its field has no value. */
  isBroken(password: string | null, user: PasswordUser): boolean;
  /** "checked" when the entered password meets the rule. */
  status: WritableSignal<'unchecked' | 'checked'>;
}

const rule = (id: string, description: string, isBroken: PasswordRule['isBroken']): PasswordRule => ({
  ...{ id, description, isBroken },
  status: signal('unchecked'),
});

/** The rules of a new password, and the user whose password is set. All screens share one instance. */
@Injectable({ providedIn: 'root' })
export class PasswordRuleService {
  user: PasswordUser = {};
  readonly statusArray: readonly PasswordRule[] = [
    rule(
      'error1',
      'Password length must be equal to or more than 6 characters.',
      // The characters from "+" to "_" include digits and capitals.
      (password) => !/^[a-z!#$%&*+-_]{6,}$/.test(password ?? ''),
    ),
    rule(
      'error2',
      'Password cannot be same as user code, first / middle / last name of user.',
      (password, { userCode, firstName, middleName, lastName }) =>
        password === '' ||
        [userCode, firstName, middleName, lastName].some(
          (part) => part?.trim() && password?.toUpperCase().includes(part.trim().toUpperCase()),
        ),
    ),
    rule(
      'error3',
      'The word password cannot be used as password .',
      (password) => password === '' || Boolean(password?.toUpperCase().includes('PASSWORD')),
    ),
    rule(
      'error4',
      'The password must contain atleast one uppercase character, lowercase character and a digit.',
      (password) => ![/[A-Z]/, /[a-z]/, /[0-9]/].every((kind) => kind.test(password ?? '')),
    ),
  ];

  /** Sends a form-encoded body. Rejects with the server's reason if it refuses. */
  async changePassword(url: string, body: string): Promise<void> {
    const parameters = Object.fromEntries(new URLSearchParams(body));
    // To set the same password twice does no harm, so the request may be repeated.
    await whileSaving((signal) => askForChange({ servlet: url, method: 'POST', parameters, signal }, 'repeat'));
  }
}

/** Returns the ids of the rules that a password breaks as errors, and marks those that it meets. */
@Injectable({ providedIn: 'root' })
export class NewPasswordValidator implements Validator {
  private readonly rules = inject(PasswordRuleService);

  validate({ value }: Pick<AbstractControl<string | null>, 'value'>): ValidationErrors | null {
    const { statusArray, user } = this.rules;
    const broken = statusArray.filter(({ isBroken }) => isBroken(value, user));
    for (const one of statusArray) one.status.set(broken.includes(one) ? 'unchecked' : 'checked');
    return broken.length ? Object.fromEntries(broken.map(({ id }) => [id, true])) : null;
  }
}
