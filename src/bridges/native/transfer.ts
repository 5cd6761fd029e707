import { callBridge } from './bridge.ts';

/** The device's own transfer carries files that are too large for the page. */
interface TransferOptions {
  signal?: AbortSignal;
  /** Hears which part has gone, from 0 to 1. */
  onProgress?: (part: number) => void;
}

interface Progress {
  lengthComputable?: boolean;
  loaded?: number;
  total?: number;
}

const failures: Record<number, string> = {
  1: 'The file is not on the device any more.',
  2: 'The address of the server cannot be used.',
  3: 'The connection was lost.',
  4: 'Request aborted by user',
};

/** What a failed transfer tells: a code, and the answer where the server has refused the file. */
export function transferErrorText(error: unknown): string {
  const { code = 0, http_status: status } = (error ?? {}) as { code?: number; http_status?: number };
  if (status && status !== 200) return `The server has not answered (status ${status}).`;
  return failures[code] ?? `The file could not be transferred. ERROR_CODE : ${code}`;
}

let transfers = 0;

/** Its service answers several times: with the progress, and at last with what became of the file. */
function transfer<T>(
  action: string,
  argsOf: (id: number) => unknown[],
  { signal, onProgress }: TransferOptions,
): Promise<T> {
  const id = ++transfers;
  return new Promise((resolve, reject) => {
    const answer = (told: unknown) => {
      const { lengthComputable, loaded = 0, total = 0 } = (told ?? {}) as Progress;
      if (lengthComputable === undefined) resolve(told as T);
      else if (lengthComputable && total) onProgress?.(loaded / total);
    };
    const fail = (error: unknown) => reject(new Error(transferErrorText(error), { cause: error }));
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => callBridge(null, null, 'FileTransfer', 'abort', [id]));
    callBridge(answer, fail, 'FileTransfer', action, argsOf(id));
  });
}

export interface DeviceUpload extends TransferOptions {
  /** Name under which the server gets the file. */
  fileName: string;
  /** Fields that go along. */
  parameters: Record<string, string>;
}

/** Sends a file by its address on the device; gives the server's answer. */
export async function uploadFromDevice(
  fileUrl: string,
  serverUrl: string,
  { fileName, parameters, ...options }: DeviceUpload,
): Promise<{ status: number; text: string }> {
  const [isTrusting, inChunks, headers] = [false, false, null];
  const { responseCode, response } = await transfer<{ responseCode?: number; response?: string }>(
    'upload',
    (id) => [fileUrl, serverUrl, 'file', fileName, '', parameters, isTrusting, inChunks, headers, id, 'POST'],
    options,
  );
  return { status: responseCode ?? 200, text: response ?? '' };
}
