import type { ComponentData, ComponentInstance, PluginConfig, PluginEmitter } from './component-bundle.ts';
import type { LinkRequest } from './component-dashboards.ts';
import type { FeedArgument } from './feeds.ts';

/**
 * Functions on the window that the page offers to the components of the bundle, and to markup that they show.
 * `component-bundle.ts` has those that the bundle offers to the page.
 */
export interface PageFunctions
  extends
    ComponentFunctions,
    RequestFunctions,
    DocumentFunctions,
    DeviceFunctions,
    WorkFunctions,
    TransactionFunctions {
  /** Opens the target of a dashboard's link. Returns false after a failure, for which the user has seen a message. */
  invokeDashboardLink(request: LinkRequest): Promise<boolean>;
  /**
   * Opens the records of an object; without a query all of them. Returns false after a failure, for which the user has
   * seen a message.
   */
  openList(objName: string, query?: ListQuery): Promise<boolean>;
  /** Title of an object in the user's menu, or its name when the menu does not have it. */
  titleOfObject(objName: string): string;
  /** Opens all records of an object. Markup calls the function by this name. */
  callOpenTransaction(objName: string, isBrowser: boolean): void;
}

/** Opens and closes components. */
interface ComponentFunctions {
  /** Takes component data as JSON, or a component's bare name. Every event of the component goes to the callback. */
  loadComponent(
    targetId: string,
    data: string,
    onEvent?: (event: unknown) => void,
  ): Promise<ComponentInstance | null | undefined>;
  loadComponentDashboard(
    name: string,
    data: string,
    emitter?: PluginEmitter,
  ): Promise<ComponentInstance | null | undefined>;
  loadComponentFilter(config: PluginConfig, emitter: PluginEmitter): Promise<ComponentInstance | null | undefined>;
  /**
   * These functions end a component, or detach it: then it leaves the page, but stays alive. Without a target they mean
   * the one of that name that was opened last. `detachPlugin` does the same as `detachComponent`.
   */
  destroyComponent(name: string, targetId?: string): void;
  detachComponent(name: string, targetId?: string): void;
  detachPlugin(name: string, targetId?: string): void;
  /** Destroys a dashboard. Callers use this name, which lacks the "s" of "destroy". */
  detroyDashboard(name: string, targetId?: string): void;
  detachDashboard(name: string, targetId?: string): void;
  /** Tells a dashboard that it shows again. */
  onTabChange(name: string): void;
  /** Whether a component may close. Asks the user if it holds unsaved work. */
  mayCloseComponent(component: ComponentInstance | null): Promise<boolean>;
  /**
   * Opens a component by its name, or a dashboard if the kind is "dashboard". Only one of the kind "explore" gets the
   * data.
   */
  openComponentInPage(name: string, kind: string, exploreData?: unknown): void;
  /** Shows a component over the page, or a dashboard if the kind is "dashboard". */
  createPopup(data: ComponentData, kind: string): void;
}

/** Speaks with the suite's server. */
interface RequestFunctions {
  /** Address of the server for pictures; it also stands in web storage under "HOST_URL". */
  getQVHostURL(): string;
  /**
   * Address of the server. Only the app on a device has this function, so that components can recognise a phone by it.
   */
  _getHostURL?(): string;
  /** Asks the suite as the app does: it waits for the session, and what it throws has words for the user. */
  askSuite(question: PageQuestion): Promise<string>;
  /** Asks the suite for a file. */
  askFile(question: PageQuestion): Promise<Blob>;
  /** Asks the suite for the layout of an object's form; `readFormLayout` reads it. */
  askFormLayout(objName: string, formNo: number): Promise<string>;
  /**
   * Returns why a record stays as it is, "A confirmed order stays as it is." for instance. Empty if it may be edited.
   */
  findLockMessage(objName: string, values: Record<string, string>): Promise<string>;
  /** Address of a page, picture or file of the suite, with its parameters. */
  suiteAddress(servlet: string, parameters?: Record<string, string>): string;
  /** Address of a user's photo. */
  getUserImage(userId: string): string;
  /** Address of the picture that an object's records have for a value: `getResourceImage('item', 'I-100')`. */
  getResourceImage(objName: string, value: string): string;
  callDataModel(
    request: DataModelRequest,
    onAnswer: (key: string, answer: unknown) => void,
    onFailure: () => void,
  ): void;
}

/** Documents and files. */
interface DocumentFunctions {
  /** The documents of a record, to be put into the page; null when they cannot be shown. */
  getAttachmentsPluginUI(options: {
    OBJ_NAME: string;
    REF_SER: string;
    REF_ID: string;
    /** "A" to add documents, "E" to edit them; anything else only shows them. */
    UI?: string;
  }): HTMLElement | null;
  /** The element in which the user adds documents to a record. `mayHaveDocuments` also shows earlier ones. */
  addAttachment(objName: string, refSer: string, refId: string, mayHaveDocuments?: boolean): HTMLElement | null;
  /**
   * Lets the user add documents to a record, by default to that of the content library. Calls the named method of the
   * caller for each document. With `docLinkOpt` "BOTH" the documents of another record belong to the library, too.
   */
  saveDocInContentLibrary<Method extends string>(
    caller: Record<Method, (document: LibraryDocument) => void>,
    method: Method,
    configuration?: { objName?: string; title?: string; refId?: string; refSer?: string; docLinkOpt?: string },
  ): Promise<void>;
  /**
   * Saves a file among the device's downloads, or offers it as a download of the browser. Without a type it is a
   * spreadsheet. Returns false after a failure, for which the user has seen a message.
   */
  exportToFile(file: { data?: BlobPart; filename?: string; type?: string }): Promise<boolean>;
  /** Offers an address as a download of the browser. */
  downloadURI(address: string, fileName: string): void;
  /**
   * Downloads documents to the device, one after another from the end of the list, removes each from the list, and
   * calls `done` at the end. It sets the `FILE_URL` of each record, to an empty text for a document that has failed.
   */
  downloadInBatch(
    list: { DOC_ID: string; FILE_NAME: string; DOC_TYPE: string; FILE_URL?: string }[],
    done?: () => void,
  ): void;
  previewMultipleDocuments(contents: object[]): Promise<void>;
}
export interface LibraryDocument {
  ACTION: string;
  DOC_ID: string;
  DOC_TYPE: string;
  FILE_NAME: string;
  FILE_TYPE: string;
  /** Address of a picture's data. */
  FILE_URL?: string;
}

