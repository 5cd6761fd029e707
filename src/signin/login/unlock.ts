import {
  equalsIgnoreCase,
  messageOf,
  plainAlert,
  VeltoGlobal,
  whileBusy,
  writeLog,
  type AppScreen,
} from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { passwordDigest } from '../../contract/index.ts';
import { BubblePopupPanel, h, VeltoAlertBox } from '../../kit/index.ts';
import { isNetworkPoor } from '../../net/index.ts';
import { account, isCodeLogin, openOneTimePassword, passwordHasChanged, SignInRefused } from '../account/account.ts';
import {
  enterConnection,
  isSecondStart,
  keptPasswordName,
  titleOf,
  type StoredConnectionRecord,
} from '../account/connections.ts';
import { isPin, storedPin } from '../account/pin.ts';
import { findSecret, forgetPassword } from '../account/secrets.ts';
import { askOnScreen, stepFooter, type SignInScreen } from '../forms/ask-on-screen.ts';
import { createOwner, PasswordForm } from '../forms/password-form.ts';
import { PinRow } from '../forms/pin-row.ts';
import { createLogo } from '../forms/step-screen.ts';
import { forgottenPassword } from './forgotten-password.ts';

export interface ConnectionScreen extends SignInScreen {
  /** The user has opened the list of connections. It stays in sight while he types his password. */
  readonly isListWanted: boolean;
  readonly title: string;
  showList(): void;
  editConnection(connection: StoredConnectionRecord): unknown;
}

/** Returns "true" for the right finger, else what the user wants instead. Empty if the device knows no fingerprints. */
const askFingerprint = async (title: string) =>
  (await nativeShell.hasFingerprint()) ? nativeShell.askFingerprint(title) : '';

const besideLogo = (form: HTMLElement) => h('div', { class: 'sign-in-start' }, createLogo(), form);

/**
 * Opens a stored connection. If the device has stored its password, a fingerprint or the PIN is enough; otherwise the
 * user types the password.
 */
export class ConnectionLock {
  /** Digest of the password, and of the PIN. */
  private storedDigest = '';
  private pinDigest = '';

  constructor(
    private readonly screen: ConnectionScreen,
    private readonly connection: StoredConnectionRecord,
    /** There is no other stored connection. */
    private readonly isOnly: boolean,
  ) {}

  async open(): Promise<void> {
    try {
      await whileBusy(() => this.prepare());
      const { loggedOutOffline } = account;
      Object.assign(account, { loggedOutOffline: false, isNewConnection: false });
      await this.chooseScreen(loggedOutOffline);
    } catch (error) {
      plainAlert(`Exception in showing popup : ${messageOf(error)}`);
      void (this.signInByCode() ?? this.drawNewConLoginScreen());
    }
  }

  /** Opens the sign-in by a code. Null where users have passwords. */
  private signInByCode(): Promise<AppScreen> | null {
    account.needsCode = isCodeLogin();
    return openOneTimePassword(this.screen.startKey);
  }

  private async prepare(): Promise<void> {
    await enterConnection(this.connection);
    this.storedDigest = await findSecret(keptPasswordName(this.connection));
    this.pinDigest = await storedPin(this.connection.curUser).read();
  }

  private async chooseScreen(loggedOutOffline: boolean): Promise<unknown> {
    if (this.storedDigest && (await this.signsInByItself())) return this.loginWithStoredCredentials();
    // Users who sign in by codes have no password.
    if (this.isOnly && loggedOutOffline && !isCodeLogin()) return this.drawNewConLoginScreen();
    const isCutOff = this.isOnly && nativeShell.networkType() === 'none';
    // A user who has no network, and no other connection, needs a PIN to sign in by his finger. Others type their
    // password at the first start after an update of the app.
    const offersFingerprint = isCutOff ? this.pinDigest : !VeltoGlobal.getInstance().appUpdated;
    return this.storedDigest && offersFingerprint ? this.drawFingerTouchScreen() : this.askPassword();
  }

  /** Whether the stored password signs in without a question. Without a network, a user who has a PIN must enter it. */
  private async signsInByItself(): Promise<boolean> {
    return !account.user && (await isSecondStart()) && !(this.pinDigest && (await isNetworkPoor()));
  }

