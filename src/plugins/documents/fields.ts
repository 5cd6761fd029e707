import { cdata, messageOf, writeLog, xmlElement } from '../../base/index.ts';
import type { DocumentField, DocumentType } from '../../contract/index.ts';

/** Returns the own fields of a document type. If their definition cannot be read, the list is empty. */
export function fieldsOf(type: DocumentType | undefined): DocumentField[] {
  if (!type?.metaDataDef) return [];
  try {
    return (JSON.parse(type.metaDataDef) as { Details?: DocumentField[] }).Details ?? [];
  } catch (error) {
    writeLog(`Exception getCustomFieldInputPanel metaDataDef : ${messageOf(error)}`);
    return [];
  }
}

/** Writes field values as the metadata of a document: `{"Detail1": {…}}`, or the empty text if all are empty. */
export const writeFields = (fields: Record<string, string>): string =>
  Object.values(fields).some(Boolean) ? JSON.stringify({ Detail1: fields }) : '';

/** Reads the field values from a document's metadata. */
export function readFields(metadata: string): Record<string, string> {
  try {
    return (JSON.parse(metadata || '{}') as { Detail1?: Record<string, string> }).Detail1 ?? {};
  } catch {
    return {};
  }
}

/** Writes field values as the XML of a form, because the server's look-ups may depend on them. */
export function writeDetailForm(objName: string, fields: Record<string, string>): string {
  const attribute = xmlElement('attribute', { selected: 'Y', updateFlag: 'A', status: 'N', pkNames: '' });
  const values = Object.entries(fields).map(([name, value]) => `<${name}>${cdata(value)}</${name}>`);
  const row = { objContext: 1, objName, domID: 1, dbID: '', selected: 'Y' };
  const detail = xmlElement('Detail1', row, { xml: attribute + values.join('') });
  const described = (name: string, description: string, xml: string) =>
    xmlElement(name, {}, { xml: `<description>${description}</description>${xml}` });
  const header = described('Header0', 'Header0 members', detail);
  const root = described('DocumentRoot', 'Datawindow Root', described('group0', 'Group0 description', header));
  return `<?xml version='1.0' encoding='UTF-8'?>${root}`;
}
