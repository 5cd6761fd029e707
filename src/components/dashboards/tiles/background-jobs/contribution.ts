import { defineTile, type TileTable } from '../../engine/tile-kind.ts';

/** The tile with uploads that the server works on. It asks for them again while one is running. */
export const tiles: TileTable = {
  'background-job-status': defineTile({
    load: () => import('./job-status.ts').then(({ BackgroundJobStatusComponent }) => BackgroundJobStatusComponent),
    inputs: (tile) => ({ dashboardData: tile }),
    outputs: {
      refresh: (host) => {
        // A slow answer may take longer than the pause between two looks.
        if (!host.isLoading) host.reload();
      },
    },
    isDrawnEmpty: () => true,
  }),
};
