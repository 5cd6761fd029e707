export { Brands } from './brands.ts';
