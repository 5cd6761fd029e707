import { Pipe, type PipeTransform } from '@angular/core';
import type { ContentRecord } from '../../../contract/index.ts';

/**
 * Returns the documents whose title, description or first reference series contains a text, in any letter case.
 * Documents without a title are never found.
 */
@Pipe({ name: 'searchBy' })
export class SearchByPipe implements PipeTransform {
  transform(contents: readonly ContentRecord[] | null | undefined, text: string): ContentRecord[] {
    const searchText = text.toLowerCase();
    return (contents ?? []).filter(({ shDescr, descr, REFERENCES }) => {
      const series = REFERENCES.find(({ refSer }) => refSer)?.refSer ?? '';
      return shDescr && [shDescr, descr, series].some((part) => part.toLowerCase().includes(searchText));
    });
  }
}
