import { messageOf, writeLog } from '../../../../base/index.ts';
import { page } from '../../../core/page.ts';
import type { PivotReport } from '../model/report.ts';

/** The layout of a report that its user opened last. */
export interface SelectedLayout {
  layoutID: string;
  layoutName: string;
  layoutConfig: PivotReport;
}

const keyOf = (reportName: string) => `${reportName}_selected_layout`;

/**
 * Stores on the device which layout the user has opened last. When it cannot be stored, the tile begins with the user's
 * first layout next time.
 */
export const selectedLayout = {
  async find(reportName: string): Promise<SelectedLayout | null> {
    try {
      return await page.findWork<SelectedLayout>(keyOf(reportName));
    } catch (error) {
      writeLog(`The last layout of ${reportName} is not found: ${messageOf(error)}`);
      return null;
    }
  },
  async keep(reportName: string, layout: SelectedLayout): Promise<void> {
    try {
      await page.keepWork(keyOf(reportName), layout);
    } catch (error) {
      writeLog(`The layout of ${reportName} is not kept: ${messageOf(error)}`);
    }
  },
  async forget(reportName: string): Promise<void> {
    try {
      await page.dropWork(keyOf(reportName));
    } catch (error) {
      writeLog(`The layout of ${reportName} stays on the device: ${messageOf(error)}`);
    }
  },
};
