import { checkNull, parseXml, xmlElement } from '../../base/index.ts';
import type { StoredTexts, PluginOptions } from '../../plugins/core/index.ts';
import { deviceValue, type DeviceValue } from '../../storage/index.ts';

/** Values of each document by the names of their elements, by document id. */
type DocumentMap = Record<string, Record<string, string>>;

/** Converts a list of documents to the form in which pages read it in web storage. */
export const convertXmlToJSON = (xml: string): DocumentMap =>
  Object.fromEntries(
    [...parseXml(xml).getElementsByTagName('ID')].map((element) => [
      element.getAttribute('Document_Id') ?? '',
      Object.fromEntries([...element.children].map((child) => [child.tagName, checkNull(child.textContent)])),
    ]),
  );

function writeList(documents: DocumentMap): string {
  const elements = Object.entries(documents).map(([id, values]) => {
    const children = Object.entries(values).map(([name, value]) => xmlElement(name, {}, value));
    return xmlElement('ID', { Document_Id: id }, { xml: children.join('') });
  });
  return `<Document>${elements.join('')}</Document>`;
}

const listPrefix = 'attachments_list_';
const configurationPrefix = 'attch_data_';

/**
 * Stores the server's answers about a record in web storage, under the names by which pages read them. The list of
 * documents is stored as JSON. All other texts, such as thumbnails, are kept in memory only.
 */
export class PageTexts implements StoredTexts {
  private static readonly thumbnails = new Map<string, string>();

  constructor(
    private readonly options: PluginOptions,
    private readonly server: string,
  ) {}

  /** The key contains the server, because documents of two servers may have the same id. */
  private thumbnailKey = (name: string) => `${this.server} ${name}`;

  private keyOf(name: string): string {
    const isOfRecord = name.startsWith(configurationPrefix);
    return isOfRecord ? `${name}_${(this.options.REF_ID ?? '').trim()}` : name;
  }
  private storedValue = (name: string): DeviceValue => deviceValue(this.keyOf(name));

  /** Server and user that a stored text came from. It stands beside the text, whose form the pages know. */
  private storedOrigin = (name: string): DeviceValue => deviceValue(`origin_of_${this.keyOf(name)}`);

  /** The origin of this plugin's answers; the empty text if the page does not tell the user. */
  private get origin(): string {
    const user = (this.options.USER_ID ?? '').trim();
    return user && JSON.stringify([this.server, user]);
  }

  private isInWebStorage = (name: string) => name.startsWith(listPrefix) || name.startsWith(configurationPrefix);

  /** Finds a stored text. One that came from another server or user is not found. */
  async find(name: string): Promise<string | null> {
    if (!this.isInWebStorage(name)) return PageTexts.thumbnails.get(this.thumbnailKey(name)) ?? null;
    const { text } = this.storedValue(name);
    if (!text || !this.origin || this.storedOrigin(name).text !== this.origin) return null;
    return name.startsWith(listPrefix) ? writeList(JSON.parse(text) as DocumentMap) : text;
  }

  /** Rejects when the storage is full; the earlier value stays. */
  async save(name: string, text: string): Promise<void> {
    if (!this.isInWebStorage(name)) return void PageTexts.thumbnails.set(this.thumbnailKey(name), text);
    // If the text cannot be saved, an earlier one stays without an origin.
    await this.storedOrigin(name).remove();
    await this.saveText(name, text);
    if (this.origin) await this.storedOrigin(name).save(this.origin);
  }

  private async saveText(name: string, text: string): Promise<void> {
    if (!name.startsWith(listPrefix)) return this.storedValue(name).save(text);
    const documents = convertXmlToJSON(text);
    if (Object.keys(documents).length) await this.storedValue(name).save(JSON.stringify(documents));
    else await this.storedValue(name).remove();
  }

  async remove(name: string): Promise<void> {
    PageTexts.thumbnails.delete(this.thumbnailKey(name));
    await this.storedValue(name).remove();
    await this.storedOrigin(name).remove();
  }
}
