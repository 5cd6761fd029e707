import { OverlayContainer } from '@angular/cdk/overlay';
import { Injectable } from '@angular/core';
import { getWorkplace } from '../../base/index.ts';

/** Puts menus and pickers into the open dialog, because a dialog of the app makes everything outside it unreachable. */
@Injectable()
export class AppOverlays extends OverlayContainer {
  private readonly dialogContainers = new WeakMap<Element, HTMLElement>();

  constructor() {
    super();
    // The first click of a double click opens a menu; the second one, beside it, must not close it again.
    const keepOpen = (event: MouseEvent) => {
      if (event.detail > 1 && (event.target as Element).matches('.cdk-overlay-backdrop')) event.stopPropagation();
    };
    document.addEventListener('click', keepOpen, true);
  }

  override getContainerElement(): HTMLElement {
    const dialog = getWorkplace();
    const pageContainer = super.getContainerElement();
    if (dialog === document.body) return pageContainer;
    let dialogContainer = this.dialogContainers.get(dialog);
    if (!dialogContainer) {
      dialogContainer = Object.assign(document.createElement('div'), { className: pageContainer.className });
      this.dialogContainers.set(dialog, dialogContainer);
      dialog.append(dialogContainer);
    }
    return dialogContainer;
  }
}
