export * from './popup.ts';
export { sendFilesOf } from './waiting-files.ts';
