import { registerFeedPart, registerRowFilter } from '../objects/index.ts';

export function contribute(): void {
  registerFeedPart(() => import('./feed-part.ts').then(({ loadSearchPart }) => loadSearchPart()));
  registerRowFilter(() => import('./feed-part.ts').then(({ createSmartFilter }) => createSmartFilter));
}
