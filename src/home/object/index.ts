export { createMVeltoEditorPanel, notImplemented, openEditor, openObject, stayHere } from './dispatcher.ts';
