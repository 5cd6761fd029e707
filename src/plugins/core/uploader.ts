import { messageOf } from '../../base/index.ts';
import { DeviceFileUtil, hasNativeShell } from '../../bridges/index.ts';
import { documentServlet, SuiteFailure, updateUpload, uploadNews, type Upload } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { readServerError } from './errors.ts';
import type { PickedFile } from './picked-file.ts';
import type { PluginRequest, Surroundings } from './surroundings.ts';

type Parameters = NonNullable<PluginRequest['parameters']>;

/** A file with the parameters of its requests. */
export interface FileWrapper {
  file: PickedFile;
  /** Parameters of the request that uploads the file, or that links a document that the suite already has. */
  upload: Parameters;
  /** Parameters of the second request, which turns the uploaded file into a document; null if there is none. */
  commit: Parameters | null;
}

export interface UploadHandlers {
  start?(file: PickedFile): void;
  progress?(file: PickedFile, percent: number): void;
  /** Called with the server's answer. If it rejects, the file counts as failed. */
  done?(file: PickedFile, answer: string): void | Promise<void>;
  /** Decides whether a file is sent in spite of the server's warning. By default, the user is asked. */
  confirmWarning?(warning: string): Promise<boolean>;
}

export interface UploadSummary {
  sent: PickedFile[];
  failed: { file: PickedFile; error: string; cause: unknown }[];
}

/** Splits a file name at its last dot. A name without a dot counts as the type. */
function nameParts(name: string): { userFileName: string; userFileType: string } {
  const dot = name.lastIndexOf('.');
  return { userFileName: name.slice(0, Math.max(0, dot)), userFileType: name.slice(dot + 1) };
}

const percentOf = (fraction: number) => Math.round(fraction * 10_000) / 100;

const aboutFile = ({ name, size, fileType }: PickedFile): Partial<Upload> => ({
  name,
  size: (size / 1024 / 1024).toFixed(2),
  type: fileType,
});

/** Sends files to the suite, one after the other. If one fails, the next ones are sent all the same. */
export class FileUploader {
  /** Aborts the file that is being sent. */
  private controller = new AbortController();
  private areAllAborted = false;
  private current: FileWrapper | null = null;

  constructor(
    private readonly surroundings: Pick<Surroundings, 'ask'>,
    private readonly handlers: UploadHandlers = {},
  ) {}

  /** Aborts the file that is being sent and those after it. They count as failed. */
  abort(): void {
    this.areAllAborted = true;
    this.controller.abort();
  }

  async run(files: FileWrapper[]): Promise<UploadSummary> {
    const summary: UploadSummary = { sent: [], failed: [] };
    const abortedIds = new Set<string>();
    const stopListening = uploadNews.on('abort', ({ id }) => {
      abortedIds.add(id);
      if (id === this.current?.file.id) this.controller.abort();
    });
    files.forEach((wrapper) =>
      this.reportState(wrapper, { ...aboutFile(wrapper.file), uploadingAborted: 0, error: '' }),
    );
    for (const wrapper of files) {
      const { file } = wrapper;
      this.current = wrapper;
      if (!this.areAllAborted) this.controller = new AbortController();
      if (abortedIds.has(file.id)) this.controller.abort();
      try {
        this.handlers.start?.(file);
        const answer = await this.send(wrapper);
        await this.handlers.done?.(file, answer);
        summary.sent.push(file);
        this.reportState(wrapper, { completed: 100, uploadSuccessful: 1 });
      } catch (error) {
        const wasAborted = this.controller.signal.aborted;
        const message = wasAborted ? 'Request aborted by user' : messageOf(error);
        summary.failed.push({ file, error: message, cause: error });
        this.reportState(wrapper, wasAborted ? { uploadingAborted: 1 } : { error: message });
      }
    }
    this.current = null;
    stopListening();
    return summary;
  }

  /** Reports the state of a file to the list of all uploads. */
  private reportState({ file, upload, commit }: FileWrapper, change: Partial<Upload>): void {
    updateUpload(String(commit?.OBJ_NAME ?? upload.OBJ_NAME ?? 'Files'), { ...change, id: file.id });
  }

  private async send({ file, upload, commit }: FileWrapper): Promise<string> {
    this.controller.signal.throwIfAborted();
    // A document that the suite already has needs no content.
    const answer = await this.checkedAnswer(this.post(upload, file.docId ? undefined : file), true);
    return commit ? this.checkedAnswer(this.post(commit), false) : answer;
  }

  /**
   * Waits for an answer and returns it. If it is a warning about the file, and the request `mayAsk`, the user decides
   * whether the upload goes on. Throws for any other error of the server.
   */
  private async checkedAnswer(request: Promise<string>, mayAsk: boolean): Promise<string> {
    const answer = await request.catch((error) => {
      const errorText = error instanceof SuiteFailure && error.reason === 'errors' && error.answer?.text;
      if (!errorText) throw error;
      return errorText;
    });
    const error = readServerError(answer);
    if (!error) return answer;
    const confirm =
      this.handlers.confirmWarning ?? ((warning: string) => VeltoAlertBox.getInstance().showConfirm(warning));
    const isAccepted = mayAsk && error.type === 'W' && (await confirm(error.message));
    if (!isAccepted) throw new Error(error.message || 'The server has refused the file.');
    return answer;
  }

  private async post(parameters: Parameters, file?: PickedFile): Promise<string> {
    const { signal } = this.controller;
    const request = { servlet: documentServlet, quiet: true, signal, method: 'POST' as const, parameters };
    return this.surroundings.ask(file ? { ...request, ...(await this.prepareContent(file)) } : request);
  }

  /**
   * Prepares the content of a file. The native shell sends the device's own files itself, without loading them into the
   * page's memory.
   */
  private async prepareContent(file: PickedFile): Promise<Pick<PluginRequest, 'form' | 'sendBy' | 'onProgress'>> {
    const onProgress = (fraction: number) => {
      this.handlers.progress?.(file, percentOf(fraction));
      if (this.current) this.reportState(this.current, { completed: Math.floor(100 * fraction) });
    };
    const parameters = nameParts(file.name);
    if (file.path && hasNativeShell()) {
      const upload = { fileName: file.name, parameters };
      return {
        sendBy: (address, transfer) => DeviceFileUtil.uploadFile(file.path, address, { ...upload, ...transfer }),
        onProgress,
      };
    }
    const form = new FormData();
    for (const [name, value] of Object.entries(parameters)) form.append(name, value);
    form.append('file', await file.read(), file.name);
    return { form, onProgress };
  }
}
