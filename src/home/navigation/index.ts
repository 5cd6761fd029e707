export { openExplorer } from './explorer.ts';
export { openHome, openOptions, openRedirect } from './options-panel.ts';
