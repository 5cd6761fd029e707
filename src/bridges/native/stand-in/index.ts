import { deviceServices } from './device.ts';
import { fileServices } from './files.ts';
import { pickerServices } from './pickers.ts';

/**
 * Functions that answer in place of a phone's services, by service and action. A rejection is the service's failure.
 */
export type StandInServices = Record<string, Record<string, (...args: never[]) => unknown>>;

const services: StandInServices = { ...deviceServices, ...fileServices, ...pickerServices };

/** Answers a call of a service where no native shell hosts the page. */
export async function answerInBrowser(service: string, action: string, args: unknown[]): Promise<unknown> {
  const answer = services[service]?.[action];
  if (!answer) throw new Error(`This device has no service ${service}.${action}`);
  return answer(...(args as never[]));
}
