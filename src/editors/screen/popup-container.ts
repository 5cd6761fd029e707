import { messageOf, plainAlert } from '../../base/index.ts';
import { Popup, widgetOf, type WidgetLike } from '../../kit/index.ts';

/** Shows a transaction in a popup, over the screen that it was opened from. */
export class VeltoPopupContainer extends Popup {
  override isReused = true;

  constructor() {
    super({ style: 'tnc-bubblebox' });
    this.element.id = 'tncWrapPopup';
  }

  openWidget(part: WidgetLike): void {
    try {
      this.clear();
      this.add(widgetOf(part));
      this.placeAt(25, 20);
    } catch (error) {
      plainAlert(`Exception while showing Transaction\n[${messageOf(error)}]`);
    }
  }
}
