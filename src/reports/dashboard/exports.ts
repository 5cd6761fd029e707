import { VeltoConstants } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import { batchExportServlet, type ReportParts } from '../../contract/index.ts';
import { writeSpreadsheet } from '../../media/index.ts';
import { askForChange } from '../../net/index.ts';
import { sheetOf } from '../data/sheet.ts';
import type { ReportTile } from './tile.ts';

/** "[Sales.today]" gives "Sales1735689600000.xlsx". */
const fileNameOf = (name: string): string => `${name.replace(/[[\]]/g, '').split('.')[0]}${Date.now()}.xlsx`;

/** Gives the user the tables of a report as a spreadsheet, one sheet for each component. */
export async function exportToEXCEL(name: string, tiles: readonly ReportTile[]): Promise<void> {
  if (!tiles.some(({ rows }) => rows.length)) throw new Error('There are no figures to export.');
  const sheets = tiles.map(({ component, rows }) => sheetOf(component, rows));
  await DeviceFileUtil.saveForUser(await writeSpreadsheet(sheets), fileNameOf(name), 'MS_EXCEL');
}

/** Sends the charts of a report, all in one request, so that none is missing in the server's document. */
export async function makeRequest(
  report: string,
  { title, remark }: NonNullable<ReportParts['export']>,
  tiles: readonly ReportTile[],
): Promise<void> {
  const form = new FormData();
  const names: string[] = [];
  for (const tile of tiles) {
    const picture = await tile.toPng();
    if (!picture) continue;
    const name = `myChartId${report}${tile.component.id}${VeltoConstants.userId}`;
    names.push(name);
    form.append(name, picture, `${name}.png`);
  }
  if (!names.length) throw new Error('There are no charts to export.');
  const parameters = { userID: VeltoConstants.userId, remark, rptTitle: title, imgNameList: names.join() };
  await askForChange({ servlet: batchExportServlet, parameters, form }, 'unknown');
}
