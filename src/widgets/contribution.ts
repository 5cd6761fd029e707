/*
 * Starts the watching of field focus when `contribute` is called.
 */
import { watchFieldFocus } from './inputs/index.ts';

export function contribute(): void {
  watchFieldFocus();
}
