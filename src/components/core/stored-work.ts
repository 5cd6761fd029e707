import {
  DelayedWrite,
  getRandomNumber,
  isOpenElsewhere,
  markWorkClosed,
  markWorkOpen,
  messageOf,
  perSession,
  writeLog,
} from '../../base/index.ts';
import { page } from './page.ts';

/** A new object for each session. */
const currentSession = perSession(() => ({}));

/** Keeps what the user enters in a component on the device, so that it outlives the page and the session. */
export class StoredWork<Work> {
  private readonly session = currentSession();
  /** The work as it was last given to `keep`. */
  private latest: Work | undefined;
  private readonly write = new DelayedWrite(() =>
    page
      .keepWork(this.name, this.latest)
      .catch((error) => writeLog(`What was entered is not kept on the device: ${messageOf(error)}`)),
  );
  /** Whether this page has read or written the work. If not, the work on the device is an earlier page's, and stays. */
  private wasReadOrWritten = false;
  /** Whether the component has ended. Changes after that, by a late answer for instance, are not stored. */
  private hasEnded = false;

  constructor(private readonly name: string) {}

  keep(work: Work): void {
    if (this.hasEnded) return;
    this.wasReadOrWritten = true;
    markWorkOpen(this.name);
    this.latest = work;
    this.write.request();
  }

  /**
   * Returns the work on the device. Null if there is none, if it cannot be read, or if another page of the app has it
   * open, because each page would overwrite what the other one has saved. Unread work stays on the device.
   */
  async find(): Promise<Work | null> {
    try {
      await this.write.finish();
      const work = await page.findWork<Work>(this.name);
      if (work === null || (await isOpenElsewhere(this.name))) return null;
      this.wasReadOrWritten = true;
      if (!this.hasEnded) markWorkOpen(this.name);
      return work;
    } catch (error) {
      writeLog(`Entered work on the device cannot be read: ${messageOf(error)}`);
      return null;
    }
  }

  /** Drops the kept work. Work that the component has neither read nor written stays. */
  async drop(): Promise<void> {
    this.write.cancel();
    if (!this.wasReadOrWritten) return;
    await page.dropWork(this.name).catch((error) => writeLog(`Entered work stays on the device: ${messageOf(error)}`));
  }

  /**
   * Call it when the component ends. It drops the work, which the user has saved or given up by then. The work stays
   * when the component ends with its session, as by a sign-out or at another site.
   */
  end(): void {
    this.hasEnded = true;
    markWorkClosed(this.name);
    if (this.session === currentSession()) void this.drop();
    else this.write.cancel();
  }
}

/**
 * Keeps the values of a form with the reference of their save. The app may have ended while it sent them: sent again
 * under the same reference, they count once.
 */
export class FormWork<Values = Record<string, unknown>> {
  /** Reference of the save. It stays until the server has accepted the save. */
  reference = String(getRandomNumber());
  private readonly work: StoredWork<{ values: Values; reference: string }>;
  private isBegun = false;

  constructor(name: string) {
    this.work = new StoredWork(name);
  }

  keep(values: Values): void {
    this.isBegun = true;
    this.work.keep({ values, reference: this.reference });
  }

  /** Returns the values of an earlier page, once. Null when there are none, or when the user has typed meanwhile. */
  async find(): Promise<Values | null> {
    if (this.isBegun) return null;
    const earlier = await this.work.find();
    if (this.isBegun || !earlier) return null;
    this.isBegun = true;
    this.reference = earlier.reference;
    return earlier.values;
  }

  /** Drops the values after the server has accepted them. */
  async drop(): Promise<void> {
    this.reference = String(getRandomNumber());
    await this.work.drop();
  }

  /** Call it when the form ends: see `StoredWork.end`. */
  end(): void {
    this.work.end();
  }
}
