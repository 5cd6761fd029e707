export * from './alert-box.ts';
export * from './elements.ts';
export * from './widget.ts';
