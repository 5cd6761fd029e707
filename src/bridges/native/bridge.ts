import { answerInBrowser } from './stand-in/index.ts';

export type Callback = ((value?: unknown) => void) | null | undefined;

/** The function of the native shell that calls one of its services. */
type BridgeCall = (success: Callback, error: Callback, service: string, action: string, args?: unknown) => void;

/** Returns the shell's object `cordova`, which the published bridge completes by `exec` only with the event. */
const findShell = (): { exec?: BridgeCall } | undefined => (window as { cordova?: { exec?: BridgeCall } }).cordova;

/** Whether a native shell hosts the page. In a browser, a stand-in answers in place of the services. */
export const hasNativeShell = (): boolean => findShell() !== undefined;

/**
 * Calls a service of the shell at once, and answers by callbacks, as pages expect it. The app's own code mostly uses
 * `exec`, which waits until the services are ready.
 */
export const callBridge: BridgeCall = (success, error, service, action, args = []) => {
  const shell = findShell();
  if (shell) {
    if (shell.exec) return shell.exec(success, error, service, action, args);
    const callLate = () =>
      shell.exec ? shell.exec(success, error, service, action, args) : error?.('The phone does not answer.');
    return void awaitServices().then(callLate);
  }
  const list = Array.isArray(args) ? args : [args];
  answerInBrowser(service, action, list).then(
    (value) => success?.(value),
    (reason) => error?.(reason instanceof Error ? reason.message : reason),
  );
};

/** Milliseconds after which a script that may have missed the event calls the services without it. */
const eventPatience = 5000;

let awaitEvent = () => new Promise<unknown>((resolve) => document.addEventListener('deviceready', resolve));
let deviceReady: Promise<unknown> | undefined;

/**
 * Tells that the event may have been fired before this script has loaded. `event` resolves if an earlier script has
 * heard it. Without that, services are called after some seconds, and their own failures tell whether they are ready.
 */
export function expectServices(event: Promise<unknown>): void {
  awaitEvent = () => Promise.race([event, new Promise((resolve) => setTimeout(resolve, eventPatience))]);
  deviceReady = undefined;
}

/** Waits for the shell's services, which refuse calls before this event. The first call must come before the event. */
export async function awaitServices(): Promise<void> {
  if (hasNativeShell()) await (deviceReady ??= awaitEvent());
}

/** Calls a native service. If it fails, the promise is rejected with a `NativeFailure`. */
export async function exec<T = unknown>(service: string, action: string, args: unknown[] = []): Promise<T> {
  await awaitServices();
  return new Promise((resolve, reject) =>
    callBridge(
      (value) => resolve(value as T),
      (reason) => reject(reason instanceof Error ? reason : new NativeFailure(service, action, reason)),
      service,
      action,
      args,
    ),
  );
}

/** Milliseconds that a service has for its answer. */
const patience = 5000;

/** Services that have answered since the app began, and those that count as missing because they never have. */
const answering = new Set<string>();
const missing = new Set<string>();

/**
 * Calls a service that knows its answer without the user. Without an answer, the call fails after some seconds: on an
 * iPhone, a service that the shell lacks never answers. Later calls of such a service fail at once.
 */
export async function execInTime<T = unknown>(service: string, action: string, args?: unknown[]): Promise<T> {
  await awaitServices();
  const silence = () => new NativeFailure(service, action, 'no answer');
  if (missing.has(service)) throw silence();
  return new Promise<T>((resolve, reject) => {
    const timer = setTimeout(() => {
      if (!answering.has(service)) missing.add(service);
      reject(silence());
    }, patience);
    const hear = () => {
      clearTimeout(timer);
      answering.add(service);
      missing.delete(service);
    };
    exec<T>(service, action, args).finally(hear).then(resolve, reject);
  });
}

export class NativeFailure extends Error {
  constructor(
    service: string,
    action: string,
    /** The failure that the service reported: a text, a code or an object. */
    readonly reason: unknown,
  ) {
    super(typeof reason === 'string' ? reason : `${service}.${action} failed: ${JSON.stringify(reason)}`);
  }
}
