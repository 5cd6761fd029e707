export { openHome, openRedirect, openStartPanel } from './start-panel.ts';
export { openVisit } from './visit.ts';
