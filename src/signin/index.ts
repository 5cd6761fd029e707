import { VeltoGlobal, type AppScreen } from '../base/index.ts';
import { h } from '../kit/index.ts';

/** Opens the sign-in. The marker is "Login:" + the hosted-mode text, optionally "%" + the screen to open afterwards. */
export function openLogin(_marker: string): AppScreen {
  const form = h('form', { class: 'sign-in' }, h('h1', {}, 'Velto'));
  return {
    screenKey: '',
    enter: () => document.body.append(form),
    close: () => form.remove(),
  };
}
void VeltoGlobal;