/** Services of the device. */
interface DeviceFunctions {
  checkNetwork(answer: (isGood: boolean) => void): void;
  /** Calls `failed` with a message for the user if there is no position. */
  getCurrentLatLongPosition(
    answer: (position: { latitude: number; longitude: number }) => void,
    failed?: (reason: string) => void,
  ): void;
  /** Whether the device can recognise speech. */
  hasSpeech(): Promise<boolean>;
  /**
   * Whether the user lets the app listen. This and the next function reject on a device that can't recognise speech.
   */
  hasSpeechPermission(): Promise<boolean>;
  /** Resolves when the user has answered, whatever he chose. */
  requestSpeechPermission(): Promise<void>;
  /** Resolves to what the user has said; rejects with the recogniser's own text. A second call ends the first one. */
  listenToSpeech(): Promise<string>;
  stopListening(): Promise<void>;
}

/** Keeps entered work on the device until the server has it: it outlives the page, the app and the session. */
interface WorkFunctions {
  /** Rejects when the device has no room for it. */
  keepWork(name: string, work: unknown): Promise<void>;
  /** Returns the user's work of that name at the current site, or null if there is none. */
  findWork<Work>(name: string): Promise<Work | null>;
  dropWork(name: string): Promise<void>;
}

/** For components that show the form of a transaction. */
interface TransactionFunctions {
  /**
   * Returns the values that an object's own script changes after a field has changed. Without a script there are none.
   */
  runLocalItemChange(change: LocalChange): Promise<Record<string, string>>;
  processSelection: {
    /** Finds the text that is selected in the shown document, and the label before it. Null when none is selected. */
    getLabelForSelection(isWholeLine: boolean, answer: (selection: SelectedText | null) => void): void;
  };
}
export interface LocalChange {
  objName: string;
  formNo: number;
  /** Counts the rows of the form from 1. */
  domId?: number;
  field: string;
  value: string;
  before?: string;
  /** All values of the row. */
  values: Record<string, string>;
}
export interface SelectedText {
  Text: string;
  /** Text between the start of the line, or the value before it, and the selection. */
  Label: string;
  /** Place of the label in the document's text. */
  LabelPosition: number;
  /** The whole line, and the selected text once more. */
  all_text: string;
  all_text_val: string;
}

export interface PageQuestion {
  /** Path below /tarvex/. */
  servlet: string;
  parameters?: Record<string, string>;
  /** Parameters that travel in the address, those of a POST too. */
  query?: Record<string, string>;
  method?: 'GET' | 'POST' | 'DELETE';
  /** Travels in the body as JSON; null leaves the body empty. */
  json?: unknown;
  /** Travels as a form with files. */
  form?: FormData;
  /**
   * Names a save, as `randomStr`. The suite takes the same save only once: one that comes again gets the first answer.
   */
  reference?: string;
  /**
   * The request can be sent again, because the suite takes it only once: it is a save that names itself in a way of its
   * own.
   */
  isRepeatable?: boolean;
  /** The request changes something. If nobody knows whether it has, the failure's reason is "unclear". */
  isChange?: boolean;
  /** The request may lead to changes of any records. By default, that is so if it is a change itself. */
  mayChange?: boolean;
  /** The request shows no busy indicator and asks the user nothing. Only the caller learns of a failure. */
  quiet?: boolean;
  signal?: AbortSignal;
}

/** Filters and search arguments with which a list of records opens. */
export interface ListQuery {
  /** Filters as `writeQuery` writes them, "(…)And(…)"; empty for all records. */
  expression: string;
  /** Search arguments of the object. */
  feedArguments: readonly FeedArgument[];
}

/** A request for the rows of a data model that fit some of the parameters. */
export interface DataModelRequest {
  dataModelName: string;
  /** Comes back with the answer. */
  datasourceKey: string;
  /** "SITE=S1&YEAR=2026" */
  scopeParams: string;
  /** Names of the parameters that the rows must fit: "SITE&YEAR". */
  scopeKey: string;
  isRefresh: boolean;
}

/** Functions of the page that a data source may name, to pass its data to them. No others can be called that way. */
export const sourceCallbacks = ['updateCacheDatamodel', 'updateCacheDCRData'] as const;

/** Runs a task, and has the components update their view afterwards. */
export interface ViewRefresh {
  run(task: () => void): void;
}
export type SourceCallback = (source: string, data: unknown, views?: ViewRefresh) => void;
