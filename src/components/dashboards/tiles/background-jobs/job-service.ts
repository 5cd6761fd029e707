import { Injectable } from '@angular/core';
import { from, type Observable } from 'rxjs';
import { jobFilePath, jobPath, type BackgroundJobResult } from '../../../../contract/index.ts';
import { page } from '../../../core/page.ts';
import { askForJson } from '../../../core/server.ts';

/** Loads the results and the files of background jobs. */
@Injectable({ providedIn: 'root' })
export class BackgroundjobService {
  /** Loads the results of a job. An empty object for a job that the server no longer has. */
  getBackgroundjobStatus(jobId: string): Observable<Partial<BackgroundJobResult>> {
    return from(askForJson<Partial<BackgroundJobResult>>({ servlet: jobPath + encodeURIComponent(jobId) }));
  }

  /** Hands the user the file of a batch. */
  async getDownloadStatus(batchId: string): Promise<void> {
    const data = await page.askFile({ servlet: jobFilePath + encodeURIComponent(batchId), quiet: true });
    await page.exportToFile({ data, filename: `${batchId}.csv`, type: data.type });
  }
}
