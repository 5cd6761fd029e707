import type { Events } from '../../base/index.ts';
import type { Answer, DocumentEntry, DocumentType, FileRestrictions } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';
import type { ContentType } from './content-types.ts';
import type { PluginOptions } from './options.ts';
import type { PickedFile } from './picked-file.ts';

/** Identifies the record of the suite to which documents belong. */
export interface RecordIds {
  objName: string;
  refSeries: string;
  refId: string;
}

/** Details of a document in the form in which they are sent with its file. */
export interface SentDetails {
  docType: string;
  description: string;
  /** JSON text of the document type's own fields. */
  metadata: string;
  /** Last day on which the document is valid, in the display format; empty for no limit. */
  expiresOn: string;
  mayDownload: boolean;
  /** The option `DOC_LINK_OPT` of the page that the document was added on. */
  linkOption?: string;
}

/** Details of a document as the user enters them. */
export interface EnteredDetails extends Pick<SentDetails, 'description' | 'expiresOn' | 'mayDownload'> {
  /** Values of the document type's own fields, by name. */
  fields: Record<string, string>;
}

/** A request of a plugin to the suite. The app passes it to `askSuite`, so its fields are those of `SuiteQuestion`. */
export interface PluginRequest {
  /** Path below the suite's folder. */
  servlet: string;
  /** Values as they are: each is encoded once, where the request is written. */
  parameters?: Record<string, string | number | boolean | null | undefined>;
  /** The default is GET, or POST for a form. */
  method?: 'GET' | 'POST';
  /** A form with the file to upload. The parameters are then part of the address. */
  form?: FormData;
  /** Called with the fraction of the form that has been sent, from 0 to 1. */
  onProgress?: (fraction: number) => void;
  /** Sends the request instead of the page. By this, the device sends large files. */
  sendBy?: (address: string, transfer: Pick<PluginRequest, 'signal' | 'onProgress'>) => Promise<Answer>;
  /** The request shows no busy indicator and no message. Only the caller learns of a failure. */
  quiet?: boolean;
  signal?: AbortSignal;
}

/** Texts that are stored on the device by name, for use without a network. */
export interface StoredTexts {
  find(name: string): Promise<string | null>;
  save(name: string, text: string): Promise<void>;
  remove(name: string): Promise<void>;
}

/** Files that are saved on the device and not sent yet. Their ids begin with "#". */
export interface WaitingFiles {
  /** Reports that a waiting file was sent, with the id that the server has given it. */
  readonly events: Events<{ sent: { localId: string; docId: string } }>;
  /**
   * Stores a file until the server has it, and returns its id. Once this resolves, the file is on the device. A file
   * with the empty `transaction` is sent with the next sync, any other one after its transaction.
   */
  add(file: PickedFile, record: RecordIds, details: SentDetails, transaction: string): Promise<string>;
  list(record: RecordIds): Promise<DocumentEntry[]>;
  change(localId: string, details: Partial<SentDetails>): Promise<void>;
  /** Removes a file. False when it is no longer on the device, because another page has sent it. */
  remove(localId: string): Promise<boolean>;
}

/** The documents, and the texts about them, that are stored on the device. */
export interface DocumentStore {
  /** The server's last lists of documents and document types, and thumbnails. */
  texts: StoredTexts;
  /** Reads a waiting file or the copy of a document; null if the device has neither. */
  read(docId: string): Promise<Blob | null>;
  /** Finds the path of a document's file; null if it is not on the device. */
  findPath(docId: string): Promise<string | null>;
  /** Stores a copy of a document that the user views. Does not reject when the device is full. */
  saveCopy(docId: string, fileName: string, content: Blob): Promise<void>;
  /** Missing where files cannot wait, so that each must be sent at once. */
  waiting?: WaitingFiles;
  /** Whether copies of all kinds of documents are stored. Otherwise the device has copies of pictures only. */
  readonly keepsAllKinds?: boolean;
}

export interface DetailFormSettings {
  /** Id of the document or file. It is part of the inputs' ids, because a page may show several forms. */
  id: string;
  objName: string;
  type: DocumentType | undefined;
  restrictions: FileRestrictions;
  /** Whether the form has an input for the description. */
  hasDescription: boolean;
  readOnly?: boolean;
}

