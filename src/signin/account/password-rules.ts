import { passwordDigest } from '../../contract/index.ts';
import { SignInRefused } from './account.ts';

/** The texts as they were typed. Blanks at the ends are sent, but do not count in the rules for the content. */
export interface NewPassword {
  /** The old password; empty if the user has entered a code instead. */
  oldPassword: string;
  password: string;
  confirmation: string;
}

/** Data that the new password is checked against. */
export interface PasswordContext {
  /** Digest of the present password. Empty if a native shell has signed the user in: then only the server knows it. */
  currentDigest: string;
  minLength: number;
  language: string;
  /** Names and codes of the user, each with the message if it is used as a password. */
  ownTexts: [text: string, fault: string][];
}

type Rule = [isBroken: boolean, fault: string];

/** The user has entered a wrong old password, whatever else is wrong with the new one. */
export class OldPasswordWrong extends SignInRefused {}

/** Throws an error that lists all broken rules. */
function throwIfBroken(rules: Rule[], Refusal = SignInRefused): void {
  const broken = rules.filter(([isBroken]) => isBroken).map(([, fault]) => fault);
  if (broken.length) throw new Refusal(broken.join('\n'));
}

export const oldIsWrong = 'Old Password is incorrect!';

/** Whether a password has an uppercase letter, a lowercase letter and a digit. */
const checkContents = (password: string): boolean => [/[A-Z]/, /[a-z]/, /[0-9]/].every((kind) => kind.test(password));

const weak = 'Password must contains atleast one Uppercase character, Lowercase character and a Digit !';

const commonRules = ({ password, confirmation }: NewPassword, minLength: number): Rule[] => [
  [password !== confirmation, 'New Password and Confirm Password do not match'],
  [/password/i.test(password), 'The word password cannot be used as password, select another password'],
  [password.trim().length < minLength, `Minimum password length is ${minLength} characters !`],
];

/** Checks the new password of a user who has forgotten his old one. Throws if it breaks a rule. */
export const checkResetPassword = (typed: NewPassword, minLength: number): void =>
  throwIfBroken([...commonRules(typed, minLength), [!checkContents(typed.password), weak]]);

/** Checks the new password of a signed-in user, also against his old password and names. Throws if it breaks a rule. */
export function isPassVaild(typed: NewPassword, context: PasswordContext): true {
  const { oldPassword } = typed;
  const password = typed.password.trim();
  const { currentDigest, minLength, language, ownTexts } = context;
  const isOwn = (text: string) => text.trim().toLowerCase() === password.toLowerCase();
  // Only English passwords need all three kinds. For others the server decides, also about names and the old password.
  const contentRules: Rule[] = checkContents(password)
    ? [
        ...ownTexts.map(([text, fault]): Rule => [isOwn(text), fault]),
        [password === oldPassword, 'New Password and Old Password are same, choose different password'],
      ]
    : [[language === 'en-US', weak]];
  const isOldWrong = currentDigest !== '' && passwordDigest(oldPassword) !== currentDigest;
  throwIfBroken(
    [[isOldWrong, oldIsWrong], ...commonRules(typed, minLength), ...contentRules],
    isOldWrong ? OldPasswordWrong : SignInRefused,
  );
  return true;
}
