import { messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { documentServlet, type DocumentEntry, type UsageRecord } from '../../contract/index.ts';
import type { Surroundings } from '../core/index.ts';

/** Log of a viewing that ends now, in the form in which viewers of the device write theirs. */
function writeLogOf(openedAt: number): string {
  const now = Date.now();
  return JSON.stringify({ START_TIME: openedAt, END_TIME: now, ACTIVITIES: [`start:${openedAt}`, `stop:${now}`] });
}

/**
 * Reports to the suite that the user has viewed a document. A report that cannot be sent is dropped, because it is no
 * work of the user.
 */
export const DocUsageLogHelper = {
  /** Sends a report with the log of the viewing. Throws if the log is empty. */
  async uploadUsageData(surroundings: Surroundings, record: UsageRecord, log: string): Promise<void> {
    const USAGE_DETAIL_DATA = JSON.stringify(JSON.parse(log));
    await surroundings.ask({
      servlet: documentServlet,
      parameters: { ACTION: 'SAVE_DOC_USAGE_DATA', data: JSON.stringify({ ...record, USAGE_DETAIL_DATA }) },
      method: 'POST',
      quiet: true,
    });
  },

  /**
   * Reports a viewing that ends now. `openedAt`, in milliseconds since 1970, names the log of a viewer of the device.
   * The device has no log of documents that the page itself has shown.
   */
  async sendUsage(surroundings: Surroundings, { id, docType, name }: DocumentEntry, openedAt: number): Promise<void> {
    try {
      const log = surroundings.isOutsideApp
        ? await nativeShell.exec<string>('ManageAttachementsLog', 'getLog', [String(openedAt)])
        : writeLogOf(openedAt);
      const position = await surroundings.position();
      const { latitude, longitude, altitude = '' } = position ?? {};
      const record: UsageRecord = {
        USER_ID: surroundings.userId(),
        DOC_ID: id,
        DOC_TYPE: docType.trim(),
        DOC_NAME: name,
        USE_SOURCE: '',
        DEVICE_ID: '',
        // Usage records have this value for phones of all makes.
        DEVICE_TYPE: 'Android',
        ACC_LOCATION: JSON.stringify(position ? { lat: String(latitude), long: String(longitude), alt: altitude } : {}),
      };
      await DocUsageLogHelper.uploadUsageData(surroundings, record, log);
    } catch (error) {
      writeLog(`Exception in DocUsageLogHelper : ${messageOf(error)}`);
    }
  },
};
