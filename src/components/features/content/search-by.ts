import { Pipe, type PipeTransform } from '@angular/core';
import type { ContentRecord } from '../../../contract/index.ts';

/** Documents whose titles, descriptions or first associations contain a text, in any letter case. */
@Pipe({ name: 'searchBy' })
export class SearchByPipe implements PipeTransform {
  transform(contents: readonly ContentRecord[] | null | undefined, text: string): ContentRecord[] {
    const wanted = text.toLowerCase();
    return (contents ?? []).filter(({ shDescr, descr, REFERENCES }) => {
      const series = REFERENCES.find(({ refSer }) => refSer)?.refSer ?? '';
      return shDescr && [shDescr, descr, series].some((part) => part.toLowerCase().includes(wanted));
    });
  }
}
