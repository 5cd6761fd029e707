import { buildQueryString } from '../../src/base/index.ts';
import { answerInBrowser } from '../../src/bridges/native/stand-in/index.ts';
import {
  readSignInAnswer,
  type HeaderEntry,
  type NativeHandOver,
  type NativeHeader,
} from '../../src/contract/index.ts';
import { h } from '../../src/kit/index.ts';
import { uploadAsDevice } from './file-transfer.ts';
import { playPresentation } from './player.ts';
import { signIn } from './sign-in.ts';

// This page stands in for the native shell: it signs the user in, shows the start page without its sign-in in a frame,
// answers the device services, and calls the functions that the start page offers on its window.

type AppWindow = Window & Record<string, unknown>;
type Callback = ((value: unknown) => void) | null;

const user = { USER: 'MAYA', conApplNm: 'SFA', hostUrl: location.origin };
const log = h('output', { 'aria-label': 'Log' });
const frame = h('iframe', { title: 'App' });
const app = () => frame.contentWindow as AppWindow;

function tell(line: string): void {
  log.append(`${line}\n`);
  log.scrollTop = log.scrollHeight;
}

async function startSession(): Promise<void> {
  tell(`${user.USER} signs in: ${readSignInAnswer(await signIn(user.USER)).status}`);
  // The server shows the dashboards of the application that was chosen.
  const choice = buildQueryString([
    ['APPNAME', user.conApplNm],
    ['flag', 'N'],
  ]);
  await (await fetch(`/tarvex/WebQXTAuthenticateServlet?${choice}`)).text();
}

/** Answers a call of the app to a device service, as the bridge of a shell does. */
function exec(success: Callback, error: Callback, service: string, action: string, args: unknown): void {
  tell(`${service}.${action}`);
  if (service === 'NativeSession')
    void startSession().then(() => (app().setVeltoConstant as (json: string) => void)(JSON.stringify(user)));
  const list = Array.isArray(args) ? args : [args];
  if (service === 'PresentationPlayer' && action === 'play') return void playPresentation(list.flat()[0] as string);
  if (service === 'FileTransfer' && action === 'upload') return void uploadAsDevice(success, error, list);
  answerInBrowser(service, action, list).then(
    (value) => success?.(value),
    (reason) => error?.(reason),
  );
}

/** The bar over the app: the shell's own, as on a tablet. */
const bar = h('header', { hidden: true });

function setNativeHeader(json: string): void {
  const { left, center, right } = JSON.parse(json) as NativeHeader;
  const press = ({ IS_NATIVE_BACK, JS_FUNCTION }: HeaderEntry) => {
    const run = IS_NATIVE_BACK === 'true' ? 'checkIfAuthenticated' : JS_FUNCTION;
    (app()[run] as () => void)();
  };
  const button = ([entry]: [HeaderEntry]) =>
    h('button', { hidden: entry.IS_HIDE === 'true', onclick: () => press(entry) }, entry.TITLE);
  bar.hidden = false;
  bar.replaceChildren(button(left), h('strong', {}, center[0].TITLE), button(right));
}

async function startApp(): Promise<void> {
  const page = new DOMParser().parseFromString(await (await fetch('/')).text(), 'text/html');
  page.getElementById('LoginMode')!.remove();
  page.head.prepend(h('base', { href: '/' }));
  page.body.append(
    h('div', { id: 'mode', hidden: true }, 'native'),
    h('div', { id: 'datamodel_info', hidden: true }, JSON.stringify(user)),
  );
  Object.assign(app(), { cordova: { exec }, _getHostURL: () => location.origin, setNativeHeader });
  // A page that is written into the frame has the address of this one, with its parameters for trials.
  const { contentDocument } = frame;
  frame.addEventListener('load', () => contentDocument!.dispatchEvent(new Event('deviceready')));
  contentDocument!.open();
  contentDocument!.write(`<!doctype html>${page.documentElement.outerHTML}`);
  contentDocument!.close();
  while (!app().openTransactionGWT) await new Promise(requestAnimationFrame);
}

const objName = h('input', { value: 'sales_order', 'aria-label': 'Object' });
const objType = h('input', { value: 'T', 'aria-label': 'Type', style: 'width: 3em' });
const keyValues = h('input', { value: '', placeholder: 'Key or start data', 'aria-label': 'Key' });
const title = 'From the shell';

const notification = () => JSON.stringify({ OBJ_NAME: objName.value, PK_VALUES: keyValues.value, KIND: '1' });
/** Puts texts of the shell where the app looks for them, and names the function that reads them. */
function handOver(texts: NativeHandOver): [entry: string] {
  Object.assign(app().NATIVE as NativeHandOver, texts);
  return ['openNativeApplication'];
}

/** Calls of the shell, by the names of their buttons: each a function of the app's window, with its arguments. */
const calls: Record<string, () => [entry: string, ...args: unknown[]]> = {
  Open: () => ['openTransactionGWT', 'ID9', objName.value, objType.value, title],
  'Open by name': () => ['openMenuObject', objName.value],
  'Draw editor': () => ['drawEditors', 'Default', objName.value, title, objType.value, keyValues.value],
  'Draw home page': () => ['drawObjectHomePage', 'Orange', objName.value, title, objType.value, ''],
  'Draw compact editor': () =>
    ['drawCompactEditor', 'Red', objName.value, title, objType.value, '', keyValues.value, keyValues.value ? 'E' : 'A'], // prettier-ignore
  Dashboard: () => ['redirectDashboard', '1'],
  'Hand over an object': () =>
    handOver({
      JSONDATA: JSON.stringify({ OBJ_NAME: objName.value, OBJ_TYPE: objType.value, START_DATA: keyValues.value }),
    }),
  'Hand over a dashboard': () => handOver({ DASHBOARD: { JSONDATA: '{"PAGE":"1"}' } }),
  'Hand over a component dashboard': () => handOver({ DASHBOARD: { ANG_JSONDATA: `{"NAME":"${objName.value}"}` } }),
  Assistant: () =>
    handOver({
      JSONDATA: JSON.stringify({ IS_TESSEL_ASSISTANT: 'true', REQUEST: keyValues.value || 'Show my open orders' }),
    }),
  Notification: () => ['redirectApplicationGWT', notification()],
  'Network is back': () => ['networkConnected', 'true'],
  'Back button': () => ['checkIfAuthenticated'],
  'Login details': () => ['getLoginDetails'],
};
const choice = h(
  'select',
  { 'aria-label': 'Call' },
  ...[...Object.keys(calls), 'Message'].map((name) => h('option', {}, name)),
);

function call(event: Event): void {
  event.preventDefault();
  if (choice.value === 'Message') {
    const message = ['<root><startForm>2</startForm></root>', 'ID9', objName.value, objType.value, title].join('~~');
    app().postMessage(message, location.origin);
    return;
  }
  const [entry, ...args] = calls[choice.value]!();
  const answer = (app()[entry] as (...args: unknown[]) => unknown)(...args);
  tell(typeof answer === 'string' ? `${entry}: ${answer}` : entry);
}

const button = h('button', { disabled: true }, 'Call');
document.body.append(h('form', { onsubmit: call }, objName, objType, keyValues, choice, button), bar, frame, log);
await startSession();
await startApp();
button.disabled = false;
