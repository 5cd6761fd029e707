/*
 * Maps plugin names to functions that import their component dynamically, so its code loads only
 * on demand.
 */
import type { PluginTable } from '../../core/plugin-host.ts';

export const plugins: PluginTable = {
  'doctor-appointment': () =>
    import('./appointment.ts').then(({ DoctorAppointmentComponent }) => DoctorAppointmentComponent),
  'doctor-visit-form': () => import('./visit-form.ts').then(({ DoctorVisitFormComponent }) => DoctorVisitFormComponent),
};
