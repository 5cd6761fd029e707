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

/** Data that is sent with a file. */
export interface FileDetails {
  docType: string;
  description: string;
  /** JSON text of the document type's own fields. */
  metadata: string;
  /** Last day on which the document holds, in the display format; empty for none. */
  expiresOn: string;
  mayDownload: boolean;
}

/** The user's entries for a document that he adds. */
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
  /** The default is GET, or POST for a form. */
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
  /** Reports the server's id for a document that waited on this device. */
  readonly events: Events<{ sent: { localId: string; docId: string } }>;
  /**
   * Keeps a file until the server has it, and gives its id. It is safe when this has resolved. A file with the empty
   * transaction goes to the server by itself.
   */
  add(file: PickedFile, place: RecordPlace, details: FileDetails, transaction: string): Promise<string>;
  list(place: RecordPlace): Promise<DocumentEntry[]>;
  change(localId: string, details: Partial<FileDetails>): Promise<void>;
  /** Removes a file. False when it is no longer on the device, because another page has sent it. */
  remove(localId: string): Promise<boolean>;
}

/** Documents on the device. */
export interface DocumentStore {
  /** Lists and document types as the server has told them last. */
  notes: Notes;
  /** The file of a document that waits, or of which the device has a copy; null without one. */
  read(docId: string): Promise<Blob | null>;
  /** Path of a document's file; null when it is not on the device. */
  findPath(docId: string): Promise<string | null>;
  /** Keeps a copy of a document that the user sees. Without room for it the document is shown all the same. */
  keepCopy(docId: string, fileName: string, content: Blob): Promise<void>;
  /** Missing when files can only be sent at once. */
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

/** Inputs for the user's entries about one document. Every change is written to the details at once. */
export interface DetailForm extends Widget {
  readonly isEmpty: boolean;
  /** Shows values that were changed elsewhere, for instance by the server. */
  refresh(): void;
  /**
   * Waits until typed names that were not picked are replaced by their records. Resolves to false when a text matches
   * none; its field shows the error.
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

/** Parts of a popup's header. The buttons also work in the native shell's header. */
export interface HeaderParts {
  left: HTMLElement;
  title: string;
  right: HTMLElement;
}

/**
 * Functions that a plugin needs from the page around it. Each plugin has its own set, made from its options, because
 * server and user may differ.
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
  /** Position of the device; null when it is unknown or must not be sent. */
  position(): Promise<{ latitude: number; longitude: number } | null>;
  store: DocumentStore;
  /** Loads the style sheets of the document screens, and the code that `createDetailForm` needs. */
  prepare(): Promise<void>;
  createDetailForm(details: Details, settings: DetailSettings): DetailForm;
  /** Another tool for cutting pictures than the plugins' own; null where the page has none. */
  openCropper?(place: HTMLElement, picture: HTMLImageElement): CropTool | null;
  /**
   * Calls `take` for each file that another device of the user has sent, and gives a function that stops this. Missing
   * when the page has no connection to the suite for it.
   */
  listenToPhone?(take: (text: string) => void): () => void;
  /** Whether an archive's pages lie under its id alone, else under its id and name. */
  readonly isUnpackedById?: boolean;
  /**
   * Shows a popup's header in the native shell's bar; null gives the bar back. False when there is no such bar, and the
   * popup draws its own header.
   */
  lendHeaderBar(parts: HeaderParts | null): boolean;
}

let create: ((options: PluginOptions) => Surroundings) | undefined;

/**
 * Registers the function that creates the surroundings of the plugins. The app or module that hosts the plugins calls
 * this once.
 */
export function hostPlugins(createSurroundings: (options: PluginOptions) => Surroundings): void {
  create = createSurroundings;
}

export function surroundingsOf(options: PluginOptions): Surroundings {
  if (!create) throw new Error('Nobody has told the plugins where they are.');
  return create(options);
}
