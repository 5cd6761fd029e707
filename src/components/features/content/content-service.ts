import { computed, inject, Injectable, signal } from '@angular/core';
import type { ContentRecord } from '../../../contract/index.ts';
import { ContentSandbox } from './sandbox.ts';

export type Grouping = 'docContent' | 'association';

/** A section of the library: documents under a title. */
export interface ContentSection {
  /** The title: a type of documents, or the name of the transactions that they belong to. */
  refSerDescr: string;
  contents: ContentRecord[];
}

/** Sorts rows by one of their texts. */
export const orderBy = <Row>(rows: Row[], property: keyof Row & string, direction: 'asc' | 'desc'): Row[] =>
  rows.toSorted(
    (one, other) => String(one[property]).localeCompare(String(other[property])) * (direction === 'asc' ? 1 : -1),
  );

const unassociated = [{ refSer: '', refSerDescr: 'Not associated' }];

/** Titles of the sections that contain a document. Empty if the document belongs to none of the chosen series. */
function titlesOf({ docType, REFERENCES }: ContentRecord, grouping: Grouping, series: readonly string[]): string[] {
  const references = REFERENCES.filter(({ refSer }) => !series.length || series.includes(refSer));
  if (series.length && !references.length) return [];
  if (grouping === 'docContent') return [docType || 'Other'];
  return (references.length ? references : unassociated).map(({ refSer, refSerDescr }) => refSerDescr || refSer);
}

/** The filters and the grouping that the user has chosen for a library. */
@Injectable()
export class ContentService {
  private readonly library = inject(ContentSandbox);
  /** Sections by type of document, or by what the documents are associated with. */
  readonly onGroupByChange = signal<Grouping>('docContent');
  readonly isPinnedOnly = signal(false);
  /** Chosen reference series: only their documents are shown. Empty for all documents. */
  readonly refSeries = signal<readonly string[]>([]);

  /** Shows only pinned documents, or all. */
  toggleHeaderPinned(isPinnedOnly: boolean): void {
    this.isPinnedOnly.set(isPinnedOnly);
  }
  /** Changes from one to the other. */
  toggleHeaderPin(): void {
    this.toggleHeaderPinned(!this.isPinnedOnly());
  }
  sortByRefSer(refSeries: readonly string[]): void {
    this.refSeries.set(refSeries);
  }

  readonly sections = computed((): ContentSection[] => {
    const grouping = this.onGroupByChange();
    const series = this.refSeries();
    const sections = new Map<string, ContentRecord[]>();
    for (const content of this.library.contentList$()?.userDocContents ?? []) {
      if (this.isPinnedOnly() && content.pinned !== 'Y') continue;
      for (const title of new Set(titlesOf(content, grouping, series)))
        sections.set(title, [...(sections.get(title) ?? []), content]);
    }
    const all = [...sections].map(([refSerDescr, contents]) => ({ refSerDescr, contents }));
    return orderBy(all, 'refSerDescr', 'asc');
  });
}
