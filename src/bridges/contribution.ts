import { exportToWindow } from '../base/index.ts';

type Functions = Record<string, (...args: unknown[]) => unknown>;

/** Returns functions of a module that loads when the first of them is called. */
const loadedOnCall = (load: () => Promise<object>, ...names: string[]): Functions =>
  Object.fromEntries(
    names.map((name) => [name, async (...args) => ((await load()) as Functions)[name]!(...args)] as const),
  );

/** Puts the functions that open components on the window. The other functions for components come with the bundle. */
export function contribute(): void {
  const loader = async () => (await import('./bundle/loader.ts')).pageFunctions;
  exportToWindow({
    ...loadedOnCall(loader, 'loadComponent', 'loadComponentDashboard', 'loadComponentFilter'),
    ...loadedOnCall(() => import('./bundle/popup.ts'), 'openComponentInPage', 'createPopup'),
  });
}
