/*
 * Lets page scripts use plugins whose code is loaded only when a wrapper is created. Each wrapper
 * holds a promise of its plugin and chains calls to it, so a script can set options and ask for a
 * screen without waiting. Screens go into one container per wrapper, which is handed out at once
 * and filled later. Requests with an answer wait for the same promise and report through
 * callbacks.
 */
import { plainAlert } from '../../base/index.ts';
import { h, Popup, Widget } from '../../kit/index.ts';
import { tellFailure } from '../../net/index.ts';
import type { AttachmentsPlugin as Attachments } from '../attachments/index.ts';
import type { HandlerType, PageHandler, Plugin, PluginData, PluginOptions } from '../core/index.ts';
import { fail, PluginMetadata } from './metadata.ts';

type Callback = ((value: unknown) => void) | undefined;

/**
 * Failures arrive as text: the message of an Error, or the string form of another value. Both
 * handlers belong to one `then`, so an exception thrown by `success` does not reach `failure`.
 */
const report = (answer: Promise<unknown>, success: Callback, failure: Callback) =>
  void answer.then(success, (error) => failure?.(error instanceof Error ? error.message : String(error)));

/**
 * A plugin for page scripts in the app; `veltoriaExt` has others for pages outside it. A script gets an empty element
 * at once, which is filled when the plugin's code is loaded.
 */
export class PagePlugin<P extends Plugin> {
  protected plugin: Promise<P>;
  private readonly container = new Widget(h('div', { class: 'pluginPlace' }));

  constructor(load: () => Promise<P>) {
    this.plugin = load();
    // Tells the user that loading failed. The stored promise stays rejected, so work queued later
    // does not run.
    this.plugin.catch((error) => tellFailure(error));
  }

  get mObj(): Widget {
    return this.container;
  }

  /** Calls the plugin once its code is loaded. Calls are made in their order. */
  protected run(work: (plugin: P) => void): void {
    // The field takes the new promise, so the next call waits for this work too. The plugin has to
    // be returned, because the next link receives it.
    this.plugin = this.plugin.then((plugin) => {
      work(plugin);
      return plugin;
    });
    // Each link is a new promise and would otherwise report its own unhandled rejection.
    this.plugin.catch(() => {});
  }

  /** Sets options in the form that the app's own hosts use. */
  initWith(options: PluginOptions): void {
    this.run((plugin) => plugin.init(options));
  }
  init(metadata: unknown): void {
    // Stands outside the `try`, so a wrong argument throws to the script at once. Errors while the
    // values are read become an alert instead.
    if (!(metadata instanceof PluginMetadata))
      fail('given metadata is not window[defaultNamespace].metadata.PluginMetadata.');
    try {
      this.initWith((metadata as PluginMetadata).read());
    } catch (error) {
      plainAlert(`Exception while extracting metadata : ${String(error)}`);
    }
  }

  /** Puts a screen of the plugin into its element, unless it is a popup, which shows itself. */
  private show(create: (plugin: P) => Widget | null): Widget {
    // A new screen replaces the one before it. With null or a popup, the container keeps what it
    // has.
    this.run((plugin) => {
      const ui = create(plugin);
      if (ui && !(ui instanceof Popup)) this.container.element.replaceChildren(ui.element);
    });
    return this.container;
  }
  getAddUI(): Widget {
    return this.show((plugin) => plugin.getAddUI());
  }
  getEditUI(): Widget {
    return this.show((plugin) => plugin.getEditUI());
  }
  getViewUI(): Widget {
    return this.show((plugin) => plugin.getViewUI());
  }

  setOffline(isOffline: boolean): void {
    this.run((plugin) => plugin.setOffline(isOffline));
  }
  addHandler(handler: PageHandler, type: unknown): void {
    // A missing type has to stay undefined, since `String(undefined)` would give the text
    // 'undefined' as a type.
    this.run((plugin) => plugin.addHandler(handler, type ? (String(type) as HandlerType) : undefined));
  }
  setPluginData(data: PluginData): void {
    this.run((plugin) => plugin.setPluginData(data));
  }
  dispose(): void {
    this.run((plugin) => plugin.dispose());
  }
  /**
   * The promise is the end of the queue at this moment, so it also waits for work queued before
   * the call.
   */
  getWrappedObject(): Promise<P> {
    return this.plugin;
  }
}

export class AttachmentsPlugin extends PagePlugin<Attachments> {
  constructor() {
    super(async () => new (await import('../attachments/index.ts')).AttachmentsPlugin());
  }

  requestImagesInfoArray(success: Callback, failure: Callback): void {
    // Reads the promise directly, because `run` passes no result back. Earlier calls such as
    // `initWith` still come first, but later ones do not wait for this answer.
    report(
      this.plugin.then((plugin) => plugin.requestImagesInfoArray()),
      success,
      failure,
    );
  }
  requestImageArray(success: Callback, failure: Callback): void {
    const images = this.plugin.then(async (plugin) =>
      (await plugin.requestImagesInfoArray()).map(({ DOC_ID, FILE_TYPE }) =>
        plugin.createImageElement(DOC_ID, FILE_TYPE),
      ),
    );
    report(images, success, failure);
  }
  /** Creates an image element. A click on it calls `success` with the picture's id, type and address. */
  createImageElement(
    id: string | number,
    docType: string,
    _name: unknown,
    _ui: unknown,
    success: Callback,
    failure: Callback,
  ) {
    const docId = String(id);
    const image = h('img', { 'data-doc-id': docId, 'data-file-type': docType, alt: '' });
    // Only the address is taken from the plugin's element, because the script already holds this
    // one.
    this.plugin.then(
      (plugin) => (image.src = plugin.createImageElement(docId, docType).src),
      (error) => failure?.(String(error)),
    );
    // The address is read at the time of the click, so it is empty if the plugin has not set it
    // yet.
    image.addEventListener('click', () => success?.({ DOC_ID: docId, DOC_TYPE: docType, FILE_URL: image.src }));
    return image;
  }
  previewFile(docId: string | number, fileName: string, docType: string, canSwipe?: boolean): void {
    this.run((plugin) => plugin.previewFile(String(docId), fileName, docType, canSwipe === true));
  }
}

/**
 * `typeof import` is used only as a type and loads nothing; the module is loaded by the `import()`
 * in the constructor.
 */
export class ContentPlugin extends PagePlugin<InstanceType<typeof import('../documents/index.ts').ContentPlugin>> {
  constructor() {
    super(async () => new (await import('../documents/index.ts')).ContentPlugin());
  }
  disableSwipeNavigation(): void {
    this.run((plugin) => plugin.disableSwipeNavigation());
  }
}

export class UsagePlugin extends PagePlugin<InstanceType<typeof import('../usage/index.ts').VeltoUsagePlugin>> {
  constructor() {
    super(async () => new (await import('../usage/index.ts')).VeltoUsagePlugin());
  }
}
