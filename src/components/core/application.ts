import { OverlayContainer } from '@angular/cdk/overlay';
import {
  ApplicationRef,
  EnvironmentInjector,
  inject,
  provideEnvironmentInitializer,
  provideZonelessChangeDetection,
} from '@angular/core';
import { AppOverlays } from './overlays.ts';
import { moveFocusWithClick } from './press-focus.ts';

let injector: EnvironmentInjector | undefined;

/** The running application, for functions that are called from anywhere. */
export function currentApplication(): ApplicationRef {
  if (!injector) throw new Error('The component bundle has not started.');
  return injector.get(ApplicationRef);
}

/** Providers of every application of the bundle, also that of a test. */
export const applicationProviders = [
  provideZonelessChangeDetection(),
  { provide: OverlayContainer, useClass: AppOverlays },
  provideEnvironmentInitializer(() => void (injector = inject(EnvironmentInjector))),
  provideEnvironmentInitializer(moveFocusWithClick),
];
