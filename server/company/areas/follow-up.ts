import { component, type Area } from '../definitions.ts';

export const createArea = (): Area => ({
  menu: { SFA: { Administration: [component('follow-up-actions', 'Follow-up Actions')] } },
});
