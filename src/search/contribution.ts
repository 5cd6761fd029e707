import { registerFeedPart, registerRowFilter } from '../objects/index.ts';

/** Adds the search tools to every list of records, and the smart filter to the lists of rows in editors. */
export function contribute(): void {
  registerFeedPart(() => import('./feed-part.ts').then(({ loadSearchPart }) => loadSearchPart()));
  registerRowFilter(() => import('./feed-part.ts').then(({ createSmartFilter }) => createSmartFilter));
}
