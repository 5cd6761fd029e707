import { answerInBrowser } from './stand-in/index.ts';

export type Callback = ((value?: unknown) => void) | null | undefined;

/** The function of the native shell that calls one of its services. */
type BridgeCall = (success: Callback, error: Callback, service: string, action: string, args?: unknown) => void;

const shellBridge = (): BridgeCall | undefined => (window as { cordova?: { exec?: BridgeCall } }).cordova?.exec;

/** Whether a native shell hosts the page. In a browser, a stand-in answers in place of the services. */
export const hasNativeShell = (): boolean => shellBridge() !== undefined;

/**
 * Calls a service of the shell at once, and answers by callbacks, as pages expect it. The app's own code mostly uses
 * `exec`, which waits until the services are ready.
 */
export const callBridge: BridgeCall = (success, error, service, action, args = []) => {
  const exec = shellBridge();
  if (exec) return exec(success, error, service, action, args);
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

/**
 * Calls a service that knows its answer without the user. Without an answer, the call fails after some seconds: on an
 * iPhone, a service that the shell lacks never answers.
 */
export async function execInTime<T = unknown>(service: string, action: string, args?: unknown[]): Promise<T> {
  await awaitServices();
  let timer = 0;
  const silence = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject(new NativeFailure(service, action, 'no answer')), patience);
  });
  return Promise.race([exec<T>(service, action, args), silence]).finally(() => clearTimeout(timer));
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
