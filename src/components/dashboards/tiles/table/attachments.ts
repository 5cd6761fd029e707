import { Injectable } from '@angular/core';
import { writeLog } from '../../../../base/index.ts';
import { page } from '../../../core/page.ts';

/** Opens the documents of a record inside the cell that shows it. */
@Injectable({ providedIn: 'root' })
export class AttachmentCells {
  /**
   * Puts the documents into the cell, once. The last element of the cell's markup has the record's id, and the element
   * with that class takes the documents.
   */
  show(html: string): void {
    const reference = new DOMParser().parseFromString(html, 'text/html').body.lastElementChild?.id;
    const place = reference && document.getElementsByClassName(reference)[0];
    if (!place) return;
    if (place.childElementCount > 0) return writeLog(' -- Attachment present --');
    const documents = page.getAttachmentsPluginUI({ OBJ_NAME: '', REF_SER: 'R-DCR', REF_ID: reference });
    if (documents) place.append(documents);
  }
}
