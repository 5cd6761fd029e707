import { checkNull, parseXml, xmlElement } from '../../base/index.ts';
import type { Notes, PluginOptions } from '../../plugins/core/index.ts';
import { deviceValue, type DeviceValue } from '../../storage/index.ts';

/** Values of each document by the names of their elements, by document id. */
type DocumentMap = Record<string, Record<string, string>>;

/** A list of documents, as pages find it in web storage. */
export const convertXmlToJSON = (xml: string): DocumentMap =>
  Object.fromEntries(
    [...parseXml(xml).getElementsByTagName('ID')].map((element) => [
      element.getAttribute('Document_Id') ?? '',
      Object.fromEntries([...element.children].map((child) => [child.tagName, checkNull(child.textContent)])),
    ]),
  );

function writeList(documents: DocumentMap): string {
  const written = Object.entries(documents).map(([id, values]) => {
    const children = Object.entries(values).map(([name, value]) => xmlElement(name, {}, value));
    return xmlElement('ID', { Document_Id: id }, { xml: children.join('') });
  });
  return `<Document>${written.join('')}</Document>`;
}

const list = 'attachments_list_';
const configuration = 'attch_data_';

/**
 * Stores the server's answers about a record in web storage, under the names that pages know. The list of documents is
 * stored as JSON. Small pictures are kept in memory only.
 */
export class StoredNotes implements Notes {
  private static readonly pictures = new Map<string, string>();

  constructor(private readonly options: PluginOptions) {}

  private valueOf(name: string): DeviceValue {
    const isOfRecord = name.startsWith(configuration);
    return deviceValue(isOfRecord ? `${name}_${(this.options.REF_ID ?? '').trim()}` : name);
  }

  private isStored = (name: string) => name.startsWith(list) || name.startsWith(configuration);

  async find(name: string): Promise<string | null> {
    if (!this.isStored(name)) return StoredNotes.pictures.get(name) ?? null;
    const { text } = this.valueOf(name);
    if (!text) return null;
    return name.startsWith(list) ? writeList(JSON.parse(text) as DocumentMap) : text;
  }

  /** Rejects when the storage is full; the earlier value stays. */
  async keep(name: string, text: string): Promise<void> {
    if (!this.isStored(name)) return void StoredNotes.pictures.set(name, text);
    if (!name.startsWith(list)) return this.valueOf(name).save(text);
    const documents = convertXmlToJSON(text);
    if (Object.keys(documents).length) await this.valueOf(name).save(JSON.stringify(documents));
    else await this.valueOf(name).remove();
  }

  async drop(name: string): Promise<void> {
    StoredNotes.pictures.delete(name);
    await this.valueOf(name).remove();
  }
}
