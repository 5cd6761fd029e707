import type { CropTool } from '../../plugins/core/index.ts';

/** The page's own tool for cutting pictures, where it has one. */
interface PageCropper {
  setDragMode(mode: 'crop' | 'move'): void;
  zoom(ratio: number): void;
  reset(): void;
  getCroppedCanvas(): HTMLCanvasElement | null;
  destroy(): void;
}
type PageCropperClass = new (picture: HTMLImageElement, options: object) => PageCropper;

const settings = { viewMode: 2, zoomOnWheel: false, zoomOnTouch: false, background: false };

export function openPageCropper(place: HTMLElement, picture: HTMLImageElement): CropTool | null {
  const { Cropper } = window as { Cropper?: PageCropperClass };
  // Newer versions have other functions. For those, the plugins use their own tool.
  if (typeof Cropper?.prototype?.getCroppedCanvas !== 'function') return null;
  place.append(picture);
  const cropper = new Cropper(picture, settings);
  return {
    zoom: (step) => cropper.zoom(step),
    setMoving: (isMoving) => cropper.setDragMode(isMoving ? 'move' : 'crop'),
    reset: () => cropper.reset(),
    async cut() {
      const canvas = cropper.getCroppedCanvas();
      if (!canvas) throw new Error('The picture cannot be cut on this page.');
      return canvas;
    },
    dispose: () => cropper.destroy(),
  };
}
