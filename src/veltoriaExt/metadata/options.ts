import { messageOf } from '../../base/index.ts';
import { VeltoAlertBox } from '../../kit/index.ts';
import { metadataKeys, type MetadataKey, type PluginOptions } from '../../plugins/core/index.ts';
import { enums } from './enums.ts';
import type { MetadataMap } from './values.ts';

/** Converts a page's value to a plugin's option. Throws if it is not valid. */
function readValue(name: MetadataKey, value: unknown): unknown {
  if (name === 'LAYOUT' && !Object.hasOwn(enums.Layout, String(value)))
    throw new Error(`"${String(value)}" is no layout`);
  // An empty text allows only pictures. Without this option, the record's document types decide.
  return metadataKeys[name].read(name === 'CONTENT_TYPE' && value === '' ? 'IMAGE' : value);
}

/** Shows the user that the page has set an option to a value that is not valid. */
export function showWrongOption(error: unknown): void {
  void VeltoAlertBox.getInstance().showAlert(`Exception while extracting metadata : ${messageOf(error)}`);
}

/** Reads the options that a page sets. At the first invalid value it stops and shows a message to the user. */
export function readMetadata(metadata: MetadataMap): PluginOptions {
  const options: Record<string, unknown> = {};
  try {
    for (const [key, value] of metadata) {
      const { name } = key;
      // A key that is given as a text is ignored.
      if (enums.MetadataKey[name] === key) options[name] = readValue(name as MetadataKey, value.getValue());
    }
  } catch (error) {
    showWrongOption(error);
  }
  // The user always chooses among the server's document types, and swipes from one document to the next.
  const isLinked = /^\s*DOC_CONTENT\s*$/i.test(String(options.DOC_LINK_OPT ?? ''));
  return { ...options, PLUGIN_MODE: isLinked ? 'MANUAL' : 'AUTO', SWIPE_NAVIGATION: true } as PluginOptions;
}
