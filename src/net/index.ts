export * from './address.ts';
export {
  checkResponse,
  redirectToLoginPage,
  showServerErrors,
  textOf,
  waitForSession,
  type Answer,
  type TakeError,
} from './answers.ts';
export * from './pictures.ts';
export * from './request.ts';
export * from './start-checks.ts';
