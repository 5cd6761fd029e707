import {
  contentTypes,
  contentTypeText,
  enumeration,
  handlerTypes,
  layouts,
  metadataKeys,
  pluginScreens,
  type MetadataKey,
} from '../core/index.ts';

/** The enumerations that page scripts find in `veltoplugin.enums`. */
export const enums = {
  Layout: enumeration(layouts),
  ContentType: enumeration(contentTypes, contentTypeText),
  MetadataKey: enumeration(Object.keys(metadataKeys), (name) => metadataKeys[name as MetadataKey].code),
  HandlerType: enumeration(handlerTypes),
  FullUILayout: enumeration(['FEED_LAYOUT', 'CARD_LAYOUT']),
  VeltoPluginUI: enumeration(pluginScreens),
};
