export { openLogin } from './login/login.ts';
