import { inject, Injectable } from '@angular/core';
import { askForJson } from '../../core/server.ts';
import { ContentSandbox } from './sandbox.ts';

/** Loads what the server has read from documents. */
@Injectable({ providedIn: 'root' })
export class ExtractedFilesService {
  private readonly library = inject(ContentSandbox);

  /** Loads the values that were extracted from the selected document. */
  getData(): Promise<Record<string, unknown>> {
    const id = encodeURIComponent(this.library.getSelectedContent()?.docId ?? '');
    return askForJson({ servlet: `extractedFiles/${id}/${id}.json` });
  }
}
