/*
 * Subscribes to two app events, through which page scripts get `wsapi` and the session code learns
 * of sign-ins and sign-outs.
 */
import { exportToWindow, VeltoGlobal } from '../base/index.ts';
import { beginSession } from './session.ts';
import { forgetPosition } from './position.ts';

export function contribute(): void {
  const { events } = VeltoGlobal.getInstance();
  // Page scripts of the suite open their own sockets by `wsapi`.
  events.on('started', () => {
    // A `wsapi` that already exists is kept, and a failed load is ignored silently.
    if (!('wsapi' in window))
      void import('./push/socket.ts').then(
        ({ wsapi }) => exportToWindow({ wsapi }),
        () => {},
      );
  });
  events.on('sessionChanged', (signedIn) => {
    beginSession(signedIn);
    // A sign-out does not forget the position here; the next sign-in does.
    if (signedIn) forgetPosition();
  });
}
