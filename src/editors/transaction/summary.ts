import { debugLog, messageOf, plainAlert, VeltoGlobal, whileBusy } from '../../base/index.ts';
import { isNoSummary } from '../../contract/index.ts';
import { askSuite, tellFailure } from '../../net/index.ts';
import { getObjectSummaryXSL, transformXml } from '../../objects/index.ts';
import type { Finished, SavedTransaction } from './types.ts';

/** The summary as the server's markup; empty if the server has none. */
async function askSummary(objName: string, { tranId, dataXml }: Finished): Promise<string> {
  const parameters = {
    ACTION: 'GET_SUMMARY_XML',
    PK_VALUES: tranId,
    OBJ_NAME: objName,
    SUM_RESPONSE: dataXml,
    CALLER_INTERFACE: VeltoGlobal.getInstance().callerInterface,
  };
  const request = {
    servlet: 'SummaryServlet',
    method: 'POST',
    parameters,
    isRepeatable: true,
    isPage: true,
    quiet: true,
  } as const;
  return askSuite(request).catch((error) => {
    tellFailure(error, 'RequestException - ');
    return '';
  });
}

async function drawSummary(objName: string, finished: Finished): Promise<string> {
  try {
    const styleSheet = (await getObjectSummaryXSL(objName)).trim();
    if (styleSheet && isNoSummary(styleSheet)) return '';
    // The device cannot draw a partial transaction, because it lacks values that only the server has.
    if (styleSheet && !finished.isPartial) return await transformXml(finished.dataXml, styleSheet);
  } catch (error) {
    debugLog(`getAllFormSummaryXsl: ${messageOf(error)}`);
  }
  // The server has no summary of a transaction that waits on the device.
  return finished.tranId ? askSummary(objName, finished) : '';
}

/** Adds the summary's texts to a transaction that was just finished. If its markup cannot be loaded, it is empty. */
export async function getAllFormSummaryXsl(objName: string, finished: Finished): Promise<SavedTransaction> {
  const { isWaiting, isUnclear, tranId, hasWaitingFiles } = finished;
  const hasId = isWaiting || tranId !== '';
  if (!hasId) plainAlert('Tran id is not present for the above Transaction');
  const html = hasId ? (await whileBusy(() => drawSummary(objName, finished))).trim() : '';
  const waitingText = isUnclear
    ? 'Saved on this device. The server may have it too: please look there before you send it again.'
    : 'Saved on this device, not completed yet. It waits to be sent.';
  const message = isWaiting
    ? waitingText
    : `Transaction Completed #ID ${tranId}${hasWaitingFiles ? '. Its files wait to be sent.' : ''}`;
  return { ...finished, html: isNoSummary(html) ? '' : html, message };
}
