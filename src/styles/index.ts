export { chooseTheme, switchTheme } from './choose.ts';
export { Resources, type ImageResource } from './images.ts';
export { commonIcon, ContentPluginResources, pluginIcon } from './icons/index.ts';
export type { DeviceClass } from './plan.ts';
export { sheets } from './sheets.ts';
export { setThemeColours } from './theme.ts';
