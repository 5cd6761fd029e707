/*
 * Checks which addresses get a sandboxed frame, and that the sandbox withholds navigation of the
 * whole window.
 */
import { expect, test } from 'vitest';
import { VeltoConstants } from '../base/index.ts';
import { createPageFrame } from './page-frame.ts';

// Null means that the frame has no `sandbox` attribute. The suite's own host still gets one over
// http.
test.each([
  ['https://suite.example/tarvex/stock.html', null],
  ['https://elsewhere.example/stock.html', expect.not.stringContaining('top-navigation')],
  ['http://suite.example/tarvex/stock.html', expect.any(String)],
])('only a page of the suite may leave its frame: %s', (address, rights) => {
  VeltoConstants.loginHostUrl = 'https://suite.example';
  const frame = createPageFrame(address, { title: 'Stock', class: '' });
  expect(frame.getAttribute('sandbox')).toEqual(rights);
});
