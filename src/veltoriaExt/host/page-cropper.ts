import type { CropTool } from '../../plugins/core/index.ts';

/** The page's own tool for cutting pictures, version 1 of a library that the page may have loaded. */
interface PageCropper {
  setDragMode(mode: 'crop' | 'move'): void;
  zoom(ratio: number): void;
  reset(): void;
  getCroppedCanvas(): HTMLCanvasElement | null;
  destroy(): void;
}
type PageCropperClass = new (picture: HTMLImageElement, options: object) => PageCropper;

/** Settings for the tool. The ratio 0 allows parts of any proportion. */
const settings = { aspectRatio: 0, viewMode: 2, zoomOnWheel: false, zoomOnTouch: false, background: false };

/** Opens the page's own tool for a picture. Returns null if the page has none that the plugins can use. */
export function openPageCropper(container: HTMLElement, picture: HTMLImageElement): CropTool | null {
  const { Cropper } = window as { Cropper?: PageCropperClass };
  // Newer versions have other functions, so the plugins use their own tool instead.
  if (typeof Cropper?.prototype?.getCroppedCanvas !== 'function') return null;
  container.append(picture);
  let ready = () => {};
  const whenReady = new Promise<void>((resolve) => (ready = resolve));
  const cropper = new Cropper(picture, { ...settings, ready });
  return {
    zoom: (step) => cropper.zoom(step),
    setMoving: (isMoving) => cropper.setDragMode(isMoving ? 'move' : 'crop'),
    reset: () => cropper.reset(),
    async cut() {
      // The tool gives nothing while it is still preparing the picture.
      const canvas = cropper.getCroppedCanvas() ?? (await whenReady.then(() => cropper.getCroppedCanvas()));
      if (!canvas) throw new Error('The picture cannot be cut on this page.');
      return canvas;
    },
    dispose: () => cropper.destroy(),
  };
}
