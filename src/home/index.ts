export { menuDatajson, refreshCustomMenuImages } from './page-tools.ts';
export { slidePopups } from './slide-menu/registry.ts';
