export * from './address.ts';
export { checkResponse, redirectToLoginPage, showServerErrors, type Answer } from './answers.ts';
export * from './pictures.ts';
export * from './request.ts';
export * from './start-checks.ts';
