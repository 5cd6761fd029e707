export { menuDatajson, refreshCustomMenuImages } from './page-tools.ts';
