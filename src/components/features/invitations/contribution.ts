/*
 * Maps two plugin names to loaders, so that each component's module is imported only when asked
 * for.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'user-invitation': () => import('./invitations.ts').then(({ UserInvitationComponent }) => UserInvitationComponent),
  'new-password': () => import('./new-password.ts').then(({ NewPasswordComponent }) => NewPasswordComponent),
};
