import { answerInBrowser } from '../../src/bridges/native/stand-in/index.ts';

type Callback = ((value: unknown) => void) | null | undefined;

/** Error codes of the device's file transfer. */
const [notFound, connectionLost] = [1, 3];

/**
 * Plays the device's own file transfer: it reports progress, and at last the server's answer. An answer with an error
 * status is a failure, whose code says that something was not found.
 */
export async function uploadAsDevice(success: Callback, error: Callback, args: unknown[]): Promise<void> {
  const [source, target, key, fileName, , parameters] = args as [string, string, string, string, string, object];
  const fail = (code: number, status: number | null = null, body: string | null = null) =>
    error?.({ code, source, target, http_status: status, body, exception: null });
  const content = (await answerInBrowser('DeviceFiles', 'read', [source])) as ArrayBuffer | null;
  if (!content) return fail(notFound);
  const form = new FormData();
  for (const [name, value] of Object.entries(parameters)) form.append(name, String(value));
  form.append(key, new Blob([content]), fileName);
  const total = content.byteLength;
  success?.({ lengthComputable: true, loaded: total / 2, total });
  try {
    const answer = await fetch(target, { method: 'POST', body: form });
    const response = await answer.text();
    if (answer.status >= 400) fail(notFound, answer.status, response);
    else success?.({ bytesSent: total, responseCode: answer.status, response });
  } catch {
    fail(connectionLost);
  }
}
