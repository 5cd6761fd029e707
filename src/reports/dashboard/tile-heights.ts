import { deviceValue } from '../../storage/index.ts';

/** Heights of tables and cards as they last were, in pixels, by report and component. */
const storedHeights = deviceValue('REPORT_TILE_HEIGHTS');
/** Number of tiles whose heights are stored. */
const tileCount = 100;

const keyOf = (report: string, componentId: string) => `${report}/${componentId}`;

/** Room for a tile whose rows have not come yet, so that the tiles below it keep their places. */
export const findHeight = (report: string, componentId: string): number | undefined =>
  storedHeights.json<Record<string, number>>({})[keyOf(report, componentId)];

export function keepHeight(report: string, componentId: string, height: number): void {
  if (!height || findHeight(report, componentId) === height) return;
  const key = keyOf(report, componentId);
  const others = Object.entries(storedHeights.json<Record<string, number>>({})).filter(([other]) => other !== key);
  void storedHeights.keep(JSON.stringify(Object.fromEntries([[key, height], ...others].slice(0, tileCount))));
}
