import { Events } from '../../base/index.ts';
import type { FileRestrictions } from '../../contract/index.ts';
import { fileTypeOf, fileTypesOf, type ContentType, type EnteredDetails, type PickedFile } from '../core/index.ts';

/** A file that the user has chosen for a record, with the details that he enters for it. */
export interface ChosenFile extends EnteredDetails {
  readonly file: PickedFile;
  /** Percentage that has been sent; -1 while the file is not being sent. */
  progress: number;
  /** Message about the last attempt to send the file; empty if there was no error. */
  fault: string;
  /** Description that the assistant's camera gives of its picture; empty for other files. */
  cameraText: string;
}

const megabyte = 1024 * 1024;

const isAccepted = (file: PickedFile, types: readonly ContentType[]) => {
  const type = fileTypeOf(file.fileType);
  if (types.includes('ANY_TYPE')) return true;
  return type !== undefined && types.some((kind) => fileTypesOf(kind).includes(type));
};

const namesOf = (files: PickedFile[]) => files.map(({ name }) => `\n${name}`).join('');

/** Checks files against the server's restrictions. Returns the files that pass, and a message about the others. */
export function checkRestrictions(
  files: PickedFile[],
  { MAX_FILE_SIZE: size = 0, FILE_NAME_LENGTH: length = 0, RESTRICT_SPECIAL_CHAR: characters = '' }: FileRestrictions,
): { passed: PickedFile[]; message: string } {
  const forbidden = [...characters.trim()];
  const rules: [words: string, files: PickedFile[]][] = [
    [
      `A file may have ${size} MB at most.`,
      size > 0 ? files.filter((file) => file.size > Math.floor(size * megabyte)) : [],
    ],
    [
      `A file name may have ${length} characters at most.`,
      length > 0 ? files.filter(({ name }) => name.length > length) : [],
    ],
    [
      `File name should not contain these charcters [ ${characters.trim()} ].`,
      files.filter(({ name }) => forbidden.some((character) => name.includes(character))),
    ],
  ];
  const brokenRules = rules.filter(([, refused]) => refused.length);
  const refused = new Set(brokenRules.flatMap(([, wrong]) => wrong));
  return {
    passed: files.filter((file) => !refused.has(file)),
    message: brokenRules.map(([words, wrong]) => words + namesOf(wrong)).join('\n\n'),
  };
}

/** Limits for the files that can be added to a record. */
export interface Limits {
  types: readonly ContentType[];
  restrictions: FileRestrictions;
  /** Number of documents that can still be added. */
  room: number;
  /** Number of documents that the record has. */
  attached: number;
}

const isSame = (one: PickedFile, other: PickedFile) =>
  one.docId === other.docId &&
  one.name === other.name &&
  one.size === other.size &&
  one.lastModified === other.lastModified;

/** The files that the user has chosen for a record. Files that the server would refuse are not added. */
export class Selection {
  readonly events = new Events<{ change: Selection }>();
  private readonly chosen: ChosenFile[] = [];

  get files(): readonly ChosenFile[] {
    return this.chosen;
  }

  /**
   * Adds the files that are allowed, and returns a message about the others. A file that is chosen twice is added once.
   */
  add(files: PickedFile[], { types, restrictions, room, attached }: Limits, description = '', cameraText = ''): string {
    const newFiles = files.filter(
      (file, index) =>
        !this.chosen.some((chosen) => isSame(chosen.file, file)) &&
        files.findIndex((other) => isSame(other, file)) === index,
    );
    const accepted = newFiles.filter((file) => isAccepted(file, types));
    const { passed, message } = checkRestrictions(accepted, restrictions);
    if (!passed.length) return message || (newFiles.length ? 'Invalid file(s) selected.' : '');
    const count = this.chosen.length + passed.length;
    if (count > room)
      return `Maximum limit exceeded.\nMaximum allowed : ${room + attached}, selected files : ${count}, Attached files : ${attached}`;
    const blank = { fields: {}, expiresOn: '', mayDownload: false, progress: -1, fault: '', cameraText };
    this.chosen.push(...passed.map((file) => ({ ...blank, file, description, fields: {} })));
    this.emitChange();
    const invalid = newFiles.filter((file) => !accepted.includes(file));
    return [invalid.length ? `Invalid file(s) selected.${namesOf(invalid)}` : '', message].filter(Boolean).join('\n\n');
  }

  remove(...removed: ChosenFile[]): void {
    for (const chosen of removed) {
      const index = this.chosen.indexOf(chosen);
      if (index < 0) continue;
      chosen.file.releasePreview();
      this.chosen.splice(index, 1);
    }
    this.emitChange();
  }

  /** Replaces a chosen file, for instance after its picture was cropped. Its details stay. */
  replaceFile(chosen: ChosenFile, file: PickedFile): void {
    chosen.file.releasePreview();
    this.chosen[this.chosen.indexOf(chosen)] = { ...chosen, file };
    this.emitChange();
  }

  clear(): void {
    this.remove(...this.chosen);
  }

  emitChange(): void {
    this.events.emit('change', this);
  }
}
