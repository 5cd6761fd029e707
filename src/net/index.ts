export { appendDeviceParams, findDevice, getHostUrl, isSuiteAddress } from './address.ts';
export { checkResponse, showServerErrors, type HandleError } from './answers.ts';
export { askFile, askForChange, askSuite, suiteAddress, type Parameters, type SuiteQuestion } from './ask.ts';
export { SuiteFailure, tellFailure, failureText, type Answer, type FailureReason } from './failure.ts';
export * from './network.ts';
export * from './pictures.ts';
export { checkGpsShowSetting } from './position.ts';
export { listenToPush } from './listen.ts';
export { redirectToLoginPage } from './session.ts';
