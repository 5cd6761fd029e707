import type { Widget } from '../../kit/index.ts';
import type { DocumentEntry } from '../../contract/index.ts';
import type { PluginOptions } from './options.ts';

/** The screens of a plugin. */
export const pluginScreens = ['ADD', 'EDIT', 'VIEW'] as const;
export type VeltoPluginUI = (typeof pluginScreens)[number];

/** Kinds of changes to a document. With "NONE", only its details have changed. */
export const actions = ['ADD', 'REPLACE', 'DELETE', 'NONE'] as const;
export type Action = (typeof actions)[number];

/** A change of one document. */
export interface DoneEvent {
  action: Action;
  docId: string;
  /** Id of the replaced document; empty for other actions. */
  previousId: string;
  docType: string;
  fileName: string;
  /** Extension of the name. */
  fileType: string;
  /** Address or data URL of a picture; null for other files. */
  fileUrl: string | null;
  /** The server's data about the document; null after a delete. */
  document: DocumentEntry | null;
  /** Description that the assistant's camera gives of its picture; missing for other files. */
  cameraText?: string;
}

/** The host's functions for events of a plugin. */
export interface DoneHandler {
  /** Called after a document was added, replaced, changed or deleted. */
  onDone(event: DoneEvent): void;
  /** Called when the user leaves a document. `openedAt` is when he opened it, in milliseconds since 1970. */
  onViewed?(document: DocumentEntry, openedAt: number): void;
}

/** Events for page scripts: the first one of the popup for documents, the second one of a record's list of them. */
export const handlerTypes = ['DONE_HANDLER', 'FILE_ATTACH_HANDLER'] as const;
export type HandlerType = (typeof handlerTypes)[number];
/** A page script's function for events of a plugin. */
export type PageHandler = (data: Record<string, string | null>) => void;

/** The document that a content plugin shows first. */
export interface PluginData {
  fileUrl?: string;
  fileName?: string;
  /** Extension of the name. */
  fileExt?: string;
  /** "I" a picture, "O" any other document. */
  fileType?: string;
  /** Begins with "#" while the document waits on the device. */
  docId?: string;
  docType?: string;
  docMetaData?: string;
  /** With any value, also an empty one, the popup shows only the document's name. A tap opens it in an app. */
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
  /** Screen for a saved record; null when the plugin has none. */
  getEditUI(): Widget | null;
  getViewUI(): Widget | null;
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
  fireViewed(document: DocumentEntry, openedAt: number): void {
    this.done?.onViewed?.(document, openedAt);
  }
  /** Calls the function of a page script. Its errors are reported to the browser and do not stop the plugin. */
  callPageHandler(type: HandlerType, data: Record<string, string | null>): void {
    try {
      this.byType.get(type)?.(data);
    } catch (error) {
      reportError(error);
    }
  }
}
