import type { FormField } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';

/** The field that a format draws. The editor owns the value; the format reads and reports texts. */
export interface FormatField extends Pick<FormField, 'format' | 'options'> {
  readonly fieldId: string;
  readonly label: string;
  readonly readOnly: boolean;
  /** The user has changed the value. While he is still typing, the editor only keeps it. */
  change(value: string, isTyping?: boolean): void;
}

/** The widget that a format draws. It shows the value but does not store it. */
export interface FormatView extends Widget {
  /** Shows the editor's current value, without reporting a change. */
  show(value: string): void;
  /** Why the entered text is no value; empty or undefined if it is one. The form cannot be left then. */
  readonly fault?: string;
}

export type Format = (field: FormatField) => FormatView;

const formats = new Map<string, () => Promise<Format>>();

/**
 * Registers a format from a feature's `contribution.ts`. It draws the fields whose layout has one of these formats or
 * edit styles.
 */
export function registerFormat(names: string[], load: () => Promise<Format>): void {
  for (const name of names) formats.set(name, load);
}

/** Finds the format of a field by the first word of its layout's format. The format reads further words itself. */
export const findFormat = ({ format, editStyle }: FormField): (() => Promise<Format>) | undefined =>
  formats.get(format.split(' ')[0]!) ?? formats.get(editStyle);
