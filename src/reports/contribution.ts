import { defineScreen, messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { contributeComponents } from './component-dashboard/contribution.ts';

export function contribute(): void {
  contributeComponents();
  const dashboard = () => import('./dashboard/index.ts');
  defineScreen('dashboard', () => dashboard().then(({ openDashboard }) => openDashboard));
  defineScreen('dashboardReport', () => dashboard().then(({ openDashboardReport }) => openDashboardReport));
  defineScreen('report', () => import('./parameter-report/index.ts').then(({ openReport }) => openReport));
  // Work that is saved on the device counts in today's summaries, also where nobody has looked at them yet.
  VeltoGlobal.getInstance().events.on('signedIn', (isSignedIn) => {
    if (!isSignedIn) return;
    import('./work-summary/works.ts').then(
      ({ followWork }) => followWork(),
      (error) => writeLog(`Today's work is not counted: ${messageOf(error)}`),
    );
  });
}
