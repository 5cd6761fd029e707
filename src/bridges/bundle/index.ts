export { ComponentElement, ComponentLoader, DashboardLoader, FilterLoader } from './component-loader.ts';
export { mayCloseComponent } from './loader.ts';
export { pageGlue } from './page-glue.ts';
export { closeComponentPopups, closeWithComponents, openComponentPopup, openMyPlaces } from './popup.ts';
