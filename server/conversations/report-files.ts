/*
 * Serves the fixed report files under one folder path. What follows the folder in the request path
 * is the file's name.
 */
import type { Conversation } from '../suite.ts';

/** Data files of reports, by their names. */
const files: Record<string, string> = {
  'targets.csv': `Region,Quarter,Target,Looked after by
North,Q1,120000,"Iyer, Maya"
East,Q1,95000,"Iyer, Maya"
South,Q1,88000,Omar Haddad
West,Q1,64000,Omar Haddad
`,
};
const folder = 'resource/Reports/';

export const conversations: Conversation[] = [
  {
    path: folder,
    answer({ path }) {
      const name = path.slice(folder.length);
      // `Object.hasOwn` keeps inherited names such as "toString" from passing as files, so they
      // get the 404 too.
      return Object.hasOwn(files, name)
        ? { type: 'text/csv; charset=utf-8', body: files[name]! }
        : { status: 404, type: 'text/plain', body: 'No such file' };
    },
  },
];
