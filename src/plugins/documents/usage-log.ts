import { messageOf, writeLog } from '../../base/index.ts';
import { nativeShell } from '../../bridges/index.ts';
import { documentServlet, type DocumentEntry, type UsageRecord } from '../../contract/index.ts';
import type { Surroundings } from '../core/index.ts';

/**
 * Tells the suite who has looked at which document. A record that cannot be sent is lost: it is no work of the user's.
 */
export const DocUsageLogHelper = {
  /** The device's log of the viewing goes along; without one nothing is sent. */
  async uploadUsageData(surroundings: Surroundings, record: UsageRecord, log: string): Promise<void> {
    const USAGE_DETAIL_DATA = JSON.stringify(JSON.parse(log));
    await surroundings.ask({
      servlet: documentServlet,
      parameters: { ACTION: 'SAVE_DOC_USAGE_DATA', data: JSON.stringify({ ...record, USAGE_DETAIL_DATA }) },
      method: 'POST',
      quiet: true,
    });
  },

  /** `since` is when the document was opened, which names the device's log. */
  async tell(surroundings: Surroundings, { id, fileType, name }: DocumentEntry, since: number): Promise<void> {
    try {
      const log = await nativeShell.exec<string>('ManageAttachementsLog', 'getLog', [String(since)]);
      const position = await surroundings.position();
      const { platform } = await nativeShell.deviceInfo();
      const record: UsageRecord = {
        USER_ID: surroundings.userId(),
        DOC_ID: id,
        DOC_TYPE: fileType,
        DOC_NAME: name,
        USE_SOURCE: '',
        DEVICE_ID: '',
        DEVICE_TYPE: platform === 'iOS' ? 'iOS' : 'Android',
        ACC_LOCATION: JSON.stringify(position ? { lat: position.latitude, long: position.longitude } : {}),
      };
      await DocUsageLogHelper.uploadUsageData(surroundings, record, log);
    } catch (error) {
      writeLog(`Exception in DocUsageLogHelper : ${messageOf(error)}`);
    }
  },
};
