import { startSuite } from '../server/for-tests.ts';
import { VeltoConstants, VeltoGlobal } from '../src/base/index.ts';
import { MenuEntry } from '../src/contract/index.ts';
import { openEditor } from '../src/editors/screen/index.ts';
import { leftOver } from './left-over.ts';
import type { BenchRow } from './row.ts';

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));

async function openAndClose(): Promise<void> {
  const screen = openEditor(MenuEntry.of({ objName: 'sales_order', objType: 'T' }), { keyValues: 'SO-1140:' });
  screen.enter();
  // The order number appears only once the form is built. Closing earlier would measure an editor
  // that never showed its order.
  while (!document.getElementById('Detail1.1.order_no')) await nextFrame();
  screen.close();
}

export const rows: BenchRow[] = [
  {
    name: 'Memory that an editor keeps when it is closed',
    limit: 5,
    unit: 'KB',
    async figure() {
      const suite = startSuite();
      suite.signIn('MAYA');
      Object.assign(VeltoConstants, { userId: 'MAYA', conApplNm: 'SFA', hostUrl: location.origin });
      VeltoGlobal.getInstance().setSignedIn(true);
      return leftOver(async () => {
        await openAndClose();
        suite.requests.length = 0;
        // The stand-in keeps the order that the editor has opened, which would count as memory of the app.
        suite.company.openEditors.clear();
      });
    },
  },
];
