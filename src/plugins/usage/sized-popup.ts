import { DialogPopup, type PopupSettings } from '../../kit/index.ts';

const widestPhone = 500;

/** Popup that nearly fills the screen of a phone, and has its own size on larger screens. */
export abstract class SizedPopup extends DialogPopup {
  /** `freeHeight` is the height in pixels that the popup leaves free on a phone. */
  constructor(settings: PopupSettings, freeHeight: number) {
    super(settings, false);
    const fit = () => {
      const { clientWidth, clientHeight } = document.documentElement;
      this.setPixelSize(clientWidth - 15, clientHeight - freeHeight);
    };
    this.listen(window, 'resize', fit);
    fit();
  }

  /** Height on larger screens. */
  protected abstract heightIn(windowHeight: number): number;

  /** Sets the size. On larger screens the popup keeps its own. */
  setPixelSize(width: number, height: number): void {
    const { clientWidth, clientHeight } = document.documentElement;
    const isPhone = clientWidth <= widestPhone;
    // A phone that lies on its side is wide, but low. There the popup takes nearly the whole height.
    const ownHeight = Math.max(this.heightIn(clientHeight), Math.min(clientHeight - 15, 300));
    const { style } = this.element;
    if (!isPhone || width >= 0) style.width = `${isPhone ? width : widestPhone}px`;
    if (!isPhone || height >= 0) style.height = `${isPhone ? height : ownHeight}px`;
  }
}
