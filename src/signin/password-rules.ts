import { passwordDigest } from '../contract/index.ts';
import { VeltoAlertBox } from '../kit/index.ts';

export interface NewPassword {
  /** Empty where the user has proved himself by a code. */
  old: string;
  password: string;
  confirmation: string;
}

/** What the password of a signed-in user is held against. */
export interface PasswordContext {
  /** Digest of the present password. */
  currentPassword: string;
  minLength: number;
  language: string;
  /** Names and codes of the user, each with what is said of it as a password. */
  ownTexts: [text: string, fault: string][];
}

type Rule = [isBroken: boolean, fault: string];

/** Tells the first rule that is broken. */
async function hold(rules: Rule[]): Promise<boolean> {
  const broken = rules.find(([isBroken]) => isBroken);
  if (broken) await VeltoAlertBox.getInstance().showAlert(broken[1]);
  return !broken;
}

export const checkContents = (password: string): boolean =>
  [/[A-Z]/, /[a-z]/, /[0-9]/].every((kind) => kind.test(password));

const weak = 'Password must contains atleast one Uppercase character, Lowercase character and a Digit !';

const commonRules = ({ password, confirmation }: NewPassword, minLength: number): Rule[] => [
  [password !== confirmation, 'New Password and Confirm Password do not match'],
  [/password/i.test(password), 'The word password cannot be used as password, select another password'],
  [password.length < minLength, `Minimum password length is ${minLength} characters !`],
];

/** For who has forgotten his password. */
export const isResetValid = (typed: NewPassword, minLength: number): Promise<boolean> =>
  hold([...commonRules(typed, minLength), [!checkContents(typed.password), weak]]);

/** For the signed-in user. */
export function isPassVaild(typed: NewPassword, context: PasswordContext): Promise<boolean> {
  const { old, password } = typed;
  const { currentPassword, minLength, language, ownTexts } = context;
  const rules: Rule[] = [
    [passwordDigest(old) !== currentPassword, 'Old Password is incorrect!'],
    ...commonRules(typed, minLength),
  ];
  // Other languages have letters of their own: the server judges.
  if (!checkContents(password)) return hold([...rules, [language === 'en-US', weak]]);
  const isOwn = (text: string) => text.trim().toLowerCase() === password.toLowerCase();
  return hold([
    ...rules,
    ...ownTexts.map(([text, fault]): Rule => [isOwn(text), fault]),
    [password === old, 'New Password and Old Password are same, choose different password'],
  ]);
}
