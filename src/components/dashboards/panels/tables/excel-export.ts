import { Injectable } from '@angular/core';
import type { DashboardRow } from '../../../../contract/index.ts';
import { writeSpreadsheet } from '../../../../media/index.ts';
import { page } from '../../../core/page.ts';

const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet;charset=UTF-8';

const cellOf = (value: unknown): string | number | boolean | null => {
  if (value === null || value === undefined) return null;
  return typeof value === 'number' || typeof value === 'boolean' ? value : String(value);
};

/** Hands rows to the user as a spreadsheet with one sheet, "data". */
@Injectable({ providedIn: 'root' })
export class ExcelExportService {
  /** The sheet has a column for each name that a row has a value for. The file's name gets the ending ".xlsx". */
  async exportAsExcelFile(rows: DashboardRow[], fileName: string): Promise<void> {
    const columns = [...new Set(rows.flatMap((row) => Object.keys(row)))];
    const cells = rows.map((row) => columns.map((column) => cellOf(row[column])));
    await this.saveAsExcelFile(await writeSpreadsheet([{ name: 'data', columns, rows: cells }]), fileName);
  }

  async saveAsExcelFile(data: BlobPart, fileName: string): Promise<void> {
    await page.exportToFile({ data, filename: `${fileName}.xlsx`, type });
  }
}
