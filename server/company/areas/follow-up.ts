import { component, type Area } from '../definitions.ts';

/** Menu entry of the component "follow-up-actions". It has no objects of its own. */
export const createArea = (): Area => ({
  menu: { SFA: { Administration: [component('follow-up-actions', 'Follow-up Actions')] } },
});
