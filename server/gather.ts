/**
 * Collects the export `name` of all files. A file without it is reported in the console and left out, so that the
 * server still starts.
 */
export const gather = <Name extends string, Part>(files: Record<string, Record<Name, Part>>, name: Name): Part[] =>
  Object.entries(files).flatMap(([file, exported]) => {
    if (name in exported) return [exported[name]];
    console.error(`${file} exports no ${name}.`);
    return [];
  });
