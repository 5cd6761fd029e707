export * from './bridge.ts';
export * from './camera.ts';
export * from './device-calendar.ts';
export * from './device-files.ts';
export * from './faces.ts';
export * from './in-app-browser.ts';
export * from './presentations.ts';
export * from './shell.ts';
export { transferErrorText, type DeviceUpload } from './transfer.ts';
