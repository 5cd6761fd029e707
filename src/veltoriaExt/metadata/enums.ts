import {
  contentTypeText,
  enumeration,
  handlerTypes,
  metadataKeys,
  pluginScreens,
  type MetadataKey,
} from '../../plugins/core/index.ts';

/** Content types that pages can use. Pages number them in this order. */
const contentTypes = [
  'IMAGE', 'VIDEO', 'PDF', 'TXT', 'MS_WORD', 'MS_EXCEL', 'MS_PRESENTATION', 'OO_WORD', 'OO_SPREADSHEET',
  'OO_PRESENTATION', 'ZIP', 'ANY_TYPE',
]; // prettier-ignore
const keys: MetadataKey[] = [
  'OBJ_NAME', 'REF_SERIES', 'REF_ID', 'IS_HOSTED_MODE', 'HOST_URL', 'POST_ID', 'USER_ID', 'USER_NAME', 'DOC_TYPE',
  'FILE_TYPE', 'CONTENT_TYPE', 'AUTO_OPEN', 'MIN_REQUIRED', 'MAX_ALLOWED', 'LAYOUT', 'MAX_WIDTH', 'THUMBNAIL_WIDTH',
  'THUMBNAIL_HEIGHT', 'PLUGIN_MODE', 'SWIPE_NAVIGATION', 'ATTACHED', 'MAX_UPLOAD_IMAGE_MB', 'MULTIPLE_FILE_SELECTION',
  'HIDE_GALLARY', 'IS_PROFILE_IMAGE', 'DISABLE_IMAGE_STRETCHING', 'COMMENTS_MAX_LEVELS', 'COMMENTS_INITIAL_LOAD',
  'ENABLE_BTLE_ADVERTISING', 'ENABLE_IMAGE_CACHING', 'ENABLE_SINGLE_IMAGE', 'POST_DESCRIPTION', 'DOC_IDS',
  'ATTACHMENTS', 'GROUP_ID', 'MY_SPACE', 'PASSWORD', 'VIEW_ONLY', 'DOC_LINK_OPT', 'DOC_TYPE_ATTACH_FILTER',
  'ENTERPRISE', 'CONTENTS', 'ENABLE_DESCR_PNL_SHARE', 'DESCRIPTION_REQUIRED', 'REFERENCE_DESCR', 'AUTO_DOWNLOAD',
]; // prettier-ignore

/** The enumerations that other pages find in `veltopluginext.enums`. */
export const enums = {
  Layout: enumeration(['THUMBNAIL', 'FULLVIEW']),
  ContentType: enumeration(contentTypes, contentTypeText),
  MetadataKey: enumeration(keys, (name) => metadataKeys[name as MetadataKey].code),
  HandlerType: enumeration(handlerTypes),
  FullUILayout: enumeration(['FEED_LAYOUT', 'CARD_LAYOUT']),
  VeltoPluginUI: enumeration(pluginScreens),
};
