export { openHome, openOptions, openRedirect } from './options-panel.ts';
export { openVisit } from './visit.ts';
