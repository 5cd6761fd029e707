import { parseXml, VeltoConstants } from '../../base/index.ts';
import {
  parseRecords,
  readDashboardPages,
  reportNumbers,
  type DashBoardPage,
  type ReportMetadata,
  type ReportParts,
} from '../../contract/index.ts';
import { askCached } from '../../objects/index.ts';

/** A report as the server describes it. */
export class MetaDataDtl {
  readonly parts: ReportParts;
  private readonly root: Element;

  /** Throws when the text describes no report. */
  constructor(text: string) {
    const { metaData, ...written } = parseRecords(text, reportNumbers) as ReportMetadata;
    // A report without filters may come without their list.
    const parts = { ...written, scope: written.scope || [] };
    if (![parts.scope, parts.sources, parts.components].every(Array.isArray))
      throw new Error('This report cannot be read.');
    this.parts = parts;
    this.root = parseXml(metaData).documentElement;
  }

  private childrenOf(name: string): Element[] {
    return [...this.root.children].filter(({ tagName }) => tagName === name);
  }

  /** Title and subtitle, if the report has them. */
  getTitle(): string[] {
    return ['page_title', 'sub_title'].flatMap((name) => this.childrenOf(name).map((child) => child.textContent ?? ''));
  }

  /** True if the user must set the filters before the first request. */
  isFiltrHide(): boolean {
    return this.childrenOf('filters')[0]?.getAttribute('display') === 'Y';
  }

  /** True if components show one group of their rows at a time. */
  isSmartFilter(): boolean {
    return this.childrenOf('smart_filters').length > 0;
  }

  get views(): string[] {
    return this.childrenOf('view').map((view) => view.getAttribute('name') ?? '');
  }

  getDefaultView(): string {
    const first = this.childrenOf('view').find((view) => view.getAttribute('id') === '1');
    return first?.getAttribute('name') ?? '';
  }
}

/** A check for stored answers: true if the function reads the text without an error. */
const canBeReadBy = (read: (text: string) => unknown) => (text: string) => {
  try {
    return Boolean(read(text));
  } catch {
    return false;
  }
};

export async function readMetadata(report: string): Promise<MetaDataDtl> {
  const text = await askCached({
    servlet: 'ParentMetaDataServlet',
    method: 'POST',
    isRepeatable: true,
    parameters: { fileName: report },
    name: VeltoConstants.userId + report,
    isUsable: canBeReadBy((answer) => new MetaDataDtl(answer)),
    quiet: true,
  });
  return new MetaDataDtl(text);
}

/** Pages of the app's own dashboard. */
export async function readPages(): Promise<DashBoardPage[]> {
  const question = { servlet: 'StaticDashboardServlet', name: 'M_DashboardPages', quiet: true };
  return readDashboardPages(await askCached({ ...question, isUsable: canBeReadBy(readDashboardPages) }));
}
