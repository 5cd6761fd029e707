import type { Widget } from '../../kit/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import type { PluginOptions } from './options.ts';

/** Which of a plugin's screens was built last. */
export const pluginScreens = ['ADD', 'EDIT', 'VIEW'] as const;
export type VeltoPluginUI = (typeof pluginScreens)[number];

export const actions = ['ADD', 'REPLACE', 'DELETE', 'NONE'] as const;
export type Action = (typeof actions)[number];

/** A change of one document. */
export interface DoneEvent {
  action: Action;
  docId: string;
  /** Document that a replace has put aside; empty otherwise. */
  previousId: string;
  docType: string;
  fileName: string;
  /** Extension of the name. */
  fileType: string;
  /** A picture as a data address; null for other files. */
  fileUrl: string | null;
  /** The server's data about the document; null after a delete. */
  document: DocumentEntry | null;
  /** What the assistant's camera has seen in the picture; missing for other files. */
  seen?: string;
}

/** Hears of each file that has been added, replaced or deleted. */
export interface DoneHandler {
  onDone(event: DoneEvent): void;
  /** The user has left a document that he opened. `since` is when, in milliseconds since 1970. */
  onViewed?(document: DocumentEntry, since: number): void;
}

export const handlerTypes = ['DONE_HANDLER', 'FILE_ATTACH_HANDLER'] as const;
export type HandlerType = (typeof handlerTypes)[number];
/** A page script's function: it gets one object of texts. */
export type PageHandler = (news: Record<string, string | null>) => void;

/** One document that a content plugin is opened with. */
export interface PluginData {
  fileUrl?: string;
  fileName?: string;
  /** Extension of the name. */
  fileExt?: string;
  /** "I" a picture, "O" any other document. */
  fileType?: string;
  /** Begins with "#" as long as only the device has the document. */
  docId?: string;
  docType?: string;
  docMetaData?: string;
  /** With any value, the document opens in an app of the device. */
  COIN?: string;
}

/**
 * A part of a page that serves one record: attachments, documents, comments, sharing. Its host calls `init`, then asks
 * for one of the screens and places it, listens, and disposes it.
 */
export interface Plugin {
  /** Sets options. Options that were set before stay unless they are given again. */
  init(options: PluginOptions): void;
  /** Screen for a new record. */
  getAddUI(): Widget;
  /** Screen for a saved record. */
  getEditUI(): Widget;
  getViewUI(): Widget;
  /** Lets the plugin work without the server. New files are stored on the device. */
  setOffline(offline: boolean): void;
  /** Sets the handler of a type, in place of the one before. */
  addHandler(handler: DoneHandler | PageHandler, type?: HandlerType): void;
  setPluginData(data: PluginData): void;
  dispose(): void;
}

/** Keeps the handlers of a plugin and calls them. */
export class Handlers {
  private done: DoneHandler | null = null;
  private readonly byType = new Map<HandlerType, PageHandler>();

  add(handler: DoneHandler | PageHandler, type: HandlerType = 'DONE_HANDLER'): void {
    if (typeof handler === 'function') this.byType.set(type, handler);
    else this.done = handler;
  }
  fire(event: DoneEvent): void {
    this.done?.onDone(event);
  }
  tellViewed(document: DocumentEntry, since: number): void {
    this.done?.onViewed?.(document, since);
  }
  tellPage(type: HandlerType, news: Record<string, string | null>): void {
    this.byType.get(type)?.(news);
  }
}
