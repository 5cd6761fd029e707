/** Content types with their captions and file types. A file type of several content types belongs to the first one. */
const kinds = {
  IMAGE: { text: 'Image', files: ['PNG', 'JPG', 'GIF', 'JPEG', 'BMP'] },
  AUDIO: { text: 'Audio', files: ['MP3', 'AAC', 'AIFF', 'WAV', 'MP4A', 'AA'] },
  VIDEO: { text: 'Video', files: ['MP4', 'AVI', 'FLV', 'SWF', 'MPG', 'MPEG', 'MKV'] },
  PDF: { text: 'PDF', files: ['PDF'] },
  TXT: { text: 'Text', files: ['TXT'] },
  MS_WORD: { text: 'Microsoft word', files: ['DOC', 'DOCX'] },
  MS_EXCEL: { text: 'Microsoft excel', files: ['XLS', 'XLSX'] },
  MS_PRESENTATION: { text: 'Microsoft powerpoint', files: ['PPT'] },
  OO_WORD: { text: 'Open office word', files: ['ODT'] },
  OO_SPREADSHEET: { text: 'Open office excel', files: ['ODS'] },
  OO_PRESENTATION: { text: 'Open office presentation', files: ['ODP'] },
  ZIP: { text: 'ZIP', files: ['ZIP'] },
  /** A signature that is drawn by hand. */
  WRITE: { text: 'Write', files: ['JPEG'] },
  AI_OBJECT: { text: 'AI Object', files: ['ZIP'] },
  /** A 3D model. */
  AR_OBJECT: { text: 'AR Object', files: ['USDZ', 'DAE', 'SFB'] },
  ANY_TYPE: { text: 'Any type', files: ['ALL_AVAILABLE'] },
} as const;

export type ContentType = keyof typeof kinds;
export type FileType = (typeof kinds)[ContentType]['files'][number];

export const contentTypes = Object.keys(kinds) as ContentType[];
/** All file types. Page scripts number them in this order. */
export const fileTypes: readonly FileType[] = [
  'PNG', 'JPG', 'JPEG', 'GIF', 'BMP', 'MP3', 'AAC', 'AIFF', 'WAV', 'MP4A', 'AA', 'MP4', 'AVI', 'FLV', 'SWF', 'MPG',
  'MPEG', 'MKV', 'PDF', 'TXT', 'DOC', 'DOCX', 'XLS', 'XLSX', 'PPT', 'ODT', 'ODS', 'ODP', 'ZIP', 'USDZ', 'DAE', 'SFB',
  'ALL_AVAILABLE',
]; // prettier-ignore

const filesOf = new Map<ContentType, readonly FileType[]>(contentTypes.map((type) => [type, kinds[type].files]));

/** Sets the file types of a content type. Each device can open only some types of 3D models. */
export function setFileTypes(type: ContentType, files: readonly FileType[]): void {
  filesOf.set(type, files);
}
export const fileTypesOf = (type: ContentType): readonly FileType[] => filesOf.get(type) ?? [];

const findByName = <Name extends string>(names: readonly Name[], text: string | null | undefined): Name | undefined => {
  const upperCase = text?.trim().toUpperCase();
  return names.find((name) => name === upperCase);
};

/** Extension of a file name; empty when there is none. */
export const extensionOf = (fileName: string): string =>
  fileName.includes('.') ? fileName.slice(fileName.lastIndexOf('.') + 1) : '';

/** Finds a file type by an extension in any letter case. */
export const fileTypeOf = (extension: string | null | undefined): FileType | undefined =>
  findByName(fileTypes, extension);

export function contentTypeOf(extension: string | null | undefined): ContentType | undefined {
  const file = fileTypeOf(extension);
  return file && contentTypes.find((type) => fileTypesOf(type).includes(file));
}
export const contentTypeOfName = (fileName: string): ContentType | undefined => contentTypeOf(extensionOf(fileName));

/** A content type by its name in any letter case. */
export const findContentType = (name: string | null | undefined): ContentType | undefined =>
  findByName(contentTypes, name);

/** Returns the caption of a content type; an unknown name is returned as it is. */
export function contentTypeText(name: string): string {
  const type = findContentType(name);
  return type ? kinds[type].text : name;
}
