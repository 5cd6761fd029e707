import '@angular/compiler';
import {
  createComponent,
  inputBinding,
  isSignal,
  outputBinding,
  type ApplicationRef,
  type ComponentRef,
  type Type,
} from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { onTestFinished } from 'vitest';
import type { TestSuite } from '../../../server/for-tests.ts';
import { startSession } from '../../../test/session.ts';
import { exportToWindow } from '../../base/index.ts';
import { pageFunctions } from '../../reports/component-dashboard/page-glue/index.ts';
import { applicationProviders } from './application.ts';

let started: Promise<ApplicationRef> | undefined;
export const application = (): Promise<ApplicationRef> =>
  (started ??= createApplication({ providers: applicationProviders }));

let shown: ComponentRef<unknown> | undefined;

type Settings = Record<string, unknown>;

/**
 * Puts a component into an empty page, in place of the one before. Settings that are functions hear its outputs, all
 * others are inputs; a signal keeps one up to date.
 */
export async function show(type: Type<unknown>, settings: Settings = {}): Promise<HTMLElement> {
  const app = await application();
  const hostElement = document.createElement('div');
  shown?.destroy();
  // Menus and dialogs have a place of their own, which is made once.
  document.body.replaceChildren(hostElement, ...document.querySelectorAll('.cdk-overlay-container'));
  const bindings = Object.entries(settings).map(([name, value]) =>
    typeof value === 'function' && !isSignal(value)
      ? outputBinding(name, value as (event: unknown) => void)
      : inputBinding(name, isSignal(value) ? value : () => value),
  );
  const component = (shown = createComponent(type, { hostElement, environmentInjector: app.injector, bindings }));
  app.attachView(component.hostView);
  await app.whenStable();
  return hostElement;
}

/**
 * A page on which Maya has just signed in, with the functions that components call on the window. `functions` stand
 * beside the page's own ones, or in their place. The suite answers until the test ends.
 */
export function startPage(functions: object = {}): TestSuite {
  const suite = startSession('MAYA');
  // The component ends with its test: otherwise its late work would disturb the next one.
  onTestFinished(() => shown?.destroy());
  localStorage.setItem('userName', 'MAYA');
  exportToWindow({ ...pageFunctions, getQVHostURL: () => '', ...functions });
  return suite;
}
