export * from './bridge.ts';
export * from './camera.ts';
export * from './faces.ts';
export * from './shell.ts';
