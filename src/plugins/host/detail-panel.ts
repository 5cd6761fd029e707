import type { DocumentField } from '../../contract/index.ts';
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
import type { DetailForm, Details, DetailSettings } from '../core/index.ts';
import { fieldsOf, writeDetailForm } from '../documents/index.ts';

const longestDescription = 60;

/** The app's inputs for the user's entries about one document. */
export class DetailPanel extends Panel implements DetailForm {
  private readonly host: FieldHost;
  private finding: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly details: Details,
    private readonly settings: DetailSettings,
  ) {
    super(h('div', { class: 'customizedFeed' }));
    const { id, type, restrictions, isDescribed, readOnly } = settings;
    const values = new Map<string, { get(): string; set(value: string): void }>();
    this.host = {
      getValue: (fieldId) => values.get(fieldId)?.get() ?? '',
      setValue: (fieldId, value) => values.get(fieldId)?.set(value),
      itemChange: async () => {},
      findRecord: (_name, _rowId, find) => {
        this.finding = Promise.all([this.finding, find(new AbortController().signal)]);
      },
    };
    const input = (name: string, label: string, get: () => string, set: (value: string) => void): FieldSettings => {
      const fieldId = `${name}_${id}`;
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
    if (readOnly) return;
    const more = new Panel(h('details', { class: 'optionPanel' }, h('summary', {}, 'Advanced Options')));
    if (restrictions.Track_validity === 'Y') {
      const take = (text: string) => void (details.expiresOn = text);
      more.add(new VeltoDateBox(input('ExpiryDate', 'Expiry Date', () => details.expiresOn, take)));
    }
    if (restrictions.Allow_download === 'Y') {
      const take = (text: string) => void (details.mayDownload = text === 'true');
      more.add(new VeltoCheckBox(input('AllowDownload', 'Allow Download', () => String(details.mayDownload), take)));
    }
    if (more.children.length) this.add(more);
  }

  private createField({ type, lookup = '' }: DocumentField, input: FieldSettings): InputField {
    const { objName } = this.settings;
    if (type === 'date') return new VeltoDateBox(input);
    if (type !== 'lookup') return new VeltoTextBox(input);
    return new LookupField({
      ...input,
      list: (renewed) => {
        const paramXml = writeDetailForm(objName, this.details.fields);
        const request = { objName, formNo: 1, fieldName: lookup, paramXml };
        return getMVPopUpXmlString(request, `${objName}_1_${lookup}_DOC_POPHELP`, renewed);
      },
    });
  }

  /** Shows values that were changed elsewhere. The user's own entries are in `details` already. */
  refresh(): void {
    for (const input of this.children) if (input instanceof InputField) input.refresh();
  }

  async settle(): Promise<boolean> {
    const inputs = this.children.filter((input) => input instanceof InputField);
    for (const input of inputs) input.commit();
    await this.finding;
    const wrong = inputs.find(({ error }) => error);
    wrong?.control.focus();
    return !wrong;
  }

  get isEmpty(): boolean {
    return !this.children.length;
  }
}
