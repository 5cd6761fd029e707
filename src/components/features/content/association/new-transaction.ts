import { DestroyRef, inject, Injectable } from '@angular/core';
import { messageOf, writeLog } from '../../../../base/index.ts';
import { objNameOf, type AssocObject, type ContentRecord, type DashboardRow } from '../../../../contract/index.ts';
import { DashboardLinks } from '../../../dashboards/engine/links.ts';
import { ContentSandbox } from '../sandbox.ts';

/**
 * The function that the editor calls when a new transaction is saved. It is set while an editor is open for an
 * association.
 */
const editorPage = window as { tarvexAng?: { addNewTranfeed: (tranId: string) => void } };

/**
 * Returns the values that were extracted from a document. Empty if they cannot be parsed: the user enters them by hand.
 */
function readExtractedData({ docId, extractedData }: ContentRecord): DashboardRow {
  try {
    return JSON.parse(extractedData || '{}') as DashboardRow;
  } catch (error) {
    writeLog(`The values of ${docId} cannot be read: ${messageOf(error)}`);
    return {};
  }
}

/** Opens an editor for a new transaction that is filled with the values of a document. */
@Injectable()
export class NewTransaction {
  private readonly library = inject(ContentSandbox);
  private readonly links = inject(DashboardLinks);
  private listener: typeof editorPage.tarvexAng;
  private isClosed = false;

  constructor() {
    inject(DestroyRef).onDestroy(() => {
      this.isClosed = true;
      this.removeListener();
    });
  }

  /** Opens the editor. `onSaved` gets the id of the saved transaction, which is empty if it waits on the device. */
  async open(content: ContentRecord, object: AssocObject, onSaved: (tranId: string) => Promise<void>): Promise<void> {
    const objName = objNameOf(object);
    const { result, link, error } = await this.library.getObjLinksDetails('file_assoc', objName);
    if (result !== 'success' || !link) throw new Error(error || 'The server does not tell how this is added.');
    // The user has left the association meanwhile.
    if (this.isClosed) return;
    const { docId, docName, docType } = content;
    // "@fromAng" tells the editor to take all these values, and to call the function below.
    const feedData = { ...readExtractedData(content), '@fromAng': 'true', docId, docName, docType };
    // The editor calls this function when it has saved, and removes it when it closes.
    const addNewTranfeed = (tranId: string) => void onSaved(tranId).finally(() => this.removeListener());
    this.listener = editorPage.tarvexAng = { addNewTranfeed };
    if (!(await this.links.invokeDashboardLink(link, feedData, objName))) this.removeListener();
  }
  private removeListener(): void {
    if (editorPage.tarvexAng === this.listener) delete editorPage.tarvexAng;
  }
}
