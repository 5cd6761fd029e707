import { defineScreen, messageOf, VeltoGlobal, writeLog } from '../base/index.ts';
import { sheets } from '../styles/index.ts';
import { contributeComponents } from './component-dashboard/contribution.ts';

export function contribute(): void {
  contributeComponents();
  const dashboard = () => import('./dashboard/index.ts');
  defineScreen('dashboard', () => dashboard().then(({ openDashboard }) => openDashboard));
  defineScreen('dashboardReport', () => dashboard().then(({ openDashboardReport }) => openDashboardReport));
  defineScreen('report', () => import('./parameter-report/index.ts').then(({ openReport }) => openReport));
  VeltoGlobal.getInstance().events.on('sessionChanged', (isSignedIn) => {
    if (!isSignedIn) return;
    // Markup of the suite may show percent charts in any list.
    sheets.PercentChartSheet.ensureInjected().catch((error) => writeLog(messageOf(error)));
    // Work that is saved on the device counts in today's summaries, even before they have been opened.
    import('./work-summary/works.ts').then(
      ({ followWork }) => followWork(),
      (error) => writeLog(`Today's work is not counted: ${messageOf(error)}`),
    );
  });
}
