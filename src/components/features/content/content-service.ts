import { computed, inject, Injectable, signal } from '@angular/core';
import type { ContentRecord } from '../../../contract/index.ts';
import { ContentSandbox } from './sandbox.ts';

export type Grouping = 'docContent' | 'association';

/** A section of the library: documents under a title. */
export interface ContentSection {
  refSerDescr: string;
  contents: ContentRecord[];
}

/** Orders rows by a text of theirs. */
export const orderBy = <Row>(rows: Row[], property: keyof Row & string, direction: 'asc' | 'desc'): Row[] =>
  rows.toSorted(
    (one, other) => String(one[property]).localeCompare(String(other[property])) * (direction === 'asc' ? 1 : -1),
  );

const unassociated = [{ refSer: '', refSerDescr: 'Not associated' }];

/** Titles of the sections that a document stands in; none where it is not associated with the wanted series. */
function titlesOf({ docType, REFERENCES }: ContentRecord, grouping: Grouping, series: readonly string[]): string[] {
  const references = REFERENCES.filter(({ refSer }) => !series.length || series.includes(refSer));
  if (series.length && !references.length) return [];
  if (grouping === 'docContent') return [docType || 'Other'];
  return (references.length ? references : unassociated).map(({ refSer, refSerDescr }) => refSerDescr || refSer);
}

/** The user's view of a library: filters and grouping. */
@Injectable()
export class ContentService {
  private readonly sandbox = inject(ContentSandbox);
  readonly onGroupByChange = signal<Grouping>('docContent');
  readonly isPinnedOnly = signal(false);
  /** Reference series that the documents are narrowed to. Empty for all documents. */
  readonly refSeries = signal<readonly string[]>([]);

  toggleHeaderPinned(isPinnedOnly: boolean): void {
    this.isPinnedOnly.set(isPinnedOnly);
  }
  toggleHeaderPin(): void {
    this.toggleHeaderPinned(!this.isPinnedOnly());
  }
  sortByRefSer(refSeries: readonly string[]): void {
    this.refSeries.set(refSeries);
  }

  readonly sections = computed((): ContentSection[] => {
    const [grouping, series] = [this.onGroupByChange(), this.refSeries()];
    const sections = new Map<string, ContentRecord[]>();
    for (const content of this.sandbox.contentList$()?.userDocContents ?? []) {
      if (this.isPinnedOnly() && content.pinned !== 'Y') continue;
      for (const title of new Set(titlesOf(content, grouping, series)))
        sections.set(title, [...(sections.get(title) ?? []), content]);
    }
    const all = [...sections].map(([refSerDescr, contents]) => ({ refSerDescr, contents }));
    return orderBy(all, 'refSerDescr', 'asc');
  });
}
