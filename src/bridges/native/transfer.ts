import { SuiteFailure, type Answer } from '../../contract/index.ts';
import { callBridge } from './bridge.ts';

/** Options of a transfer by the device itself, which can send files that are too large for the page. */
interface TransferOptions {
  signal?: AbortSignal;
  /** Called with the part that has been transferred, from 0 to 1. */
  onProgress?: (fraction: number) => void;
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

/** Details of a failed transfer. An answer with an error status counts as a failure, too. */
interface TransferError {
  code?: number;
  http_status?: number;
  /** The server's answer. */
  body?: string | null;
}

/** Returns the message to the user for a failed transfer. */
export function transferErrorText(error: unknown): string {
  const { code = 0, http_status: status } = (error ?? {}) as TransferError;
  if (status && status !== 200) return `The server has not answered (status ${status}).`;
  return failures[code] ?? `The file could not be transferred. ERROR_CODE : ${code}`;
}

const [connectionLost, aborted] = [3, 4];

/** Returns the failure of a transfer in the form that the app's own requests use. */
function failureOf(error: unknown): Error {
  const { code } = (error ?? {}) as TransferError;
  if (code === aborted) return new SuiteFailure('network');
  const words = transferErrorText(error);
  return code === connectionLost ? new SuiteFailure('network', { words }) : new Error(words, { cause: error });
}

let transferCount = 0;

/**
 * Runs a transfer on the device. The service answers several times: with the progress, and at last with the outcome.
 */
function transfer<T>(
  action: string,
  argsOf: (id: number) => unknown[],
  { signal, onProgress }: TransferOptions,
): Promise<T> {
  const id = ++transferCount;
  return new Promise((resolve, reject) => {
    const onAnswer = (value: unknown) => {
      const { lengthComputable, loaded = 0, total = 0 } = (value ?? {}) as Progress;
      if (lengthComputable === undefined) resolve(value as T);
      else if (lengthComputable && total) onProgress?.(loaded / total);
    };
    const fail = (error: unknown) => reject(error as Error);
    signal?.throwIfAborted();
    signal?.addEventListener('abort', () => callBridge(null, null, 'FileTransfer', 'abort', [id]));
    callBridge(onAnswer, fail, 'FileTransfer', action, argsOf(id));
  });
}

export interface DeviceUpload extends TransferOptions {
  /** Name under which the server gets the file. */
  fileName: string;
  /** Further fields of the request. */
  parameters: Record<string, string>;
}

/**
 * Sends a file by its address on the device. Returns the server's answer, also one with an error status. If the network
 * was lost, the promise is rejected with a `SuiteFailure`.
 */
export async function uploadFromDevice(
  fileUrl: string,
  serverUrl: string,
  { fileName, parameters, ...options }: DeviceUpload,
): Promise<Answer> {
  const [isTrusting, inChunks, headers] = [false, false, null];
  try {
    const { responseCode, response } = await transfer<{ responseCode?: number; response?: string }>(
      'upload',
      (id) => [fileUrl, serverUrl, 'file', fileName, '', parameters, isTrusting, inChunks, headers, id, 'POST'],
      options,
    );
    return { status: responseCode ?? 200, text: response ?? '' };
  } catch (error) {
    const { http_status: status = 0, body } = (error ?? {}) as TransferError;
    if (status && status !== 200) return { status, text: body ?? '' };
    throw failureOf(error);
  }
}
