import { DomPlatform, type Chart, type ChartEvent, type Plugin } from 'chart.js';

/** Pixels above and below the window that the canvas of a long chart covers, so that scrolling finds it drawn. */
const overlap = 500;
/** Browsers leave a canvas empty that is higher, or has more pixels. */
const [maxCanvasHeight, maxCanvasPixels] = [16_384, 16_000_000];

/**
 * Connects a chart with its canvas. The canvas of a chart that is much higher than the window covers the part in sight,
 * and follows the window: one for the whole chart would take seconds, and stay empty on phones.
 */
export class ChartPlatform extends DomPlatform {
  /** Size of the whole chart. */
  width = 0;
  height = 0;
  /** Distance from the top of the chart to that of its canvas. */
  top = 0;
  private canvasHeight = 0;
  /** True while the canvas covers the whole chart, for a picture or for paper. */
  private isWhole = false;

  get isPartial(): boolean {
    return this.canvasHeight < this.height;
  }

  /**
   * Keeps the drawing of a chart while its screen lies behind another one. Without this, the library clears the chart
   * when its element leaves the page, and draws it again when the user comes back.
   */
  override addEventListener(...[chart, type, listener]: Parameters<DomPlatform['addEventListener']>): void {
    if (type !== 'detach') super.addEventListener(chart, type, listener);
  }

  override getMaximumSize(...[canvas, ...limits]: Parameters<DomPlatform['getMaximumSize']>) {
    const { width, height } = super.getMaximumSize(canvas, ...limits);
    // The library arranges the chart anew only if its canvas has another size.
    if (height !== this.height) canvas.width = 0;
    const canvasHeight = this.isWhole ? height : Math.min(height, innerHeight + 2 * overlap);
    Object.assign(this, { width, height, canvasHeight });
    this.moveCanvas(canvas);
    return { width, height: canvasHeight };
  }

  override getDevicePixelRatio(): number {
    const { width, height, isWhole } = this;
    const ratio = super.getDevicePixelRatio();
    return isWhole ? Math.min(ratio, maxCanvasHeight / height, Math.sqrt(maxCanvasPixels / width / height)) : ratio;
  }

  /** Moves the canvas to the part of the chart that is in the window. False if it covers that part already. */
  moveCanvas(canvas: HTMLCanvasElement): boolean {
    const lowest = this.height - this.canvasHeight;
    const inWindow = lowest > 0 ? -canvas.parentElement!.getBoundingClientRect().top - overlap : 0;
    const top = Math.round(Math.max(0, Math.min(inWindow, lowest)));
    const isNear = Math.abs(top - this.top) < overlap / 2 && top > 0 && top < lowest;
    if (top === this.top || isNear) return false;
    this.top = top;
    Object.assign(canvas.style, { position: 'relative', top: `${top}px` });
    return true;
  }

  /** Lets the canvas cover the whole chart while a function runs, or until it is called again. */
  showWhole(chart: Chart, isWhole: boolean): void {
    if (isWhole ? !this.isPartial : !this.isWhole) return;
    this.isWhole = isWhole;
    chart.resize(this.width, this.height);
  }
}

/** Returns a plugin that draws the part of a long chart which its canvas covers. */
export function createPartPlugin(platformOf = ({ platform }: Chart) => platform as ChartPlatform): Plugin {
  const end = new AbortController();
  const { signal } = end;
  // The library gives a chart the height of its canvas.
  const setHeight = (chart: Chart) => void Object.assign(chart, { height: platformOf(chart).height });
  return {
    id: 'part',
    install(chart) {
      const platform = platformOf(chart);
      const follow = () => {
        const { canvas } = chart;
        // A hidden chart keeps its part, because its element comes back without scrolling.
        if (platform.isPartial && canvas.checkVisibility() && platform.moveCanvas(canvas)) chart.draw();
      };
      document.addEventListener('scroll', follow, { capture: true, passive: true, signal });
      window.addEventListener('beforeprint', () => platform.showWhole(chart, true), { signal });
      window.addEventListener('afterprint', () => platform.showWhole(chart, false), { signal });
    },
    uninstall: () => end.abort(),
    beforeUpdate: setHeight,
    beforeDraw(chart) {
      setHeight(chart);
      chart.ctx.save();
      chart.ctx.translate(0, -platformOf(chart).top);
    },
    afterDraw: ({ ctx }) => ctx.restore(),
    beforeEvent(chart, args) {
      const { native } = args.event;
      if (!native || !platformOf(chart).isPartial) return;
      setHeight(chart);
      const { clientY } = (native as TouchEvent).touches?.[0] ?? (native as MouseEvent);
      args.event.y = clientY - chart.canvas.parentElement!.getBoundingClientRect().top;
      args.inChartArea = chart.isPointInArea(args.event as ChartEvent & { x: number; y: number });
    },
  };
}
