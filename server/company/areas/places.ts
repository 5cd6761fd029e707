/*
 * Adds four component entries to the People menu, and defines no objects or records of its own.
 */
import { component, type Area } from '../definitions.ts';

export const createArea = (): Area => ({
  menu: {
    SFA: {
      People: [
        component('place-time-entity', 'My Places'),
        component('user-invitation', 'User Invitation'),
        component('doctor-appointment', 'Doctor Appointment'),
        component('doctor-visit-form', 'Doctor Visiting Hours'),
      ],
    },
  },
});
