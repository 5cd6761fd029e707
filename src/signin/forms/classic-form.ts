import { isPersistent, isTrue, VeltoGlobal, type DeviceType } from '../../base/index.ts';
import { h } from '../../kit/index.ts';
import { deviceValue } from '../../storage/index.ts';
import { account, SignInRefused } from '../account/account.ts';
import { findSecret, tryWriteSecret } from '../account/secrets.ts';
import { CredentialForm, list, type FormOptions, type SignInEntry } from './credential-form.ts';

const storedUser = deviceValue('USERNAME');
/** Whether the last user has ticked "Save Password": "true" or "false". */
const keepsPassword = deviceValue('SAVEPASSWORD');

/** The sign-in form of an app without stored connections. It remembers its last user itself. */
export class ClassicForm extends CredentialForm {
  private readonly device = list('Device Preference', 'login-device', { Mobile: 'Mobile', Tablet: 'Tablet' });
  private readonly offline = h('input', { type: 'checkbox' });
  private readonly keep = h('input', { type: 'checkbox' });

  constructor(options: FormOptions) {
    super(options);
    const state = VeltoGlobal.getInstance();
    this.device.value = state.deviceType;
    this.device.control.disabled = state.deviceLocked;
    this.password.element.after(
      this.device.element,
      h('label', { class: 'sign-in-check loginText' }, this.offline, 'Work Offline'),
      h('label', { class: 'sign-in-check loginText' }, this.keep, 'Save Password'),
    );
    this.element.prepend(h('h2', { class: 'authenTitle' }, 'Credential'));
    this.listen(this.offline, 'change', () => {
      for (const { control } of [this.server, this.protocol]) control.disabled = this.offline.checked;
    });
    if (isPersistent()) void this.recall();
    // Without web storage the device remembers nothing.
    else this.offline.disabled = this.keep.disabled = true;
  }

  /** Fills in what was stored for the last user. */
  private async recall(): Promise<void> {
    this.user.value ||= await storedUser.read();
    this.keep.checked = isTrue(await keepsPassword.read());
    if (this.keep.checked) this.password.value = await findSecret(this.user.value);
  }

  override get entry(): SignInEntry {
    return { ...super.entry, workOffline: this.offline.checked };
  }

  protected override async signIn(entry: SignInEntry): Promise<void> {
    VeltoGlobal.getInstance().setDeviceType(this.device.value as DeviceType);
    await super.signIn(entry).catch(async (error) => {
      if (error instanceof SignInRefused && error.field === 'password') await tryWriteSecret(entry.userId, null);
      throw error;
    });
    const { userId } = account;
    await storedUser.keep(userId);
    await keepsPassword.keep(String(this.keep.checked));
    await tryWriteSecret(userId, this.keep.checked ? entry.password : null);
  }
}
