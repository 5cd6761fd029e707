/*
 * Adds two component entries to the Planning menu, without objects or records.
 */
import { component, type Area } from '../definitions.ts';

export const createArea = (): Area => ({
  menu: {
    SFA: {
      Planning: [component('sell_planning', 'Sales Planning'), component('stk_sell_in_out', 'Stock and Sell-out')],
    },
  },
});
