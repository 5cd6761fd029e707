import { equalsIgnoreCase, VeltoGlobal, writeLog } from '../../base/index.ts';
import { createCloseButton, DialogPopup, h, Panel, type Widget } from '../../kit/index.ts';
import { loadObjDetails, type RecordReference } from '../../objects/index.ts';
import type { PluginOptions } from '../core/index.ts';
import { AttachmentsPlugin } from '../attachments/index.ts';
import { ContentPlugin } from '../documents/index.ts';

/** Creates a panel with the documents of a record under a title with its id. Without `close` it has no close button. */
export function frameAttachments(options: PluginOptions, close?: () => void): Panel {
  const plugin = new AttachmentsPlugin();
  plugin.init(options);
  const frame = new Panel(h('div', { class: 'attachContentInsidePopup' }));
  const button = createCloseButton(() => close?.());
  button.hidden = !close;
  const title = h('h2', { class: 'attachPopupTitle' }, `Attachments : ${(options.REF_ID ?? '').trim()}`);
  frame.element.append(h('div', { class: 'attchContentHeader' }, title, button));
  frame.add(options.VIEW_ONLY ? plugin.getViewUI() : plugin.getEditUI());
  frame.onDispose(() => plugin.dispose());
  return frame;
}

class AttachmentPopup extends DialogPopup {
  constructor(options: PluginOptions) {
    super({ style: 'attachPopupWindow', glass: 'bgGlassAttachment' }, false);
    this.add(frameAttachments(options, () => this.hide()));
    this.element.ariaLabel = 'Attachments';
  }
}

const optionsFor = (objName: string, refSeries: string, refId: string): PluginOptions => ({
  OBJ_NAME: objName,
  REF_SERIES: refSeries,
  REF_ID: refId,
  IS_HOSTED_MODE: VeltoGlobal.getInstance().isHostedMode(),
  PLUGIN_MODE: 'AUTO',
});

/**
 * Opens a popup with the documents of a record. In the mode "E" the user can change them, otherwise he only views them.
 */
export function openAttachments(objName: string, refSeries: string, refId: string, mode = 'V'): void {
  try {
    const options = optionsFor(objName, refSeries, refId);
    if (equalsIgnoreCase(mode.trim(), 'E')) return openAttachmentsEditPopup(options);
    const plugin = new ContentPlugin();
    plugin.init(options);
    plugin.getViewUI();
  } catch (error) {
    writeLog(`Exception in openAttachments : ${String(error)}`);
  }
}

/** Opens the documents of a saved record. Users without the right to edit can only view them. */
export async function openAttachmentsOf({ objName, key, showPanel }: RecordReference): Promise<void> {
  const details = await loadObjDetails(objName, { quiet: true });
  const refSeries = details.object?.refSeries ?? '';
  if (!details.may('E')) openAttachments(objName, refSeries, key);
  else if (showPanel && VeltoGlobal.getInstance().deviceType === 'Tablet') {
    const options = { ...optionsFor(objName, refSeries, key), LAYOUT: 'FULLVIEW' as const };
    const panel = frameAttachments(options, () => {
      showPanel(null);
      panel.dispose();
    });
    showPanel(panel);
  } else openAttachments(objName, refSeries, key, 'E');
}

function openAttachmentsEditPopup(options: PluginOptions): void {
  new AttachmentPopup({ ...options, LAYOUT: 'FULLVIEW' }).show();
}

/**
 * Shows the documents of a record: on a tablet in a popup, on a phone in the returned panel, which the page places
 * itself.
 */
export function showAttachmentPopup(objName: string, refSeries: string, refId: string): Widget {
  const options = { ...optionsFor(objName, refSeries, refId), LAYOUT: 'THUMBNAIL' as const };
  if (VeltoGlobal.getInstance().deviceType !== 'Tablet') return frameAttachments(options);
  const popup = new AttachmentPopup(options);
  popup.show();
  return popup;
}
