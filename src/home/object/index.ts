export { createMVeltoEditorPanel, notImplemented, openEditor, openObject, getShownScreen } from './dispatcher.ts';
