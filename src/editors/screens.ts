/*
 * Adds the editor to the known screens, with its entry and optional start arguments, by merging
 * into the interface of the base module.
 */
import type { MenuEntry } from '../contract/index.ts';
import type { EditorArguments } from './screen/index.ts';

declare module '../base/screens.ts' {
  interface Screens {
    editor: [entry: MenuEntry, start?: EditorArguments];
  }
}
