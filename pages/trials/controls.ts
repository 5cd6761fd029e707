/*
 * Puts the ControlsTrial component into a page of its own. Device, contributions, page functions
 * and theme are set up first, then the bundle starts, and its Angular application lends the
 * injector with which the component is created.
 */
import { createComponent, type ApplicationRef } from '@angular/core';
import { exportToWindow, VeltoConstants } from '../../src/base/index.ts';
import { startBundle } from '../../src/bridges/bundle/loader.ts';
import { h } from '../../src/kit/index.ts';
import { contribute } from '../../src/kit/contribution.ts';
import { deviceClassOf, setDeviceDetails } from '../../src/app/device.ts';
import { pageFunctions } from '../../src/reports/component-dashboard/page-glue/index.ts';
import { chooseTheme } from '../../src/styles/index.ts';
import { signIn } from './sign-in.ts';

// Controls of the component bundle, also those that no screen uses yet.
await signIn();
Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA' });
const deviceClass = deviceClassOf(navigator);
setDeviceDetails(deviceClass === 'Other' ? 'browser' : 'Android', deviceClass, '14');
contribute();
// Puts the page functions on window before the bundle starts.
exportToWindow(pageFunctions);
await chooseTheme(deviceClass);

const application = (await startBundle()).componentPluginHost.pluginMI as ApplicationRef;
const { ControlsTrial } = await import('../../src/components/kit/controls-trial.ts');
const hostElement = document.body.appendChild(h('div'));
const page = createComponent(ControlsTrial, { hostElement, environmentInjector: application.injector });
// createComponent alone leaves the view outside change detection; attached, it is refreshed with
// the application.
application.attachView(page.hostView);