  private async drawFingerTouchScreen(): Promise<unknown> {
    const title = `Authenticate for ${this.connection.curUser}`;
    const result = await askFingerprint(title).catch((error) => {
      writeLog(`No fingerprint: ${messageOf(error)}`);
      return '';
    });
    if (result === 'true') return this.loginWithStoredCredentials();
    if (equalsIgnoreCase(result, 'cancel') && !isCodeLogin()) return this.drawNewConLoginScreen();
    return this.pinDigest && result !== 'ShowPassword' ? this.drawPinScreen() : this.askPassword();
  }

  private async drawPinScreen(): Promise<unknown> {
    const answer = await askOnScreen<'right' | 'forgotten'>(this.screen, this.screen.title, (answer) => {
      const message = h('p', { class: 'errlabel', role: 'alert' });
      const row = new PinRow('Enter PIN', () => form.requestSubmit());
      const forgotten = () => answer('forgotten');
      const form = h(
        'form',
        { id: 'pin', class: 'pin-setup' },
        createOwner(this.connection),
        row.element,
        message,
        h('button', { type: 'button', class: 'forgotPassword', onclick: forgotten }, 'Forgot PIN ?'),
      );
      form.addEventListener('submit', (event) => {
        event.preventDefault();
        if (isPin(row.value, this.pinDigest)) return answer('right');
        message.textContent = row.isComplete ? 'Incorrect PIN' : 'Please Enter 4-Digit PIN';
        row.clear();
      });
      const confirm = h('button', { form: form.id, class: 'doneButtonIcon icon-tick', title: 'Login' }, 'Login');
      return { content: besideLogo(form), confirm };
    });
    if (answer === 'right') return this.loginWithStoredCredentials();
    if (!answer) return this.screen.showList();
    account.isPinForgotten = isCodeLogin();
    const byCode = this.signInByCode();
    if (!byCode) return this.drawNewConLoginScreen(true);
    await byCode;
    // The user may come back from there and enter the PIN.
    return this.drawPinScreen();
  }

  private async loginWithStoredCredentials(): Promise<unknown> {
    try {
      return await this.signIn(this.storedDigest);
    } catch (error) {
      const isRefused = error instanceof SignInRefused && error.field === 'password';
      if (isRefused) {
        this.storedDigest = '';
        await forgetPassword(this.connection);
      }
      if (isCodeLogin()) return this.goOnByCode(isRefused ? '' : messageOf(error));
      return this.drawNewConLoginScreen().report(isRefused ? new SignInRefused(passwordHasChanged, 'password') : error);
    }
  }

  /** Shows why the sign-in has failed, then asks for the PIN again, or for a code. */
  private async goOnByCode(message: string): Promise<unknown> {
    if (message) await VeltoAlertBox.getInstance().showAlert(message);
    return this.storedDigest && this.pinDigest ? this.drawPinScreen() : this.signInByCode();
  }

  private async signIn(digest: string): Promise<void> {
    await (await import('../steps/sign-in.ts')).signInAgain(this.screen, this.connection, digest);
  }

  /** Asks for the password or a code. If the list shows, the password form opens in a popup over it. */
  private askPassword(): unknown {
    const byCode = this.signInByCode();
    if (byCode) return byCode;
    if (!this.screen.isListWanted) return this.drawNewConLoginScreen();
    const popup = new BubblePopupPanel(true);
    popup.isReused = true;
    const form = this.createForm(() => popup.show());
    form.element.prepend(h('h2', {}, titleOf(this.connection)));
    popup.setContent(form);
    popup.show();
    return form.focus();
  }

  /** Asks for the password. A user who has forgotten his PIN also chooses a new one, after he has signed in. */
  private drawNewConLoginScreen(forgotPin = false): PasswordForm {
    const show = () => this.screen.showStep(this.screen.title, content, footer);
    const form = this.createForm(show, forgotPin);
    if (account.changedPasswordOf === this.connection.curUser) form.fail(passwordHasChanged, 'password');
    form.element.prepend(createOwner(this.connection));
    const content = besideLogo(form.element);
    const footer = stepFooter('Cancel', () => this.screen.showList());
    show();
    form.focus();
    return form;
  }

  /** `showAgain` shows the form after a failed sign-in, whose steps have replaced it on the screen. */
  private createForm(showAgain: () => void, forgotPin = false): PasswordForm {
    return new PasswordForm(this.connection, {
      signIn: async ({ password }) => {
        try {
          await this.signIn(passwordDigest(password));
        } catch (error) {
          showAgain();
          throw error;
        }
        if (forgotPin) (await import('../steps/new-pin.ts')).generateNewPin(this.connection.curUser);
      },
      otherButtons: { ...forgottenPassword, Setting: () => this.screen.editConnection(this.connection) },
    });
  }
}
