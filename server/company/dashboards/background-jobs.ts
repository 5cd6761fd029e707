/*
 * Describes the uploads dashboard: one full-width tile shows the rows that findJobs returns at the
 * time of each call.
 */
import { findJobs } from '../background-jobs.ts';
import type { DashboardArea } from '../dashboard-parts.ts';

/**
 * Each job is copied, so a change to a returned row's own fields leaves the job itself alone.
 */
export const area: DashboardArea = {
  sources: { UploadJobsServlet: () => findJobs().map((job) => ({ ...job })) },
  dashboards: [
    {
      result: 'success',
      name: 'upload_jobs',
      title: 'Uploads',
      data_sources: [{ type: 'servlet', value: 'UploadJobsServlet' }],
      views: [
        {
          name: 'Uploads',
          tiles: [
            {
              id: 'jobs',
              kind: 'background-job-status',
              title: 'Uploads',
              data_source: 'UploadJobsServlet',
              width: 'full',
            },
          ],
        },
      ],
    },
  ],
};
