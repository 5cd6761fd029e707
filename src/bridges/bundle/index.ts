export { ComponentElement, ComponentLoader, DashboardLoader, FilterLoader } from './component-loader.ts';
export { pageGlue } from './page-glue.ts';
export { closeComponentPopups, openComponentPopup, openMyPlaces } from './popup.ts';
