import {
  contentTypes,
  contentTypeText,
  handlerTypes,
  layouts,
  metadataKeys,
  pluginScreens,
  type MetadataKey,
} from '../core/index.ts';

/** A constant as page scripts know it: its text form is its name. */
export interface Constant {
  readonly name: string;
  readonly ordinal: number;
  /** Short form of a key, words of a content type. */
  readonly code?: string;
  toString(): string;
}

const enumeration = (names: readonly string[], codeOf?: (name: string) => string): Readonly<Record<string, Constant>> =>
  Object.fromEntries(
    names.map((name, ordinal) => [name, Object.freeze({ name, ordinal, code: codeOf?.(name), toString: () => name })]),
  );

export const enums = {
  Layout: enumeration(layouts),
  ContentType: enumeration(contentTypes, contentTypeText),
  MetadataKey: enumeration(Object.keys(metadataKeys), (name) => metadataKeys[name as MetadataKey].code),
  HandlerType: enumeration(handlerTypes),
  FullUILayout: enumeration(['FEED_LAYOUT', 'CARD_LAYOUT']),
  VeltoPluginUI: enumeration(pluginScreens),
};
