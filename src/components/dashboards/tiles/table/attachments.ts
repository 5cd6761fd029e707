import { Injectable } from '@angular/core';
import { writeLog } from '../../../../base/index.ts';
import { page } from '../../../core/page.ts';

/** Opens the documents of a record inside the cell that shows it. */
@Injectable({ providedIn: 'root' })
export class AttachmentCells {
  /**
   * Puts the documents into the cell, once. The id of the last element in the cell's markup is that of the record; the
   * documents go into the element that has it as its class.
   */
  show(html: string): void {
    const reference = new DOMParser().parseFromString(html, 'text/html').body.lastElementChild?.id;
    const container = reference && document.getElementsByClassName(reference)[0];
    if (!container) return;
    if (container.childElementCount > 0) return writeLog(' -- Attachment present --');
    // The documents belong to a report on visits, whose series is "R-DCR".
    const documents = page.getAttachmentsPluginUI({ OBJ_NAME: '', REF_SER: 'R-DCR', REF_ID: reference });
    if (documents) container.append(documents);
  }
}