/** Form for the details of one document. Each change is written to its `EnteredDetails` at once. */
export interface DetailForm extends Widget {
  readonly isEmpty: boolean;
  /** Shows values that were changed elsewhere, for instance by the server. */
  refresh(): void;
  /**
   * Replaces typed names by the records that they name. Resolves to false when a name matches no record; its field then
   * shows the error.
   */
  resolveNames?(): Promise<boolean>;
}

/** Tool by which the user chooses the part of a picture to keep. */
export interface CropTool {
  /** Positive steps make the picture larger. */
  zoom(step: number): void;
  /** A finger either moves the picture or draws another part to keep. */
  setMoving(isMoving: boolean): void;
  reset(): void;
  /** The chosen part, as sharp as the picture itself. */
  cut(): Promise<HTMLCanvasElement>;
  dispose(): void;
}

/** Parts of a popup's header. The buttons also work in the native shell's bar. */
export interface HeaderParts {
  left: HTMLElement;
  title: string;
  right: HTMLElement;
}

/**
 * Functions that a plugin needs from the page around it. In the app, all plugins share one set. On other pages each has
 * its own, made from its options, because server and user may differ.
 */
export interface Surroundings {
  /** Asks the suite and returns the text of its answer. Throws a `SuiteFailure` if no usable answer comes. */
  ask(request: PluginRequest): Promise<string>;
  askFile(request: PluginRequest): Promise<Blob>;
  /** Address of a picture or a page of the suite. */
  addressOf(servlet: string, parameters?: PluginRequest['parameters']): string;
  /** Shows an error to the user, unless he has seen it already. */
  showError(error: unknown): void;
  isOffline(): boolean;
  /** Id of the signed-in user. */
  userId(): string;
  /** Position of the device; null when it is unknown or must not be sent. */
  position(): Promise<{ latitude: number; longitude: number; altitude?: string } | null>;
  store: DocumentStore;
  /** Loads the style sheets of the document screens, and the code that `createDetailForm` needs. */
  prepare(): Promise<void>;
  createDetailForm(details: EnteredDetails, settings: DetailFormSettings): DetailForm;
  /** Opens the page's own tool for cutting pictures. Where it is missing or returns null, the plugins use theirs. */
  openCropper?(container: HTMLElement, picture: HTMLImageElement): CropTool | null;
  /**
   * Calls `onDocument` for each document that another device of the user has sent, and returns a function that stops
   * this. The text is the document's XML, followed by "~NAME~TYPE". Missing where the page gets no such messages.
   */
  listenToPhone?(onDocument: (text: string) => void): () => void;
  /** Whether the plugins run on a page outside the app. */
  readonly isOutsideApp?: boolean;
  /** Missing in the app, whose popup shows all documents that it can. */
  readonly viewerRules?: ViewerRules;
  /**
   * Whether the server unpacks an archive of web pages to extractedFiles/ID. Otherwise it uses extractedFiles/ID/NAME.
   */
  readonly isUnpackedById?: boolean;
  /**
   * Shows a popup's header in the native shell's bar; null ends this. Returns false if there is no such bar, so that
   * the popup must draw its own header.
   */
  showInShellBar(parts: HeaderParts | null): boolean;
}

/** Rules of a page whose viewer differs from the app's. */
export interface ViewerRules {
  /** Whether a popup closes by a cross. "Back" then only leads to the popup's previous page. */
  hasCross: boolean;
  /** Whether popups open small, so that a page can place them beside its own content. The user can enlarge them. */
  opensSmall: boolean;
  /** Whether swipes lead from picture to picture only. Other documents are then shown alone. */
  swipesPicturesOnly: boolean;
  /** Content types that open in viewers of the device. The popup shows only the names of such documents. */
  onDevice: readonly ContentType[];
  /** Ids of elements that are hidden in the server's page for an office file. */
  hiddenInFrames: readonly string[];
}

let createSurroundings: ((options: PluginOptions) => Surroundings) | undefined;

/**
 * Registers the function that creates the surroundings of the plugins. The app or module that hosts the plugins calls
 * this once.
 */
export function hostPlugins(create: (options: PluginOptions) => Surroundings): void {
  createSurroundings = create;
}

export function surroundingsOf(options: PluginOptions): Surroundings {
  if (!createSurroundings) throw new Error('hostPlugins has not been called.');
  return createSurroundings(options);
}
