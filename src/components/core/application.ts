import { OverlayContainer } from '@angular/cdk/overlay';
import {
  ApplicationRef,
  EnvironmentInjector,
  ErrorHandler,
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

let isDrawingSoon = false;

/**
 * Draws what has changed before the browser paints. By itself the framework waits for a timer, and the browser would
 * paint a screen between the steps in which it opens.
 */
export function drawBeforePaint(): void {
  if (isDrawingSoon) return;
  isDrawingSoon = true;
  queueMicrotask(() => {
    isDrawingSoon = false;
    const application = currentApplication();
    if (application.destroyed) return;
    try {
      application.tick();
    } catch (error) {
      application.injector.get(ErrorHandler).handleError(error);
    }
  });
}

/** Providers of every application of the bundle, also that of a test. */
export const applicationProviders = [
  provideZonelessChangeDetection(),
  { provide: OverlayContainer, useClass: AppOverlays },
  provideEnvironmentInitializer(() => void (injector = inject(EnvironmentInjector))),
  provideEnvironmentInitializer(moveFocusWithClick),
];
