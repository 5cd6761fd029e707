import { h, keepFingersOff, Widget } from '../../kit/index.ts';
import { failureText, isOffline } from '../../net/index.ts';
import { badServer, isHostedLogin, SignInRefused } from '../account/account.ts';
import { usedServer } from '../account/connections.ts';
import { checkAhead } from '../account/server-check.ts';
import { moveOnEnter, SignInField } from './fields.ts';

export interface SignInEntry {
  userId: string;
  password: string;
  /** Scheme, host and port. */
  hostUrl: string;
  /** The user has chosen to work without a network. */
  workOffline?: boolean;
}

export interface FormOptions {
  userId: string;
  hostUrl: string;
  signIn(entry: SignInEntry): Promise<void>;
  /** The other buttons of the form, by their texts. */
  otherButtons: Record<string, (entry: SignInEntry) => unknown>;
}

const box = (label: string, id: string, attributes: Record<string, string>) =>
  new SignInField(label, h('input', { id, autocapitalize: 'none', spellcheck: 'false', ...attributes }));

export const list = (label: string, id: string, options: Record<string, string>) =>
  new SignInField(
    label,
    h(
      'select',
      { id, class: 'listText' },
      ...Object.entries(options).map(([value, text]) => h('option', { value }, text)),
    ),
  );

/** The form for user, password and server. It stays filled when a sign-in fails. */
export class CredentialForm extends Widget<HTMLFormElement> {
  readonly user = box('User Id', 'login-user', {
    class: 'userIdTextBox loginText',
    autocomplete: 'username',
    enterkeyhint: 'next',
  });
  protected readonly password = box('Password', 'login-password', {
    class: 'passwordTextBox loginText',
    type: 'password',
    autocomplete: 'current-password',
    enterkeyhint: 'go',
  });
  protected readonly server = box('Server', 'login-server', {
    class: 'serverNameTextBox loginText1',
    inputmode: 'url',
    autocomplete: 'off',
    enterkeyhint: 'go',
  });
  protected readonly protocol = list('Protocol', 'login-protocol', { https: 'https', http: 'http' });
  private readonly message = h('p', { class: 'errlabel', role: 'alert' });
  private readonly button = h('button', { class: 'loginButton logInBtn' }, 'Login');

  constructor(protected readonly options: FormOptions) {
    super(h('form', { class: 'sign-in', novalidate: true }));
    const { element, user, password, server, protocol, message, button } = this;
    user.value = options.userId;
    this.showServer(options.hostUrl);
    element.append(user.element, password.element);
    if (!isHostedLogin()) element.append(h('div', { class: 'sign-in-server' }, protocol.element, server.element));
    element.append(message, button);
    for (const [text, onPress] of Object.entries(options.otherButtons)) this.addButton(text, onPress);
    moveOnEnter(element);
    this.listen(user.control, 'blur', () => {
      const lastServer = usedServer(user.value.trim()).text;
      if (lastServer && !server.value) this.showServer(lastServer);
    });
    this.listen(password.control, 'input', () => this.checkServer());
    this.listen(element, 'submit', (event) => {
      event.preventDefault();
      void this.submit();
    });
  }

  private addButton(text: string, onPress: (entry: SignInEntry) => unknown): void {
    const onclick = () => this.attempt(() => onPress(this.entry));
    this.element.append(h('button', { type: 'button', class: 'forgotPassword', onclick }, text));
  }

  /** Focuses the first empty box, or the password. */
  focus(): void {
    (this.emptyBox() ?? this.password).control.focus();
  }

  fail(message: string, field?: SignInRefused['field']): void {
    if (!field) this.message.textContent = message;
    else {
      this[field].fail(message);
      this[field].control.focus();
    }
  }

  /** Shows why the sign-in has failed, unless the user knows already. */
  report(error: unknown): void {
    if (error instanceof SignInRefused) this.fail(error.message, error.field);
    else if (failureText(error)) this.fail(failureText(error));
  }

  get entry(): SignInEntry {
    const server = this.server.value.trim();
    const hostUrl = isHostedLogin() ? location.origin : server && originOf(server, this.protocol.value);
    return { userId: this.user.value.trim(), password: this.password.value, hostUrl };
  }

  private showServer(hostUrl: string): void {
    const [, protocol = 'https', server = ''] = /^(?:(https?):\/\/)?(.*)$/.exec(hostUrl) ?? [];
    this.protocol.value = protocol;
    this.server.value = server;
  }

  /** Has the server checked while the user types. The sign-in tells him if the address is wrong. */
  private checkServer(): void {
    try {
      const { hostUrl } = this.entry;
      if (hostUrl && !isOffline()) checkAhead(hostUrl);
    } catch (error) {
      if (!(error instanceof SignInRefused)) throw error;
    }
  }

  private emptyBox(): SignInField | undefined {
    const boxes = [this.user, this.password, this.server];
    return boxes.find(
      ({ element, control, value }) => this.element.contains(element) && !control.disabled && !value.trim(),
    );
  }

  private async submit(): Promise<void> {
    const empty = this.emptyBox();
    if (empty === this.server) this.fail('Please enter valid Server Name', 'server');
    else if (empty) this.fail('Please enter valid user and password', empty === this.user ? 'user' : 'password');
    else await this.attempt(() => this.signIn(this.entry));
  }

  protected signIn(entry: SignInEntry): Promise<void> {
    return this.options.signIn(entry);
  }

  private async attempt(work: () => unknown): Promise<void> {
    // When the earlier message goes, the other buttons move up, under the second tap of a double tap.
    keepFingersOff([...this.element.querySelectorAll<HTMLElement>('.forgotPassword')]);
    for (const field of [this.user, this.password, this.server]) field.fail('');
    this.message.textContent = '';
    this.button.disabled = true;
    try {
      await work();
    } catch (error) {
      this.report(error);
    } finally {
      this.button.disabled = false;
    }
  }
}

/** Scheme, host and port of the typed server. A typed scheme takes precedence over the chosen protocol. */
function originOf(server: string, protocol: string): string {
  try {
    return new URL(/^https?:\/\//i.test(server) ? server : `${protocol}://${server}`).origin;
  } catch {
    throw new SignInRefused(badServer, 'server');
  }
}
