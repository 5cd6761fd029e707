import { defineScreen, exportToWindow } from '../../base/index.ts';
import { pageGlue } from '../../bridges/bundle/index.ts';

export function contributeComponents(): void {
  defineScreen('component', () => import('./component-host.ts').then(({ openComponent }) => openComponent));
  defineScreen('componentDashboard', () =>
    import('./dashboard-report.ts').then(({ openComponentDashboard }) => openComponentDashboard),
  );
  // The functions that components call on the window load together with the component bundle.
  pageGlue.load = async () => exportToWindow((await import('./page-glue/index.ts')).pageFunctions);
}
