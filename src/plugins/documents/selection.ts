import { Events } from '../../base/index.ts';
import type { FileRestrictions } from '../../contract/index.ts';
import { fileTypeOf, fileTypesOf, type ContentType, type Details, type PickedFile } from '../core/index.ts';

/** A file that the user has chosen, with what he says about it. */
export interface Chosen extends Details {
  readonly file: PickedFile;
  /** How far it has gone, in percent; -1 while it rests. */
  progress: number;
  /** Why it was not taken; it stays chosen. */
  fault: string;
  /** What the assistant's camera has seen in the picture; empty for other files. */
  seen: string;
}

const megabyte = 1024 * 1024;

const isAccepted = (file: PickedFile, types: readonly ContentType[]) => {
  const type = fileTypeOf(file.fileType);
  if (types.includes('ANY_TYPE')) return true;
  return type !== undefined && types.some((kind) => fileTypesOf(kind).includes(type));
};

const namesOf = (files: PickedFile[]) => files.map(({ name }) => `\n${name}`).join('');

/** Checks files against the server's restrictions. Gives the files that pass, and a message about the others. */
export function checkRestrictions(
  files: PickedFile[],
  { MAX_FILE_SIZE: size = 0, FILE_NAME_LENGTH: length = 0, RESTRICT_SPECIAL_CHAR: characters = '' }: FileRestrictions,
): { passed: PickedFile[]; message: string } {
  const forbidden = [...characters.trim()];
  const faults: [words: string, files: PickedFile[]][] = [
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
  const found = faults.filter(([, refused]) => refused.length);
  const refused = new Set(found.flatMap(([, wrong]) => wrong));
  return {
    passed: files.filter((file) => !refused.has(file)),
    message: found.map(([words, wrong]) => words + namesOf(wrong)).join('\n\n'),
  };
}

export interface Limits {
  types: readonly ContentType[];
  restrictions: FileRestrictions;
  /** How many more documents the record takes, and how many it has. */
  room: number;
  attached: number;
}

const isSame = (one: PickedFile, other: PickedFile) =>
  one.docId === other.docId &&
  one.name === other.name &&
  one.size === other.size &&
  one.lastModified === other.lastModified;

/** The files that the user has chosen for a record. What cannot be taken is refused before it leaves the device. */
export class Selection {
  readonly events = new Events<{ change: Selection }>();
  private readonly chosen: Chosen[] = [];

  get files(): readonly Chosen[] {
    return this.chosen;
  }

  /**
   * Adds the files that are allowed, and gives a message about the others. A file that is chosen twice is added once.
   */
  add(files: PickedFile[], { types, restrictions, room, attached }: Limits, description = '', seen = ''): string {
    const fresh = files.filter(
      (file, index) =>
        !this.chosen.some((known) => isSame(known.file, file)) &&
        files.findIndex((other) => isSame(other, file)) === index,
    );
    const wanted = fresh.filter((file) => isAccepted(file, types));
    const { passed, message } = checkRestrictions(wanted, restrictions);
    if (!passed.length) return message || (fresh.length ? 'Invalid file(s) selected.' : '');
    const count = this.chosen.length + passed.length;
    if (count > room)
      return `Maximum limit exceeded.\nMaximum allowed : ${room + attached}, selected files : ${count}, Attached files : ${attached}`;
    const blank = { fields: {}, expiresOn: '', mayDownload: false, progress: -1, fault: '', seen };
    this.chosen.push(...passed.map((file) => ({ ...blank, file, description, fields: {} })));
    this.changed();
    const others = fresh.filter((file) => !wanted.includes(file));
    return [others.length ? `Invalid file(s) selected.${namesOf(others)}` : '', message].filter(Boolean).join('\n\n');
  }

  remove(...leaving: Chosen[]): void {
    for (const chosen of leaving) {
      const place = this.chosen.indexOf(chosen);
      if (place < 0) continue;
      chosen.file.letGo();
      this.chosen.splice(place, 1);
    }
    this.changed();
  }

  /** Another content for a file, as after cropping a picture. What the user has said about it stays. */
  change(chosen: Chosen, file: PickedFile): void {
    chosen.file.letGo();
    this.chosen[this.chosen.indexOf(chosen)] = { ...chosen, file };
    this.changed();
  }

  clear(): void {
    this.remove(...this.chosen);
  }

  changed(): void {
    this.events.emit('change', this);
  }
}
