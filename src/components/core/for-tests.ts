import '@angular/compiler';
import { createComponent, inputBinding, outputBinding, type ApplicationRef, type Type } from '@angular/core';
import { createApplication } from '@angular/platform-browser';
import { applicationProviders } from './application.ts';

let started: Promise<ApplicationRef> | undefined;
export const application = (): Promise<ApplicationRef> =>
  (started ??= createApplication({ providers: applicationProviders }));

type Settings = Record<string, unknown>;

/** Puts a component into an empty page. Settings that are functions hear its outputs, all others are inputs. */
export async function show(type: Type<unknown>, settings: Settings = {}): Promise<HTMLElement> {
  const app = await application();
  const hostElement = document.createElement('div');
  document.body.replaceChildren(hostElement);
  const bindings = Object.entries(settings).map(([name, value]) =>
    typeof value === 'function'
      ? outputBinding(name, value as (event: unknown) => void)
      : inputBinding(name, () => value),
  );
  const component = createComponent(type, { hostElement, environmentInjector: app.injector, bindings });
  app.attachView(component.hostView);
  await app.whenStable();
  return hostElement;
}
