/*
 * Compares 200 requests through `askSuite` with as many plain `fetch` calls for the same question.
 * `inTurn` awaits each request before it sends the next, so the ratio shows the added cost per
 * request, not the behaviour under parallel load.
 */
import { VeltoConstants } from '../src/base/index.ts';
import { askSuite } from '../src/net/index.ts';
import type { BenchRow } from './row.ts';

const question = { servlet: 'WelcomeMsgServlet', parameters: { action: 'WELCOMEMSG' } };
const path = '/tarvex/WelcomeMsgServlet?action=WELCOMEMSG';
const count = 200;

async function inTurn(request: () => Promise<unknown>): Promise<void> {
  for (let sent = 0; sent < count; sent++) await request();
}

export const rows: BenchRow[] = [
  {
    name: `${count} small requests through askSuite`,
    limit: 1.3,
    prepare: () => (VeltoConstants.hostUrl = location.origin),
    ours: () => inTurn(() => askSuite(question)),
    baseline: () => inTurn(async () => (await fetch(path)).text()),
  },
];
