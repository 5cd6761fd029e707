import { passwordDigest } from '../../contract/index.ts';
import { SignInRefused } from './account.ts';

export interface NewPassword {
  /** The old password; empty if the user has entered a code instead. */
  old: string;
  password: string;
  confirmation: string;
}

/** Data that the new password is checked against. */
export interface PasswordContext {
  /** Digest of the present password; empty where a native shell has signed the user in, and only the server knows. */
  currentPassword: string;
  minLength: number;
  language: string;
  /** Names and codes of the user, each with the message if it is used as a password. */
  ownTexts: [text: string, fault: string][];
}

type Rule = [isBroken: boolean, fault: string];

/** Throws an error that lists all broken rules. */
function hold(rules: Rule[]): true {
  const broken = rules.filter(([isBroken]) => isBroken).map(([, fault]) => fault);
  if (broken.length) throw new SignInRefused(broken.join('\n'));
  return true;
}

export const oldIsWrong = 'Old Password is incorrect!';

export const checkContents = (password: string): boolean =>
  [/[A-Z]/, /[a-z]/, /[0-9]/].every((kind) => kind.test(password));

const weak = 'Password must contains atleast one Uppercase character, Lowercase character and a Digit !';

const commonRules = ({ password, confirmation }: NewPassword, minLength: number): Rule[] => [
  [password !== confirmation, 'New Password and Confirm Password do not match'],
  [/password/i.test(password), 'The word password cannot be used as password, select another password'],
  [password.length < minLength, `Minimum password length is ${minLength} characters !`],
];

/** Checks the new password of a user who has forgotten his old one. Throws if it breaks a rule. */
export const isResetValid = (typed: NewPassword, minLength: number): true =>
  hold([...commonRules(typed, minLength), [!checkContents(typed.password), weak]]);

/** Checks the new password of a signed-in user, also against his old password and his names. */
export function isPassVaild(typed: NewPassword, context: PasswordContext): true {
  const { old, password } = typed;
  const { currentPassword, minLength, language, ownTexts } = context;
  const rules: Rule[] = [
    [currentPassword !== '' && passwordDigest(old) !== currentPassword, oldIsWrong],
    ...commonRules(typed, minLength),
  ];
  // Other languages have other letters, so the server decides.
  if (!checkContents(password)) return hold([...rules, [language === 'en-US', weak]]);
  const isOwn = (text: string) => text.trim().toLowerCase() === password.toLowerCase();
  return hold([
    ...rules,
    ...ownTexts.map(([text, fault]): Rule => [isOwn(text), fault]),
    [password === old, 'New Password and Old Password are same, choose different password'],
  ]);
}
