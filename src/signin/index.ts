export { openLogin } from './mv-login.ts';
