import type { Events } from '../../base/index.ts';
import type { Answer, DocumentEntry, DocumentType, FileRestrictions } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';
import type { PluginOptions } from './options.ts';
import type { PickedFile } from './picked-file.ts';

/** Names a record of the suite, as the place where its documents are kept. */
export interface RecordPlace {
  objName: string;
  refSeries: string;
  refId: string;
}

/** What travels with a file. */
export interface FileDetails {
  docType: string;
  description: string;
  /** JSON text of the document type's own fields. */
  metadata: string;
  /** Last day on which the document holds, in the display format; empty for none. */
  expiresOn: string;
  mayDownload: boolean;
}

/** What a user says about a document while he adds it. */
export interface Details extends Pick<FileDetails, 'description' | 'expiresOn' | 'mayDownload'> {
  /** Values of the document type's own fields, by name. */
  fields: Record<string, string>;
}

/** A request of a plugin. */
export interface DocumentQuestion {
  /** Path below the suite's folder. */
  servlet: string;
  /** Values as they are: each is encoded once, where the request is written. */
  parameters?: Record<string, string | number | boolean | null | undefined>;
  /** GET where nothing is said and no form goes along. */
  method?: 'GET' | 'POST';
  /** A file on its way to the suite. The parameters travel in the address then. */
  form?: FormData;
  /** Hears which part of the form has been sent, from 0 to 1. */
  onProgress?: (part: number) => void;
  /** Takes the request to the suite in another way than the page's own; the parameters travel in the address. */
  carry?: (address: string) => Promise<Answer>;
  /** The caller tells the user what went wrong. */
  quiet?: boolean;
  signal?: AbortSignal;
}

/** Texts that the device keeps by name, so that they are there without a network. */
export interface Notes {
  find(name: string): Promise<string | null>;
  keep(name: string, text: string): Promise<void>;
  drop(name: string): Promise<void>;
}

/** Files that wait on the device for the server. Their ids begin with "#". */
export interface WaitingFiles {
  /** Tells under which id the server has a document that waited here. */
  readonly events: Events<{ sent: { localId: string; docId: string } }>;
  /**
   * Keeps a file until the server has it, and gives its id. It is safe when this has resolved. A file with the empty
   * transaction goes to the server by itself.
   */
  add(file: PickedFile, place: RecordPlace, details: FileDetails, transaction: string): Promise<string>;
  list(place: RecordPlace): Promise<DocumentEntry[]>;
  change(localId: string, details: Partial<FileDetails>): Promise<void>;
  /** False when it is no longer here: another page has sent it. */
  remove(localId: string): Promise<boolean>;
}

/** Documents on the device. */
export interface DocumentStore {
  /** Lists and document types as the server has told them last. */
  notes: Notes;
  /** The file of a document that waits, or of which the device has a copy; null without one. */
  read(docId: string): Promise<Blob | null>;
  /** Where that file lies; null where the device does not have it. */
  findPath(docId: string): Promise<string | null>;
  /** Keeps a copy of a document that the user sees. Without room for it the document is shown all the same. */
  keepCopy(docId: string, fileName: string, content: Blob): Promise<void>;
  /** Missing where files can only go to the server at once. */
  waiting?: WaitingFiles;
  /** Whether copies of all kinds stay, so that each document that was opened is there without a network. */
  readonly keepsAll?: boolean;
}

export interface DetailSettings {
  /** Tells the inputs of several documents apart. */
  id: string;
  objName: string;
  type: DocumentType | undefined;
  restrictions: FileRestrictions;
  /** Whether the host wants descriptions. */
  isDescribed: boolean;
  readOnly?: boolean;
}

/** Inputs for what a user says about one document. Every change is in the details at once. */
export interface DetailForm extends Widget {
  readonly isEmpty: boolean;
  /** Shows what has come from elsewhere, as from the server. */
  refresh(): void;
  /**
   * Resolves when names that were typed, and not picked, have become their records. False where a text is no value: its
   * field says so.
   */
  settle?(): Promise<boolean>;
}

/** Cuts a picture, which fills a place of the page. */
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

/** What a header shows. The buttons work wherever it stands. */
export interface HeaderParts {
  left: HTMLElement;
  title: string;
  right: HTMLElement;
}

/**
 * What a plugin needs of the page around it. Each plugin has its own, made of its options: the server and the user may
 * differ from one to the next.
 */
export interface Surroundings {
  /** Gives the suite's answer; throws a `SuiteFailure` where there is none that can be used. */
  ask(question: DocumentQuestion): Promise<string>;
  askFile(question: DocumentQuestion): Promise<Blob>;
  /** Address of a picture or a page of the suite. */
  addressOf(servlet: string, parameters?: DocumentQuestion['parameters']): string;
  /** Tells the user what went wrong, unless he knows. */
  tell(error: unknown): void;
  isOffline(): boolean;
  /** Id of the signed-in user. */
  userId(): string;
  /** Where the device is; null where that is unknown, or must not be told. */
  position(): Promise<{ latitude: number; longitude: number } | null>;
  store: DocumentStore;
  /** Resolves when the sheets of the document screens are there, and what `createDetailForm` needs. */
  prepare(): Promise<void>;
  createDetailForm(details: Details, settings: DetailSettings): DetailForm;
  /** Another tool for cutting pictures than the plugins' own; null where the page has none. */
  openCropper?(place: HTMLElement, picture: HTMLImageElement): CropTool | null;
  /**
   * Hears of files that another device of the user has sent, until the function that it gives is called. Missing where
   * the page has no line to the suite.
   */
  listenToPhone?(take: (text: string) => void): () => void;
  /** Whether an archive's pages lie under its id alone, else under its id and name. */
  readonly isUnpackedById?: boolean;
  /**
   * Has the native shell draw a popup's header in its own bar, until null gives that back. False where it has none, and
   * the popup draws it.
   */
  lendHeaderBar(parts: HeaderParts | null): boolean;
}

let create: ((options: PluginOptions) => Surroundings) | undefined;

/** The body that hosts the plugins says once how their surroundings are made. */
export function hostPlugins(createSurroundings: (options: PluginOptions) => Surroundings): void {
  create = createSurroundings;
}

export function surroundingsOf(options: PluginOptions): Surroundings {
  if (!create) throw new Error('Nobody has told the plugins where they are.');
  return create(options);
}
