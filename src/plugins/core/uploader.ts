import { messageOf } from '../../base/index.ts';
import { DeviceFileUtil, hasNativeShell } from '../../bridges/index.ts';
import { documentServlet, SuiteFailure, tellUpload, uploadNews, type Upload } from '../../contract/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { readServerError } from './errors.ts';
import type { PickedFile } from './picked-file.ts';
import type { DocumentQuestion, Surroundings } from './surroundings.ts';

type Parameters = NonNullable<DocumentQuestion['parameters']>;

/** A file with the parameters of its requests. */
export interface FileWrapper {
  file: PickedFile;
  /** Parameters of the request that carries the file, or the link to a document that the suite has. */
  upload: Parameters;
  /** Parameters of the second request, which makes a document of the file; null when one request is enough. */
  commit: Parameters | null;
}

export interface UploadHandlers {
  start?(file: PickedFile): void;
  /** In percent. */
  progress?(file: PickedFile, percent: number): void;
  /** Called with the server's answer. If it rejects, the file counts as failed. */
  done?(file: PickedFile, answer: string): void | Promise<void>;
  /** Decides whether a file is sent in spite of the server's warning. By default, the user is asked. */
  passes?(warning: string): Promise<boolean>;
}

export interface UploadSummary {
  sent: PickedFile[];
  failed: { file: PickedFile; error: string; cause: unknown }[];
}

/** The name up to its last dot, and what stands behind it; a name without a dot is all type. */
function nameParts(name: string): { userFileName: string; userFileType: string } {
  const dot = name.lastIndexOf('.');
  return { userFileName: name.slice(0, Math.max(0, dot)), userFileType: name.slice(dot + 1) };
}

const hundredths = (part: number) => Math.round(part * 10_000) / 100;

const aboutFile = ({ name, size, fileType }: PickedFile): Partial<Upload> => ({
  name,
  size: (size / 1024 / 1024).toFixed(2),
  type: fileType,
});

/** Sends files to the suite, one after the other. One that fails does not stop those behind it. */
export class FileUploader {
  /** Aborts the file that is being sent. */
  private leaving = new AbortController();
  private isLeft = false;
  private current: FileWrapper | null = null;

  constructor(
    private readonly surroundings: Pick<Surroundings, 'ask'>,
    private readonly handlers: UploadHandlers = {},
  ) {}

  /** Aborts the file that is being sent and those after it. They count as failed. */
  abort(): void {
    this.isLeft = true;
    this.leaving.abort();
  }

  async run(files: FileWrapper[]): Promise<UploadSummary> {
    const summary: UploadSummary = { sent: [], failed: [] };
    const dropped = new Set<string>();
    const stopListening = uploadNews.on('abort', ({ id }) => {
      dropped.add(id);
      if (id === this.current?.file.id) this.leaving.abort();
    });
    files.forEach((wrapper) => this.tell(wrapper, { ...aboutFile(wrapper.file), uploadingAborted: 0, error: '' }));
    for (const wrapper of files) {
      const { file } = wrapper;
      this.current = wrapper;
      if (!this.isLeft) this.leaving = new AbortController();
      if (dropped.has(file.id)) this.leaving.abort();
      try {
        this.handlers.start?.(file);
        const answer = await this.send(wrapper);
        await this.handlers.done?.(file, answer);
        summary.sent.push(file);
        this.tell(wrapper, { completed: 100, uploadSuccessful: 1 });
      } catch (error) {
        const wasAborted = this.leaving.signal.aborted;
        const words = wasAborted ? 'Request aborted by user' : messageOf(error);
        summary.failed.push({ file, error: words, cause: error });
        this.tell(wrapper, wasAborted ? { uploadingAborted: 1 } : { error: words });
      }
    }
    this.current = null;
    stopListening();
    return summary;
  }

  /** Reports the state of a file to the list of all uploads. */
  private tell({ file, upload, commit }: FileWrapper, change: Partial<Upload>): void {
    tellUpload(String(commit?.OBJ_NAME ?? upload.OBJ_NAME ?? 'Files'), { ...change, id: file.id });
  }

  private async send({ file, upload, commit }: FileWrapper): Promise<string> {
    this.leaving.signal.throwIfAborted();
    // The suite has the content of its own documents.
    const answer = await this.passWarnings(() => this.post(upload, file.docId ? undefined : file));
    return commit ? this.passWarnings(() => this.post(commit)) : answer;
  }

  /** Sends a request. The user may ignore a warning; any other error of the server ends the file. */
  private async passWarnings(ask: () => Promise<string>): Promise<string> {
    const answer = await ask().catch((error) => {
      const told = error instanceof SuiteFailure && error.reason === 'errors' && error.answer?.text;
      if (!told) throw error;
      return told;
    });
    const error = readServerError(answer);
    if (!error) return answer;
    const passes = this.handlers.passes ?? ((warning: string) => VeltoAlertBox.getInstance().showConfirm(warning));
    const goesOn = error.type === 'W' && (await passes(error.message));
    if (!goesOn) throw new Error(error.message || 'The server has refused the file.');
    return answer;
  }

  private async post(parameters: Parameters, file?: PickedFile): Promise<string> {
    const { signal } = this.leaving;
    const question = { servlet: documentServlet, quiet: true, signal, method: 'POST' as const, parameters };
    return this.surroundings.ask(file ? { ...question, ...(await this.load(file)) } : question);
  }

  /**
   * Prepares the content of a file. The native shell sends the device's own files itself, without loading them into the
   * page's memory.
   */
  private async load(file: PickedFile): Promise<Pick<DocumentQuestion, 'form' | 'carry' | 'onProgress'>> {
    const onProgress = (part: number) => {
      this.handlers.progress?.(file, hundredths(part));
      if (this.current) this.tell(this.current, { completed: Math.floor(100 * part) });
    };
    const parameters = nameParts(file.name);
    const upload = { fileName: file.name, parameters, signal: this.leaving.signal, onProgress };
    if (file.path && hasNativeShell())
      return { carry: (address) => DeviceFileUtil.uploadFile(file.path, address, upload) };
    const form = new FormData();
    for (const [name, value] of Object.entries(parameters)) form.append(name, value);
    form.append('file', await file.read(), file.name);
    return { form, onProgress };
  }
}
