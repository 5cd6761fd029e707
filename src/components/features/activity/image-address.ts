import { computed, Injectable, linkedSignal, signal } from '@angular/core';
import { buildQueryString } from '../../../base/index.ts';

/** Names a record's picture to the suite. */
export interface ImageConfig {
  hostUrl: string;
  /** Key of the record, and another value that names it. */
  fldValue: string;
  altFldValue: string;
  /** The record's object, and the one whose form shows the picture. */
  object: string;
  objName: string;
  /** Type of the document that is the picture; empty for the record's own picture. */
  docAttachType: string;
  /** Address of the picture that replaces one that cannot be loaded. */
  errorImage: string;
}

/** Holds the address of a record's picture, and replaces it when the picture cannot be loaded. */
@Injectable()
export class CustomImageAddress {
  readonly config = signal<ImageConfig | null>(null);
  private readonly servletPath = '/tarvex/CustomMenuImageServlet?';
  private readonly address = computed(() => {
    const config = this.config();
    if (!config) return '';
    const { hostUrl, fldValue, altFldValue, objName, object, docAttachType } = config;
    const parameters = { fldValue, ALT_FLD_VALUE: altFldValue, objName, object, docAttachType };
    return hostUrl + this.servletPath + buildQueryString(Object.entries(parameters));
  });
  readonly imagePath = linkedSignal(() => this.address());

  onError(): void {
    this.imagePath.set(this.config()?.errorImage ?? '');
  }
}
