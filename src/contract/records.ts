import { xmlElement } from '../base/index.ts';

/**
 * A record of texts that travels as the attributes of one element. A missing attribute has the text of the blank
 * record.
 */
export function attributeRecord<Texts extends Record<string, string>>(tag: string, blank: Texts) {
  const names = Object.keys(blank);
  return {
    of: (attributes: Partial<Texts>): Texts => ({ ...blank, ...attributes }),
    read: (element: Element): Texts =>
      Object.fromEntries(names.map((name) => [name, element.getAttribute(name) ?? blank[name]])) as Texts,
    readAll(parent: Document | Element): Texts[] {
      return [...parent.getElementsByTagName(tag)].map(this.read);
    },
    write: (record: Partial<Texts>, xml = ''): string =>
      xmlElement(tag, Object.fromEntries(names.map((name) => [name, record[name] || null])), { xml }),
  };
}

/**
 * Parses JSON whose members are texts, but for the named ones, which are numbers. Servers may write a number as a text,
 * a code as a number, and `null` for an empty text.
 */
export const parseRecords = (json: string, numbers: readonly string[]): unknown =>
  JSON.parse(json, (name, value: unknown) => {
    if (typeof value === 'boolean' || (typeof value === 'object' && value !== null)) return value;
    return numbers.includes(name) ? Number(value) || 0 : String(value ?? '');
  });
