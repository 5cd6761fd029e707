import { VeltoGlobal } from '../base/index.ts';
import { h } from '../kit/index.ts';
import { Resources } from '../styles/index.ts';
import { titleOf, type StoredConnectionRecord } from './connections.ts';
import { CredentialForm, type FormOptions } from './credential-form.ts';
import type { SignInRefused } from './session.ts';
import { imageOr } from './step-screen.ts';

/** Whose connection it is, and to what. */
export function ownerOf(connection: StoredConnectionRecord): HTMLElement {
  const { curUser, curUserName, currhostUrl } = connection;
  const { deviceOS, deviceType } = VeltoGlobal.getInstance();
  const photo = imageOr(Resources.defaultUserImage.uri, {
    class: deviceOS === 'iOS' && deviceType === 'Tablet' ? 'logUserImageTab' : 'logUserImage',
    src: `${currhostUrl}/tarvex/resource/images/users/${encodeURIComponent(curUser)}.png`,
  });
  const name = h('strong', { class: 'userNameLabel' }, curUserName || curUser);
  return h('div', { class: 'connection-owner' }, photo, name, h('span', {}, titleOf(connection)));
}

/** Asks for the password of a stored connection; its user and server stand already. */
export class PasswordForm extends CredentialForm {
  constructor(connection: StoredConnectionRecord, options: Pick<FormOptions, 'signIn' | 'otherWays'>) {
    super({ userId: connection.curUser, hostUrl: connection.currhostUrl, ...options });
    this.password.label = `Enter the password for ${connection.curUser}`;
    // They stay in the form: password managers look for the user's name.
    for (const part of [this.user.element, this.server.element.parentElement]) part?.setAttribute('hidden', '');
  }

  override fail(message: string, field?: SignInRefused['field']): void {
    // Who turns a question down begins anew.
    if (!message) this.password.value = '';
    super.fail(message, field === 'password' ? field : undefined);
  }
}
