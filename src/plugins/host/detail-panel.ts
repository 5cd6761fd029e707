/*
 * Builds the inputs for one document's entries and writes what the user types straight into the
 * `details` object that the caller passed in, so there is no separate step that collects values.
 * Each input gets an id under which a getter and a setter are registered, and the shared host
 * reaches `details` through these. Lookups that inputs start through the host are gathered in one
 * promise. `resolveNames` waits for it before it reports whether the entries are valid.
 */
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
import type { DetailForm, EnteredDetails, DetailFormSettings } from '../core/index.ts';
import { fieldsOf, writeDetailForm } from '../documents/index.ts';

/**
 * Limits the description only; the text boxes for the type's own fields are given no maximum.
 */
const longestDescription = 60;

/** The app's inputs for the user's entries about one document. */
export class DetailPanel extends Panel implements DetailForm {
  private readonly host: FieldHost;
  /** Resolves when the names that the user has typed are looked up. */
  private lookups: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly details: EnteredDetails,
    private readonly settings: DetailFormSettings,
  ) {
    super(h('div', { class: 'customizedFeed' }));
    const { id, type, restrictions, hasDescription, readOnly } = settings;
    const values = new Map<string, { get(): string; set(value: string): void }>();
    // An id that was never registered reads as empty text, and setting it does nothing.
    this.host = {
      getValue: (fieldId) => values.get(fieldId)?.get() ?? '',
      setValue: (fieldId, value) => values.get(fieldId)?.set(value),
      itemChange: async () => {},
      findRecord: (_name, _rowId, find) => {
        // The new promise includes the former one, so a lookup that starts while another still
        // runs doesn't replace it. The signal given to `find` is never aborted.
        this.lookups = Promise.all([this.lookups, find(new AbortController().signal)]);
      },
    };
    const addField = (name: string, label: string, get: () => string, set: (value: string) => void): FieldSettings => {
      // With the settings' id "D5", the description's input gets the id "DESCR_D5".
      const fieldId = `${name}_${id}`;
      values.set(fieldId, { get, set });
      return { fieldId, label, host: this.host, readOnly };
    };
    if (hasDescription) {
      const description = addField(
        'DESCR',
        'Description',
        () => details.description,
        (text) => (details.description = text),
      );
      this.add(new VeltoTextBox({ ...description, maxLength: longestDescription }));
    }
    for (const field of fieldsOf(type)) {
      const { name, label } = field;
      const set = (text: string) => void (details.fields[name] = text);
      this.add(
        this.createField(
          field,
          addField(name, label, () => details.fields[name] ?? '', set),
        ),
      );
    }
    // Read-only forms end here, without the advanced inputs, whatever the restrictions allow.
    if (readOnly) return;
    const advanced = new Panel(h('details', { class: 'optionPanel' }, h('summary', {}, 'Advanced Options')));
    if (restrictions.Track_validity === 'Y') {
      const set = (text: string) => void (details.expiresOn = text);
      advanced.add(new VeltoDateBox(addField('ExpiryDate', 'Expiry Date', () => details.expiresOn, set)));
    }
    if (restrictions.Allow_download === 'Y') {
      // The checkbox exchanges text, not a boolean: "true" gives true, and other text gives false.
      const set = (text: string) => void (details.mayDownload = text === 'true');
      advanced.add(
        new VeltoCheckBox(addField('AllowDownload', 'Allow Download', () => String(details.mayDownload), set)),
      );
    }
    // Left out when it has no inputs, because `isEmpty` counts children and an empty group would
    // make the panel seem filled.
    if (advanced.children.length) this.add(advanced);
  }

  private createField({ type, lookup = '' }: DocumentField, input: FieldSettings): InputField {
    const { objName } = this.settings;
    if (type === 'date') return new VeltoDateBox(input);
    // Types other than "date" and "lookup" fall back to a plain text box.
    if (type !== 'lookup') return new VeltoTextBox(input);
    return new LookupField({
      ...input,
      list: (renewed) => {
        // Written when the list is requested, not when the field is created, so the request
        // carries the entries as they are then.
        const paramXml = writeDetailForm(objName, this.details.fields);
        const request = { objName, formNo: 1, fieldName: lookup, paramXml };
        return getMVPopUpXmlString(request, `${objName}_1_${lookup}_DOC_POPHELP`, renewed);
      },
    });
  }

  /** All inputs, also those inside "Advanced Options". */
  private get inputs(): InputField[] {
    const groups = this.children.flatMap((child) => (child instanceof Panel ? child.children : [child]));
    return groups.filter((child) => child instanceof InputField);
  }

  /** Shows values that were changed elsewhere. The user's own entries are in `details` already. */
  refresh(): void {
    for (const input of this.inputs) input.refresh();
  }

  /**
   * The order matters: committing may start lookups, so `lookups` is read only afterwards, and
   * faults are checked once these have ended. The first input with a fault gets the focus, and the
   * result is then false.
   */
  async resolveNames(): Promise<boolean> {
    const { inputs } = this;
    for (const input of inputs) input.commit();
    await this.lookups;
    const invalid = inputs.find(({ shownFault }) => shownFault);
    invalid?.control.focus();
    return !invalid;
  }

  get isEmpty(): boolean {
    return !this.children.length;
  }
}
