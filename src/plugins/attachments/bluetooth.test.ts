/*
 * Plays through a Bluetooth transfer in one test, with the native shell's `exec` replaced by a
 * spy.
 */
import { expect, test, vi } from 'vitest';
import { startSession } from '../../../test/session.ts';
import { nativeShell } from '../../bridges/index.ts';
import { connectBLEDevice, installBLEReconnect } from './bluetooth.ts';

// The order of steps matters. The first `reconnect` runs before a document and its sender are
// kept, so it must not reach the shell. The answer "openfile" then shows that only the exact
// spelling "OpenFile" opens the document here.
test('a document goes to the connected device without a password, and once more when the shell asks', async () => {
  startSession();
  const exec = vi.spyOn(nativeShell, 'exec').mockResolvedValue('openfile');
  const show = vi.fn();
  const film = { id: 'D5', name: 'bay.mp4', fileType: 'mp4' };
  installBLEReconnect();
  const { btle } = window as unknown as { btle: { reconnect(): Promise<void> } };
  await btle.reconnect();
  expect(exec).not.toHaveBeenCalled();
  await connectBLEDevice(film, { userId: () => 'MAYA', addressOf: ({ id }) => `https://suite/${id}`, show });
  expect(exec.mock.lastCall).toEqual(['VideoPlayer', 'connect', ['D5', 'MAYA', '', 'bay.mp4', 'https://suite/D5']]);
  await btle.reconnect();
  expect(show).not.toHaveBeenCalled();
  exec.mockResolvedValue('OpenFile');
  await btle.reconnect();
  expect(show).toHaveBeenCalledExactlyOnceWith(film);
});
