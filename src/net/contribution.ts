import { VeltoGlobal } from '../base/index.ts';
import { beginSession } from './answers.ts';
import { forgetPosition } from './position.ts';

export function contribute(): void {
  VeltoGlobal.getInstance().events.on('signedIn', (signedIn) => {
    if (!signedIn) return;
    beginSession();
    forgetPosition();
  });
}
