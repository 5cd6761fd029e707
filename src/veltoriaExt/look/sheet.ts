import { h } from '../../kit/index.ts';

/** Puts a sheet into the page. The build has tied its rules to the module's own widgets. */
export function addSheet(text: string): void {
  document.head.append(h('style', { 'data-module': 'veltoriaExt' }, text));
}
