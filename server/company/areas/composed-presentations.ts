import { component, type Area } from '../definitions.ts';

export const createArea = (): Area => ({
  menu: {
    SFA: {
      Detailing: [component('presentation-manager', 'Compose Presentations', { isOfflineEnabled: 'true' })],
    },
  },
});
