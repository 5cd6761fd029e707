import { entryOfArgument, readArgument, writeArgument } from '../../contract/index.ts';
import { h } from '../../kit/index.ts';
import { FieldValues, InputField, type FieldHost, type FieldSettings, type TextSettings } from '../../widgets/index.ts';

interface ArgumentSettings extends FieldSettings {
  /** Texts of the argument types that the field offers, by type. */
  types: ReadonlyMap<string, string>;
  /** Creates an input for values of the argument, with their look-up. */
  createPart(settings: TextSettings): InputField;
}

/**
 * A field that asks, for instance, for the sites that a report is about. The user first chooses a type of argument from
 * a list. The inputs of this type stand beside it: one for several values, two for a range, or none. The value has the
 * type in front: "site_code_range=S001,S004".
 */
export class ArgumentField extends InputField<HTMLSelectElement, ArgumentSettings> {
  declare private parts: InputField[] | undefined;
  declare private shownType: string;
  declare private area: HTMLElement;

  constructor(settings: ArgumentSettings) {
    super(h('select'), settings, 'list');
    this.onDispose(() => this.dropParts());
  }

  private dropParts(): void {
    for (const part of this.parts ?? []) part.dispose();
  }

  protected override read(): string {
    const values = (this.parts ?? []).map(({ value }) => value);
    return writeArgument({ type: this.control.value, values: values.join().split(',') });
  }

  protected override show(value: string): void {
    // As long as nothing is entered for the chosen type, the field's value is empty. The type must stay chosen then.
    if (this.parts && value === this.read()) return;
    const { type, values } = readArgument(value);
    const { types } = this.settings;
    const isOffered = types.has(type);
    const options = isOffered ? [...types] : [['', ''] as const, ...types];
    this.control.replaceChildren(...options.map(([code, text]) => new Option(text, code)));
    this.control.value = isOffered ? type : '';
    this.showParts(isOffered ? values : []);
  }

  private showParts(values: string[]): void {
    const type = (this.shownType = this.control.value);
    this.dropParts();
    this.parts = type ? this.createParts(type, values) : [];
    if (!this.area) this.element.append((this.area = h('div', { class: 'argumentParts' })));
    this.area.replaceChildren(...this.parts.map(({ element }) => element));
  }

  private createParts(type: string, values: string[]): InputField[] {
    const { createPart, readOnly, types } = this.settings;
    const entry = entryOfArgument(type);
    const isRange = entry === 'range';
    if (entry === 'none' && !values.length) return [];
    const partValues = isRange ? [values[0] ?? '', values[1] ?? ''] : [values.join()];
    const host = this.createPartHost(partValues);
    return partValues.map((_, at) => {
      const part = createPart({
        fieldId: this.partId(at),
        host,
        label: isRange ? ['From', 'To'][at] : undefined,
        separator: isRange ? undefined : ',',
        readOnly: readOnly || entry === 'none',
      });
      if (!isRange) part.control.ariaLabel = types.get(type)!;
      return part;
    });
  }

  private partId(at: number): string {
    return `${this.fieldId}-${at + 1}`;
  }

  /** Creates the host that keeps the values of the parts, and reports their changes as changes of the field. */
  private createPartHost(values: string[]): FieldHost {
    const { host } = this.settings;
    const partValues = new FieldValues(values.map((value, at) => [this.partId(at), value]));
    const [, , name = ''] = this.fieldId.split('.');
    return {
      getValue: (fieldId) => partValues.get(fieldId) ?? host.getValue(fieldId),
      setValue: (fieldId, value) => {
        partValues.set(fieldId, value);
        this.storeValue();
      },
      itemChange: async () => super.commit(),
      setFault: (_, message) => host.setFault?.(this.fieldId, message),
      repeatsSearches: host.repeatsSearches,
      findRecord: host.findRecord && ((_, rowId, find) => host.findRecord!(name, rowId, find)),
    };
  }

  override handleEvent(event: Event): void {
    if (this.control.value !== this.shownType) this.showParts([]);
    super.handleEvent(event);
  }

  override commit(): void {
    for (const part of this.parts ?? []) part.commit();
    super.commit();
  }

  protected override faultOf(): string {
    return this.parts?.find(({ fault }) => fault)?.fault ?? '';
  }

  /** A part shows its own fault. */
  override get shownFault(): string {
    return super.shownFault || (this.parts?.find(({ shownFault }) => shownFault)?.shownFault ?? '');
  }
  override set shownFault(message: string) {
    super.shownFault = this.parts?.some(({ shownFault }) => shownFault === message) ? '' : message;
  }
}
