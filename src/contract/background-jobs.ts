/**
 * Uploaded files whose records the server saves in the background. `GET UploadStatusServlet?action=fromExcel` answers a
 * JSON list of these jobs since `from_date`, of one object by its `obj_name` or of all. Settled: `GET
 * rest/backgroundJob/JOB_ID` answers the outcome of a job as JSON (`BackgroundJobResult`), and an empty object for a
 * job that is no longer known. `GET rest/backgroundJobFile/BATCH_ID` answers the file of a batch.
 */
export interface BackgroundJob {
  jobTitle: string;
  /** Description of the object that the job works on. */
  objDescr: string;
  objName: string;
  jobId: string;
  /** Number of records that have failed; none without it. */
  errorRec?: number;
  /** 100 when it has finished. */
  percentage: number;
  /** Why the job itself has ended before its time. */
  errorMsg?: string;
  /** Batch whose file can be fetched. */
  batchId?: string;
}

/** Outcome of a job's records: a table with a style name for each column. */
export interface BackgroundJobResult {
  cols: string[];
  rows: (string | number | null)[][];
  colStyle: string[];
}

export const jobPath = 'rest/backgroundJob/';
export const jobFilePath = 'rest/backgroundJobFile/';
