/*
 * Names the loaders for the calendar, the three survey screens and the brands form of the
 * detailing wizard. Each module is imported inside a loader function, so its code is fetched when
 * that loader is called, not together with this module.
 */
import { defineScreen } from '../base/index.ts';
import { detailing } from '../contract/index.ts';
import { registerFormContent } from '../objects/index.ts';

export function contribute(): void {
  defineScreen('calendar', () => import('./calendar/index.ts').then(({ openCalendar }) => openCalendar));

  const surveys = () => import('./surveys/index.ts');
  defineScreen('survey', () => surveys().then(({ openSurveys }) => openSurveys));
  defineScreen('surveySummary', () => surveys().then(({ openSummary }) => openSummary));
  defineScreen('surveyTracking', () => surveys().then(({ openTracking }) => openTracking));

  // The form "Brands" of the detailing wizard shows presentations in place of fields.
  registerFormContent({
    ...detailing,
    load: () =>
      import('./presentations/index.ts').then(
        ({ Brands }) =>
          () =>
            new Brands(),
      ),
  });
}
