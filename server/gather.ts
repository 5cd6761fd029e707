/**
 * What each of these files exports under the name. A file that lacks it is named in the console and left out, so that
 * the others still answer.
 */
export const gather = <Name extends string, Part>(files: Record<string, Record<Name, Part>>, name: Name): Part[] =>
  Object.entries(files).flatMap(([file, exported]) => {
    if (name in exported) return [exported[name]];
    console.error(`${file} exports no ${name}.`);
    return [];
  });
