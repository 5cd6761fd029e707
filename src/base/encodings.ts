/** Names of an encoding in an XML declaration, and in the `meta` element of a web page. */
const declarations = [
  /^\s*<\?xml[^>]*?\bencoding\s*=\s*["']([\w.:-]+)/i,
  /<meta\b[^>]*?\bcharset\s*=\s*["']?([\w.:-]+)/i,
];
/** Number of bytes in which such a name has to stand, as in browsers. */
const declarationLength = 1024;

function decode(bytes: ArrayBuffer, encoding: string): string | null {
  try {
    return new TextDecoder(encoding).decode(bytes);
  } catch {
    // The browser does not know this encoding.
    return null;
  }
}

/**
 * Reads an answer or a file of the server in the encoding that its type names. Without one, the XML declaration or the
 * `meta` element of the text counts, and then UTF-8.
 */
export async function readText(source: Response | Blob): Promise<string> {
  const type = source instanceof Response ? (source.headers.get('content-type') ?? '') : source.type;
  const bytes = await source.arrayBuffer();
  const [, named = ''] = /\bcharset\s*=\s*["']?([\w.:-]+)/i.exec(type) ?? [];
  const beginning = named ? '' : decode(bytes.slice(0, declarationLength), 'latin1')!;
  const declared = declarations.map((declaration) => declaration.exec(beginning)?.[1]).find(Boolean);
  return decode(bytes, named || declared || 'utf-8') ?? decode(bytes, 'utf-8')!;
}
