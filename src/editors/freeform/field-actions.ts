import { mdiEmailOutline, mdiOpenInNew, mdiPhoneOutline } from '@mdi/js';
import type { FormField } from '../../contract/index.ts';
import { h, icon, VeltoAlertBox } from '../../kit/index.ts';
import { bringsKeyboard, type InputField, type TextSettings } from '../../widgets/index.ts';

/** A button beside a field that uses its text: to call, to write a mail or to open a page. */
export interface FieldAction {
  kind: NonNullable<TextSettings['kind']>;
  name: string;
  picture: string;
  /** Address that the device opens for the text; empty when the text is unsuitable. */
  addressOf(text: string): string;
  /** Message for the user when the text is unsuitable. */
  refusal?: string;
  target?: string;
}

const mailAddress = /^[^\s@,;?&]+@[^\s@,;?&]+\.[^\s@.,;?&]+$/;

const actions: Record<string, FieldAction> = {
  '[phone]': {
    kind: 'tel',
    name: 'Call',
    picture: mdiPhoneOutline,
    addressOf(text) {
      const number = text.replace(/[^\d+]/g, '');
      return number && `tel:${number}`;
    },
    refusal: 'Please Enter Mobile Number.',
  },
  '[email]': {
    kind: 'email',
    name: 'Write an e-mail',
    picture: mdiEmailOutline,
    addressOf: (text) => (mailAddress.test(text) ? `mailto:${text}` : ''),
    refusal: 'Please Enter Valid Mail Id.',
  },
  '[weburl]': {
    kind: 'url',
    name: 'Open the page',
    picture: mdiOpenInNew,
    addressOf: (text) => text && (/^https?:/i.test(text) ? text : `https://${text}`),
    target: '_blank',
  },
};

/** Formats of fields that have an action because of their name, although their layout names none. */
const formatsByName: Record<string, string> = { mobile_no: '[phone]', email_addr: '[email]' };

export const getFieldAction = ({ format, name }: Pick<FormField, 'format' | 'name'>): FieldAction | undefined =>
  actions[format] ?? actions[formatsByName[name] ?? ''];

/** Adds the action's button to the field. Web pages have a button only on computers, which open them beside the app. */
export function addFieldAction(field: InputField, action: FieldAction): void {
  const { kind, name, picture, addressOf, refusal, target = '_self' } = action;
  if (kind === 'url' && bringsKeyboard()) return;
  const run = () => {
    const address = addressOf(field.value.trim());
    if (address) window.open(address, target, 'noopener');
    else if (refusal) void VeltoAlertBox.getInstance().showAlert(refusal);
  };
  const button = h('button', { type: 'button', class: 'fieldAction', 'aria-label': name, onclick: run }, icon(picture));
  field.element.append(button);
}
