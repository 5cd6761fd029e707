import { VeltoConstants } from '../src/base/index.ts';
import { VeltoRequestBuilder } from '../src/net/index.ts';
import type { BenchRow } from './row.ts';

const path = '/tarvex/WelcomeMsgServlet?action=WELCOMEMSG';
const count = 200;

async function inTurn(request: () => Promise<unknown>): Promise<void> {
  for (let sent = 0; sent < count; sent++) await request();
}

export const rows: BenchRow[] = [
  {
    name: `${count} small requests through the request road`,
    limit: 1.3,
    prepare: () => (VeltoConstants.hostUrl = location.origin),
    ours: () => inTurn(() => new VeltoRequestBuilder('GET', path).sendDataRequest('')),
    baseline: () => inTurn(async () => (await fetch(path)).text()),
  },
];
