import { VeltoGlobal } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { Resources } from '../../styles/index.ts';
import type { SignInRefused } from '../account/account.ts';
import { titleOf, type StoredConnectionRecord } from '../account/connections.ts';
import { CredentialForm, type FormOptions } from './credential-form.ts';
import { imageOr } from './step-screen.ts';

/** The user's picture and name, and the connection's name. */
export function createOwner(connection: StoredConnectionRecord): HTMLElement {
  const { curUser, curUserName, currhostUrl } = connection;
  const { deviceOS, deviceType } = VeltoGlobal.getInstance();
  const photo = imageOr(Resources.defaultUserImage.uri, {
    class: deviceOS === 'iOS' && deviceType === 'Tablet' ? 'logUserImageTab' : 'logUserImage',
    src: `${currhostUrl}/tarvex/resource/images/users/${encodeURIComponent(curUser)}.png`,
  });
  const name = h('strong', { class: 'userNameLabel' }, curUserName || curUser);
  return h('div', { class: 'connection-owner' }, photo, name, h('span', {}, titleOf(connection)));
}

/** The sign-in form of a stored connection, which only asks for the password. */
export class PasswordForm extends CredentialForm {
  constructor(connection: StoredConnectionRecord, options: Pick<FormOptions, 'signIn' | 'otherButtons'>) {
    super({ userId: connection.curUser, hostUrl: connection.currhostUrl, ...options });
    this.password.label = `Enter the password for ${connection.curUser}`;
    // Hidden, not removed: password managers need the user's name.
    for (const part of [this.user.element, this.server.element.parentElement]) part?.setAttribute('hidden', '');
  }

  override fail(message: string, field?: SignInRefused['field']): void {
    // There is no message when the user himself has stopped the sign-in, for instance at the choice of a site.
    if (!message) this.password.value = '';
    super.fail(message, field === 'password' ? field : undefined);
  }
}
