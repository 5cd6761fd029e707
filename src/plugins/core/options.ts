import { isTrue, nullToEmpty } from '../../base/index.ts';
import { findContentType, type ContentType } from './content-types.ts';

/** How the attachments plugin shows a record's documents: as a strip of tiles, in rows (FULLVIEW, FEED) or as cards. */
export const layouts = ['THUMBNAIL', 'FULLVIEW', 'FEED', 'CARD'] as const;
export type Layout = (typeof layouts)[number];

/** One of several documents that are shown or shared as a set. */
export interface ContentEntry {
  ID: string;
  NAME: string;
  PAGE_INFO?: unknown;
}

interface Key<Value> {
  code: string;
  /** Reads a page script's value; throws when it is not valid. */
  read(value: unknown): Value;
}

const text = (code: string): Key<string> => ({ code, read: nullToEmpty });
const flag = (code: string): Key<boolean> => ({ code, read: isTrue });
const number = (code: string): Key<number> => ({
  code,
  read(value) {
    const digits = nullToEmpty(value).trim();
    if (!/^-?\d+$/.test(digits)) throw new Error(`"${digits}" is no whole number`);
    return Number(digits);
  },
});
/** An option that page scripts may set, although no plugin reads it. */
const unread = (code: string): Key<unknown> => ({ code, read: (value) => value });
const oneOf = <Name extends string>(code: string, names: readonly Name[], fallback: Name): Key<Name> => ({
  code,
  read: (value) => names.find((name) => name === String(value)) ?? fallback,
});
const object = (code: string): Key<Record<string, unknown>> => ({
  code,
  read: (value) => (typeof value === 'string' ? JSON.parse(value || '{}') : (value ?? {})) as Record<string, unknown>,
});

/** Reads the entries of `CONTENTS`. Pages also name documents by numbers. */
function readContents(value: unknown): ContentEntry[] {
  const entries = typeof value === 'string' ? (JSON.parse(value || '[]') as unknown) : (value ?? []);
  if (!Array.isArray(entries)) throw new Error('CONTENTS is no list of documents');
  return entries.map((entry: Partial<ContentEntry> | null) => {
    const [ID, NAME] = [nullToEmpty(entry?.ID), nullToEmpty(entry?.NAME)];
    if (!ID || !NAME) throw new Error('A document in CONTENTS has no ID or no NAME');
    return { ...entry, ID, NAME };
  });
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : nullToEmpty(value).split(','));

