/*
 * Builds the inputs for what a user says about one document, and converts the values of its fields
 * to and from JSON and into XML. The panel gets the document type's own fields by parsing their
 * definition, and adds a description, expiry date and download permission where the settings call
 * for them. Its inputs share one host, whose getters and setters work directly on the caller's
 * details object, so nothing has to be copied back. Lookups send the current values along as XML.
 */
import { cdata, messageOf, VeltoConstants, writeLog, xmlElement } from '../../base/index.ts';
import type { DocumentField, DocumentType, FileRestrictions } from '../../contract/index.ts';
import { h, Panel } from '../../kit/index.ts';
import {
  getMVPopUpXmlString,
  InputField,
  LookupField,
  VeltoCheckBox,
  VeltoDateBox,
  VeltoTextBox,
  type FieldHost,
  type FieldSettings,
} from '../../widgets/index.ts';
import type { Chosen } from './selection.ts';

/** What a user says about a document. */
export type Details = Pick<Chosen, 'description' | 'fields' | 'expiresOn' | 'mayDownload'>;

/** The document type's own fields; none where the server defines none, or in a form that nobody can read. */
export function fieldsOf(type: DocumentType | undefined): DocumentField[] {
  // A missing type or an empty definition gives an empty list without a log entry; a definition
  // that fails to parse leaves one.
  if (!type?.metaDataDef) return [];
  try {
    return (JSON.parse(type.metaDataDef) as { Details?: DocumentField[] }).Details ?? [];
  } catch (error) {
    writeLog(`Exception getCustomFieldInputPanel metaDataDef : ${messageOf(error)}`);
    return [];
  }
}

/** `{"Detail1": {…}}`, as values travel with their document; the empty text where there are none. */
export const writeFields = (fields: Record<string, string>): string =>
  Object.values(fields).some(Boolean) ? JSON.stringify({ Detail1: fields }) : '';

export function readFields(metadata: string): Record<string, string> {
  try {
    // Empty metadata is read as an empty object and so gives no values, as does JSON without
    // Detail1. Text that cannot be parsed ends the same way, without a log entry.
    return (JSON.parse(metadata || '{}') as { Detail1?: Record<string, string> }).Detail1 ?? {};
  } catch {
    return {};
  }
}

/** The values as a form, for lookups that depend on them. */
export function writeDetailForm(objName: string, fields: Record<string, string>): string {
  const attribute = xmlElement('attribute', { selected: 'Y', updateFlag: 'A', status: 'N', pkNames: '' });
  // Each value becomes an element named after its field: qty with the value 5 gives a qty element
  // around 5.
  const values = Object.entries(fields).map(([name, value]) => `<${name}>${cdata(value)}</${name}>`);
  const row = { objContext: 1, objName, domID: 1, dbID: '', selected: 'Y' };
  const detail = xmlElement('Detail1', row, { xml: attribute + values.join('') });
  const described = (name: string, description: string, xml: string) =>
    xmlElement(name, {}, { xml: `<description>${description}</description>${xml}` });
  // The form is built from the inside out: Detail1 goes into Header0, that into group0, and that
  // into DocumentRoot.
  const header = described('Header0', 'Header0 members', detail);
  const root = described('DocumentRoot', 'Datawindow Root', described('group0', 'Group0 description', header));
  return `<?xml version='1.0' encoding='UTF-8'?>${root}`;
}

interface DetailSettings {
  /** Tells the inputs of several documents apart. */
  id: string;
  objName: string;
  type: DocumentType | undefined;
  restrictions: FileRestrictions;
  /** Whether the host wants descriptions. */
  isDescribed: boolean;
  readOnly?: boolean;
}

const longestDescription = 60;

/** Inputs for what a user says about one document. Every change is in `details` at once. */
export class DetailPanel extends Panel {
  private readonly host: FieldHost;

  constructor(
    private readonly details: Details,
    private readonly settings: DetailSettings,
  ) {
    super(h('div', { class: 'customizedFeed' }));
    const { id, type, restrictions, isDescribed, readOnly } = settings;
    const values = new Map<string, { get(): string; set(value: string): void }>();
    // The host finds the getter or setter of an input by its field id. An unknown id reads as the
    // empty text, and setting it does nothing.
    this.host = {
      getValue: (fieldId) => values.get(fieldId)?.get() ?? '',
      setValue: (fieldId, value) => values.get(fieldId)?.set(value),
      itemChange: async () => {},
    };
    const input = (name: string, label: string, get: () => string, set: (value: string) => void): FieldSettings => {
      const fieldId = `${name}_${id}`;
      // The key must be the same id that the settings below carry, or the host would not find the
      // entry.
      values.set(fieldId, { get, set });
      return { fieldId, label, host: this.host, readOnly };
    };
    if (isDescribed) {
      const settled = input(
        'DESCR',
        'Description',
        () => details.description,
        (text) => (details.description = text),
      );
      this.add(new VeltoTextBox({ ...settled, maxLength: longestDescription }));
    }
    for (const field of fieldsOf(type)) {
      const { name, label } = field;
      const take = (text: string) => void (details.fields[name] = text);
      this.add(
        this.createField(
          field,
          input(name, label, () => details.fields[name] ?? '', take),
        ),
      );
    }
    // The description and the type's own fields are in place by now, marked as read-only. The
    // options below are left out altogether.
    if (readOnly) return;
    const more = new Panel(h('details', { class: 'optionPanel' }, h('summary', {}, 'Advanced Options')));
    if (restrictions.Track_validity === 'Y') {
      const take = (text: string) => void (details.expiresOn = text);
      more.add(new VeltoDateBox(input('ExpiryDate', 'Expiry Date', () => details.expiresOn, take)));
    }
    if (restrictions.Allow_download === 'Y') {
      // Inputs deal in text, so the flag travels as a word. Only the exact text true sets it;
      // anything else, even the empty text, clears it.
      const take = (text: string) => void (details.mayDownload = text === 'true');
      more.add(new VeltoCheckBox(input('AllowDownload', 'Allow Download', () => String(details.mayDownload), take)));
    }
    // With neither restriction set to Y this would be a heading without content. Leaving it out
    // also lets isEmpty be true.
    if (more.children.length) this.add(more);
  }

  private createField({ type, lookup = '' }: DocumentField, input: FieldSettings): InputField {
    const { objName } = this.settings;
    if (type === 'date') return new VeltoDateBox({ ...input, format: VeltoConstants.displayDateFormat });
    // Any type other than date and lookup, even an unknown one, gets a plain text box.
    if (type !== 'lookup') return new VeltoTextBox(input);
    return new LookupField({
      ...input,
      list: (renewed) => {
        // The fields are read on each call, so the request holds what the other inputs contain at
        // that moment.
        const paramXml = writeDetailForm(objName, this.details.fields);
        const request = { objName, formNo: 1, fieldName: lookup, paramXml };
        return getMVPopUpXmlString(request, `${objName}_1_${lookup}_DOC_POPHELP`, renewed);
      },
    });
  }

  /** Shows what has come from elsewhere; what the user has typed is in `details` already. */
  refresh(): void {
    for (const input of this.children) if (input instanceof InputField) input.refresh();
  }

  get isEmpty(): boolean {
    return !this.children.length;
  }
}
