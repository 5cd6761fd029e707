import { h } from '../../kit/index.ts';
import { InputField, type FieldSettings } from '../../widgets/index.ts';

interface PartsSettings extends FieldSettings {
  /** Label of each part, by its name. */
  parts: ReadonlyMap<string, string>;
}

/**
 * A field that keeps several values, such as the lines of an address, as one JSON object. If only the value with the
 * field's own name is filled in, it is kept as plain text.
 */
export class VeltoMultiLayoutWidget extends InputField<HTMLDivElement, PartsSettings> {
  declare private values: Record<string, string>;

  constructor(settings: PartsSettings) {
    super(h('div', { role: 'group', 'aria-label': settings.label }), settings, 'custom');
  }

  private get ownName(): string {
    return this.fieldId.slice(this.fieldId.lastIndexOf('.') + 1);
  }

  protected override read(): string {
    const filled = Object.entries(this.values).filter(([, value]) => value);
    if (!filled.length) return '';
    return filled.length === 1 && filled[0]![0] === this.ownName
      ? filled[0]![1]
      : JSON.stringify(Object.fromEntries(filled));
  }

  protected override show(value: string): void {
    this.values = this.parse(value);
    const { parts, readOnly } = this.settings;
    const rows = Array.from(parts, ([name, label]) => {
      const box = h('input', { value: this.values[name] ?? '', readonly: readOnly });
      box.addEventListener('input', () => (this.values[name] = box.value.trim()));
      return h('label', { class: 'layoutPart' }, label, box);
    });
    this.control.replaceChildren(...rows);
  }

  private parse(value: string): Record<string, string> {
    try {
      const parsed: unknown = JSON.parse(value);
      if (parsed && typeof parsed === 'object' && !Array.isArray(parsed))
        return { ...parsed } as Record<string, string>;
    } catch {
      // The value is a plain text.
    }
    return value ? { [this.ownName]: value } : {};
  }
}
