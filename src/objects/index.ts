export {
  askAnew,
  askCached,
  askNewest,
  cacheKey,
  findCached,
  forgetAnswer,
  keepCached,
  requestServlet,
  type CachedQuestion,
} from './cached.ts';
export * from './entries.ts';
export * from './feed-parts.ts';
export * from './feeds-manager.ts';
export * from './find-entry.ts';
export * from './form-contents.ts';
export * from './form-data-map.ts';
export * from './keys.ts';
export * from './list-ages.ts';
export * from './metadata.ts';
export * from './news.ts';
export * from './obj-details.ts';
export { loadObjectScript, removeObjectScript } from './object-scripts.ts';
export * from './record-actions.ts';
export * from './record-choices.ts';
export * from './record-work.ts';
export * from './review.ts';
export * from './service-handlers.ts';
export * from './status.ts';
export * from './suite-answer.ts';
export * from './transform-xml.ts';
export * from './user-menu.ts';
export { TitleTemplate, type OptionsOf } from './titles.ts';