/** All options of the plugins. Page scripts number them in this order. */
export const metadataKeys = {
  OBJ_NAME: text('OBJ_NAME'),
  REF_SERIES: text('REF_SER'),
  REF_ID: text('REF_ID'),
  IS_HOSTED_MODE: flag('IHM'),
  HOST_URL: text('HOST_URL'),
  POST_ID: text('POST_ID'),
  USER_ID: text('USER_ID'),
  USER_NAME: text('USER_NAME'),
  /** Document type of new files. */
  DOC_TYPE: text('DOC_TYPE'),
  FILE_TYPE: unread('FT'),
  /** Kinds of files that may be added. */
  CONTENT_TYPE: {
    code: 'CT',
    read: (value) => listOf(value).flatMap((name) => findContentType(String(name)) ?? []),
  } as Key<ContentType[]>,
  AUTO_OPEN: unread('AUTO_OPEN'),
  MIN_REQUIRED: number('MIN_REQ'),
  /** Greatest number of documents; 0 for no limit. */
  MAX_ALLOWED: number('MAX_AWD'),
  LAYOUT: oneOf('LAYOUT', layouts, 'THUMBNAIL'),
  /** A CSS length; "0px" for no limit. */
  MAX_WIDTH: text('MAX_WIDTH'),
  THUMBNAIL_WIDTH: text('THUMBNAIL_WIDTH'),
  THUMBNAIL_HEIGHT: text('THUMBNAIL_HEIGHT'),
  /** "AUTO": the user chooses one of the server's document types. */
  PLUGIN_MODE: oneOf('P_MODE', ['MANUAL', 'AUTO'], 'MANUAL'),
  SWIPE_NAVIGATION: flag('SWIPE_NAV'),
  /** How many files the record has already. */
  ATTACHED: number('ATTACHED'),
  MAX_UPLOAD_IMAGE_MB: unread('MUIMB'),
  MULTIPLE_FILE_SELECTION: flag('MFSEL'),
  HIDE_GALLARY: flag('HGLRY'),
  IS_PROFILE_IMAGE: flag('IPFIMG'),
  DISABLE_IMAGE_STRETCHING: unread('DISIMGSTRCH'),
  COMMENTS_MAX_LEVELS: number('CMT_MX_LVL'),
  COMMENTS_INITIAL_LOAD: number('CMTINILD'),
  /** A ZIP or video document that is viewed is offered to a Bluetooth device too. */
  ENABLE_BTLE_ADVERTISING: flag('BTLEADVER'),
  ENABLE_IMAGE_CACHING: flag('ENAIMGCAHN'),
  ENABLE_SINGLE_IMAGE: flag('ESI'),
  POST_DESCRIPTION: text('POST_DESCRIPTION'),
  POST_DESCR: unread('POST_DESCR'),
  DOC_IDS: text('DOC_IDS'),
  ATTACHMENTS: text('ATTACHMENTS'),
  GROUP_ID: text('GROUP_ID'),
  MY_SPACE: text('MY_SPACE'),
  PASSWORD: text('PASSWD'),
  VIEW_ONLY: flag('VONLY'),
  DOC_LINK_OPT: text('DOC_LINK_OPT'),
  /** Comma-separated document types; empty for all. */
  DOC_TYPE_ATTACH_FILTER: text('DOCATTFIL'),
  ENTERPRISE: text('ENTPRS'),
  CONTENTS: { code: 'CONTNTS', read: readContents } as Key<ContentEntry[]>,
  ENABLE_DESCR_PNL_SHARE: flag('ENABLEDESCRPNL'),
  /** "0": files get no description. */
  DESCRIPTION_REQUIRED: oneOf('DESC_REQ', ['0', '1', '2'], '1'),
  /** Description of new files, until the user writes another one. */
  REFERENCE_DESCR: text('REF_DESCR'),
  /** "Y" or "R": a document that is viewed alone is also saved to the user's documents. */
  AUTO_DOWNLOAD: text('AUTO_DOWNLOAD'),
  MODULE_NAME: text('MODULE_NAME'),
  FILE_UPLOADING: unread('FILE_UPLOADING'),
  FILE_DOWNLOADING: unread('FILE_DOWNLOADING'),
  BACKGROUND_UPLOAD: unread('BACKGROUND_UPLOAD'),
  /** Further parameters of the plugin's requests. */
  EXTRA_REQUEST_DATA: object('EXTRA_REQUEST_DATA'),
  EXPIRY_DATE_REQUIRED: unread('EXP_DATE'),
  CACHE_OPT: unread('CACHE_OPT'),
  REF_DESCR_PLACEHOLDER: unread('REF_DESCR_PLACEHOLDER'),
  IS_CLM: unread('IS_CLM'),
  /** "N": files marked as deleted stay in the list. */
  REMOVE_DELETED: oneOf('REMOVE_DELETED', ['Y', 'N'], 'Y'),
  FULL_SCREEN: unread('FULL_SCR'),
  /** Lists menu images only. */
  IS_CUSTOM_MENU_IMAGE: flag('IS_CUSTOM_MENU_IMAGE'),
  RESOLUTION: unread('RESOLUTION'),
};

export type MetadataKey = keyof typeof metadataKeys;

/**
 * Options of a plugin. Hosts write them as a plain object; page scripts pass a `PluginMetadata`, which is converted.
 */
export type PluginOptions = { [Name in MetadataKey]?: ReturnType<(typeof metadataKeys)[Name]['read']> };

/** Reads options from page scripts' values. Throws at the first that is not valid. */
export function readOptions(values: Iterable<[MetadataKey, unknown]>): PluginOptions {
  const options: Record<string, unknown> = {};
  for (const [name, value] of values) options[name] = metadataKeys[name].read(value);
  return options as PluginOptions;
}
