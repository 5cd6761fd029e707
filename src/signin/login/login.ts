import { isPersistent, isTrue, openScreen, VeltoConstants, type AppScreen } from '../../base/index.ts';
import { hasNativeShell } from '../../bridges/index.ts';
import { h, Panel } from '../../kit/index.ts';
import { deviceValue, lastSignIn } from '../../storage/index.ts';
import { account, openOneTimePassword, pendingLogoutName } from '../account/account.ts';
import { listConnectionKeys } from '../account/connections.ts';
import { CredentialForm, type FormOptions, type SignInEntry } from '../forms/credential-form.ts';
import { createLogo, StepScreen } from '../forms/step-screen.ts';
import { forgottenPassword } from './forgotten-password.ts';

/** The sign-in form. The next steps of the sign-in replace it on the same screen. */
export class MVLogin extends StepScreen {
  /** "New" to add a connection, "Edit" to change one, else empty. */
  private readonly purpose: string;
  private readonly start = new Panel(h('div', { class: 'sign-in-start' }));
  private form: CredentialForm | undefined;

  /**
   * `marker` is "Login:True" in a page that the server hosts, else "Login:False"; then perhaps ":#" and the purpose;
   * then perhaps "%" and the key of the screen that opens after the sign-in.
   */
  constructor(marker: string) {
    const [screenMarker = '', startKey = ''] = marker.split('%');
    super('Velto', startKey);
    const [pageMarker = '', purpose = ''] = screenMarker.split(':#');
    Object.assign(account, { marker: pageMarker, isNewConnection: purpose === 'New' });
    this.purpose = purpose;
  }

  /** Returns the first screen: this form, the stored connections, or the sign-in by a one-time code. */
  async open(): Promise<AppScreen> {
    // The app was closed before a logout reached the server.
    if (deviceValue(pendingLogoutName).text && !account.loggedOutOffline)
      void import('../account/logout.ts').then(
        ({ resumeLogout }) => resumeLogout(),
        () => {},
      );
    const storesConnections = isTrue(VeltoConstants.userConnections) && isPersistent();
    if (storesConnections && !this.purpose) {
      const byCode = openOneTimePassword(this.startKey);
      if (byCode) return byCode;
      if (lastSignIn.userName.text) return this.proceedToAppPanel();
    }
    this.form = storesConnections ? new CredentialForm(this.formOptions()) : await this.validate();
    // The steps behind the form load while the user types.
    this.form.listen(this.form.element, 'input', () => void import('../steps/sign-in.ts'), { once: true });
    this.start.element.append(createLogo());
    this.start.add(this.form);
    this.showForm();
    return this;
  }

  /** The form of an app that stores no connections. */
  private async validate(): Promise<CredentialForm> {
    const { ClassicForm } = await import('../forms/classic-form.ts');
    return new ClassicForm(this.formOptions());
  }

  async proceedToAppPanel(): Promise<AppScreen> {
    return openScreen('connections', 'Velto Applications', await listConnectionKeys(), this.startKey);
  }

  override enter(): void {
    super.enter();
    this.form?.focus();
  }

  private formOptions(): FormOptions {
    const { curUser, currhostUrl } = account.connection;
    // In a browser the page comes from the server of the suite.
    const pageHost = hasNativeShell() ? '' : location.origin;
    const leave = () => (this.backButton.hidden ? this.proceedToAppPanel() : this.goBack());
    return {
      userId: this.purpose === 'New' ? '' : curUser || lastSignIn.userName.text,
      hostUrl: currhostUrl || VeltoConstants.loginHostUrl || lastSignIn.hostUrl.text || pageHost,
      signIn: (entry) => this.signIn(entry),
      otherButtons: { ...forgottenPassword, ...(this.purpose && { Cancel: leave }) },
    };
  }

  private async signIn(entry: SignInEntry): Promise<void> {
    account.userId = entry.userId;
    try {
      const application = this.purpose === 'Edit' ? account.connection.selectedAppName : '';
      await (await import('../steps/sign-in.ts')).signIn(this, entry, application);
    } catch (error) {
      // The server may know the user by another name than he typed.
      this.form!.user.value = account.userId;
      this.showForm();
      throw error;
    }
  }

  private showForm(): void {
    this.showStep(this.purpose ? `${this.purpose} Application` : 'Velto', this.start, null);
  }
}

/** Opens the sign-in at the start of the app, after a session, or for a connection. See `Screens` for the marker. */
export const openLogin = (marker: string): Promise<AppScreen> => new MVLogin(marker).open();
