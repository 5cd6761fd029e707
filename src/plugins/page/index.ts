import { exportToWindow, messageOf, plainAlert } from '../../base/index.ts';
import { enums } from './enumerations.ts';
import { fail, JSException, MetadataValue, PluginMetadata } from './metadata.ts';
import { file, misc } from './misc.ts';
import { AttachmentsPlugin, ContentPlugin, UsagePlugin } from './plugins.ts';
import { PopupPanel, Widget } from './widgets.ts';

/** Pages also call these classes without `new`. */
const callable = <Class extends new (...values: never[]) => object>(type: Class): Class =>
  new Proxy(type, { apply: (target, _, values: never[]) => new target(...values) });

export { PagePlugin } from './plugins.ts';

/** The plugins as page scripts, framed pages of the suite and the component bundle use them: `window.veltoplugin`. */
const namespace = {
  widgets: { Widget, PopupPanel },
  enums,
  metadata: { MetadataValue: callable(MetadataValue), PluginMetadata: callable(PluginMetadata) },
  plugins: { AttachmentsPlugin, ContentPlugin, UsagePlugin },
  misc,
  device: { file },
  JSException,
};
type Namespace = typeof namespace;

interface PluginHost {
  veltoplugin?: Partial<Namespace>;
  _getHostURL?: () => string;
}
const page = window as Window & PluginHost;

/** Adds the missing members of the namespace. Existing ones stay, because other scripts may have added them. */
export function installNamespace(): void {
  const existing = (page.veltoplugin ??= {}) as Record<string, Record<string, unknown>>;
  for (const [name, members] of Object.entries(namespace) as [string, Record<string, unknown>][])
    existing[name] = name === 'JSException' ? members : { ...members, ...existing[name] };
  exportToWindow({ getAttachmentsPluginUI, showAttachmentsPlugin });
}

/** Data with which a page asks for the documents of a record. */
export interface AttachmentsData {
  OBJ_NAME?: string;
  REF_SER?: string;
  REF_ID?: string;
  DOC_TYPE?: string;
  HOST_URL?: string;
  THUMBNAIL_WIDTH?: string;
  THUMBNAIL_HEIGHT?: string;
  /** "A" to add, "E" to edit; anything else only shows them. */
  UI?: string;
  MAX_WIDTH?: string;
}

/** Creates an element with the documents of a record. If that fails, the user gets a message and the result is null. */
function getAttachmentsPluginUI(data: AttachmentsData | null): HTMLElement | null {
  try {
    const { plugins } = page.veltoplugin ?? (window.parent as Window & PluginHost).veltoplugin ?? {};
    if (!plugins) fail('veltoplugin defination not found.');
    if (!data) fail('Given data is null.');
    const plugin = new plugins!.AttachmentsPlugin();
    const { OBJ_NAME, REF_SER, REF_ID, DOC_TYPE, HOST_URL, THUMBNAIL_WIDTH, THUMBNAIL_HEIGHT } = data!;
    plugin.initWith({
      ...{ OBJ_NAME, REF_SERIES: REF_SER, REF_ID, DOC_TYPE, HOST_URL, THUMBNAIL_WIDTH, THUMBNAIL_HEIGHT },
      LAYOUT: 'THUMBNAIL',
      IS_HOSTED_MODE: true,
    });
    const show = { A: () => plugin.getAddUI(), E: () => plugin.getEditUI() }[data!.UI ?? ''];
    const { element } = show?.() ?? plugin.getViewUI();
    element.style.width = data!.MAX_WIDTH || '95%';
    return element;
  } catch (error) {
    const reason = error === JSException ? JSException.message : messageOf(error);
    plainAlert(`Exception in getAttachmentsPluginUI() : ${reason}`);
    return null;
  }
}

/** Shows the documents of a record in an element of the page. */
function showAttachmentsPlugin(elementId: string, objName: string, refSeries: string, refId: string): void {
  const element = document.getElementById(elementId);
  const size = '40px';
  const listing = getAttachmentsPluginUI({
    OBJ_NAME: objName,
    REF_SER: refSeries,
    REF_ID: refId,
    DOC_TYPE: '',
    HOST_URL: page._getHostURL?.() ?? '',
    UI: 'V',
    THUMBNAIL_WIDTH: size,
    THUMBNAIL_HEIGHT: size,
    MAX_WIDTH: '90%',
  });
  if (listing) element?.replaceChildren(listing);
}
