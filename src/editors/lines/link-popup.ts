import { debugLog, getCommonParams, messageOf, VeltoGlobal, whileBusy } from '../../base/index.ts';
import { h, showMarkup, VeltoPopupPanel } from '../../kit/index.ts';
import { askSuite, tellFailure } from '../../net/index.ts';
import { transformXml } from '../../objects/index.ts';
import { userCopy } from '../../storage/index.ts';

/** The object's style sheet for the additional information of its rows. The device keeps a copy. */
async function findStyleSheet(objName: string): Promise<string> {
  const copy = userCopy(`${objName}_addl_info_xsl`);
  const storedSheet = await copy.read();
  if (storedSheet) return storedSheet;
  const servlet = `webqxt/xsl/${encodeURIComponent(objName)}_addl_info.xsl`;
  const text = await askSuite({ servlet, parameters: Object.fromEntries(getCommonParams()), quiet: true });
  // Another answer, such as an error page, must not be kept: the copy is never asked for again.
  if (!/<xsl:(stylesheet|transform)\b/.test(text)) throw new Error('This cannot be shown.');
  await copy.keep(text);
  return text;
}

/** Shows the additional information of a row. */
export async function showLinkPopup(objName: string, additionalInfo: string): Promise<void> {
  try {
    const markup = await whileBusy(async () => transformXml(additionalInfo, await findStyleSheet(objName)));
    const content = h('div', { class: 'line-info' });
    await showMarkup(content, markup);
    const kind = VeltoGlobal.getInstance().deviceType === 'Tablet' ? 'Tablet' : 'Mobile';
    // With a close button, and modal.
    const popup = new VeltoPopupPanel(true, false, '', true);
    popup.container.classList.add(`link-popupcontainer-velto${kind}`);
    popup.setContent(content);
    popup.show();
  } catch (error) {
    debugLog(`showLinkPopup >>${messageOf(error)}`);
    tellFailure(error);
  }
}
