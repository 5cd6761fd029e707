const files = import.meta.glob<string>(
  [
    '../../../node_modules/pdfjs-dist/cmaps/*.bcmap',
    '../../../node_modules/pdfjs-dist/{standard_fonts,wasm}/*.{pfb,ttf,wasm,js}',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
);
const addresses = new Map(
  Object.entries(files).map(([path, address]) => [path.slice(path.lastIndexOf('/') + 1), address]),
);

/** The URL of a file that the PDF library needs, as the build has named it. */
export const addressOf = (fileName: string): string | undefined => addresses.get(fileName);
