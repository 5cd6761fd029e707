/*
 * Checks which picked files a selection keeps and what it tells the user about the rest. Each
 * table row goes through a fresh `Selection`, and both the kept names and the returned message are
 * compared. A separate test covers edited pictures while the global `File` class is replaced.
 */
import { expect, test, vi } from 'vitest';
import type { FileRestrictions } from '../../contract/index.ts';
import { PickedFile, type ContentType } from '../core/index.ts';
import { Selection } from './selection.ts';

const megabyte = 1024 * 1024;
/**
 * The fixed `lastModified` makes two calls with the same name and size look like one file chosen
 * twice.
 */
const file = (name: string, size = 1) =>
  PickedFile.fromPage(new File([new Uint8Array(size)], name, { lastModified: 1 }));
/**
 * The size limit counts in megabytes: 1048576 bytes pass, and one byte more is refused.
 */
const restrictions: FileRestrictions = { MAX_FILE_SIZE: 1, FILE_NAME_LENGTH: 12, RESTRICT_SPECIAL_CHAR: '#%' };

test.each<
  [what: string, files: PickedFile[], taken: string, told: string | RegExp, room?: number, types?: ContentType[]]
>([
  ['what fits', [file('a.png'), file('B.PDF')], 'a.png B.PDF', ''],
  ['a file that is chosen twice', [file('a.png'), file('a.png')], 'a.png', ''],
  ['another kind among them', [file('a.png'), file('b.zip')], 'a.png', 'Invalid file(s) selected.\nb.zip'],
  ['nothing that fits', [file('b.zip'), file('none')], '', 'Invalid file(s) selected.'],
  ['any kind', [file('b.zip'), file('none')], 'b.zip none', '', 5, ['ANY_TYPE']],
  ['a file at the limit', [file('a.png', megabyte)], 'a.png', ''],
  ['a file over it', [file('a.png', megabyte + 1), file('b.png')], 'b.png', 'A file may have 1 MB at most.\na.png'],
  ['a long name', [file('a-long-name.png')], '', 'A file name may have 12 characters at most.\na-long-name.png'],
  ['a forbidden character', [file('50%.png')], '', 'File name should not contain these charcters [ #% ].\n50%.png'],
  [
    'more than the record takes',
    [file('a.png'), file('b.png')],
    '',
    /^Maximum limit exceeded\.\nMaximum allowed : 3, selected files : 2, Attached files : 2$/,
    1,
  ],
])('of %s', (_, files, taken, expected, room = 5, types = ['IMAGE', 'PDF']) => {
  const selection = new Selection();
  // `attached` only shows in the limit message: room 1 plus 2 attached gives "Maximum allowed :
  // 3", and two files then exceed the room, so neither is taken.
  const message = selection.add(files, { types, restrictions, room, attached: 2 });
  expect(selection.files.map(({ file: { name } }) => name).join(' ')).toBe(taken);
  expect(message).toEqual(expected instanceof RegExp ? expect.stringMatching(expected) : expected);
});

test("a picture that was edited can be sent where the shell's file service has replaced the class File", async () => {
  // An instance of this empty class has no name, size or content, so an edit built with `new File`
  // would fail the expectations below.
  vi.stubGlobal('File', class {});
  const edited = PickedFile.fromContent(new Blob(['a']), 'a.png').withContent(new Blob(['bc']));
  vi.unstubAllGlobals();
  expect([edited.name, edited.size, await (await edited.read()).text()]).toEqual(['a.png', 2, 'bc']);
});
