import type { FormField } from '../../contract/index.ts';
import type { Widget } from '../../kit/index.ts';

/** A field as its format knows it. The editor owns the value: a format gets a text and hands texts back. */
export interface FormatField extends Pick<FormField, 'format' | 'options'> {
  readonly fieldId: string;
  readonly label: string;
  readonly readOnly: boolean;
  /** The user has changed the value. While he is still typing, the editor only keeps it. */
  change(value: string, isTyping?: boolean): void;
}

/** What a format draws. It holds no value, only how one shows. */
export interface FormatView extends Widget {
  /** Draws what the editor has by now, and reports nothing. */
  show(value: string): void;
}

export type Format = (field: FormatField) => FormatView;

const formats = new Map<string, () => Promise<Format>>();

/** For a feature's `contribution.ts`: who draws the fields whose layout tells one of these formats or edit styles. */
export function registerFormat(names: string[], load: () => Promise<Format>): void {
  for (const name of names) formats.set(name, load);
}

/** A format may have words behind its name, which it reads itself: "[yesno] slider-orange". */
export const findFormat = ({ format, editStyle }: FormField): (() => Promise<Format>) | undefined =>
  formats.get(format.split(' ')[0]!) ?? formats.get(editStyle);
