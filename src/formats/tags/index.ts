import { h, Widget } from '../../kit/index.ts';
import { splitPastedLines, Tokens, type FormatField, type FormatView } from '../../widgets/index.ts';
import './tags.css';

/** A tag of the field's value, where it reads "type:2:Call back": the prefix "type", its kind's key, and its words. */
interface Tag {
  prefix: string;
  type: string;
  words: string;
}
const readTag = (text: string): Tag => {
  const [prefix = '', type = '', ...words] = text.split(':');
  return { prefix, type, words: words.join(':').trim() };
};
/** Replaces the characters that separate tags and their parts. */
const cleanWords = (text: string) => text.replace(/[,:\s]+/g, ' ').trim();
const writeTag = ({ prefix, type, words }: Tag) => [prefix, type, cleanWords(words)].join(':');

interface TagKind {
  key: string;
  name: string;
  colour: string;
}
/**
 * Reads the kinds from the layout's options: by key, a name and a colour such as "Urgent, #c62828". Number keys come
 * first.
 */
const readKinds = (options: FormatField['options']): TagKind[] =>
  Object.entries(Object.fromEntries(options ?? [])).map(([key, description]) => {
    const comma = description.indexOf(',');
    return { key, name: description.slice(0, Math.max(comma, 0)).trim(), colour: description.slice(comma + 1).trim() };
  });

/** Short texts, each of a kind with a colour of its own. A comma or Enter ends one. */
export class TagInput extends Widget implements FormatView {
  private readonly kinds: TagKind[];
  private readonly tokens: Tokens;
  private readonly box: HTMLInputElement;

  constructor(private readonly field: FormatField) {
    super(h('div', { class: 'tagInput' }));
    const { label, readOnly, options, change } = field;
    this.kinds = readKinds(options);
    this.tokens = new Tokens(this.element, {
      label,
      readOnly,
      separator: ',',
      labelOf: (text) => readTag(text).words,
      draw: (text, put) => this.drawTag(readTag(text), put),
      onChange: () => change(this.tokens.value),
    });
    const placeholder = 'Enter comma for multiple values';
    this.box = h('input', { class: 'inputTag formatText', 'aria-label': `Add to ${label}`, placeholder });
    if (readOnly) return;
    this.element.append(this.box);
    splitPastedLines(this.box, ',');
    this.box.addEventListener('input', () => this.box.value.includes(',') && this.add(true));
    this.box.addEventListener('change', () => this.add(false));
    this.box.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || event.isComposing) return;
      event.preventDefault();
      this.add(true);
    });
  }

  show(value: string): void {
    this.tokens.value = value;
  }

  /** Makes tags of the typed text. While the user is typing, a text that already is a tag stays in the box. */
  private add(isTyping: boolean): void {
    const presentLabels = this.tokens.labels;
    const typed = this.box.value.split(',').map(cleanWords);
    const added = [...new Set(typed.filter(Boolean))].map((words) => ({
      prefix: 'type',
      type: this.kinds[0]?.key ?? '',
      words,
    }));
    const newTags = added.filter(({ words }) => !presentLabels.includes(words));
    this.box.value = isTyping && added.length === 1 && !newTags.length ? added[0]!.words : '';
    if (!newTags.length) return;
    // Unlike `tokens.add`, this keeps a tag that differs from another one only in its capital letters.
    this.tokens.value = [this.tokens.value, ...newTags.map(writeTag)].filter(Boolean).join(',');
    this.field.change(this.tokens.value);
  }

  private drawTag(tag: Tag, setText: (text: string) => void): Node[] {
    const kind = this.kinds.find(({ key }) => key === tag.type);
    const style = kind ? `color: ${CSS.supports('color', kind.colour) ? kind.colour : 'inherit'}` : '';
    if (this.field.readOnly)
      return [h('p', {}, tag.words, ...(kind ? [' ', h('span', { class: 'tagKind', style }, kind.name)] : []))];
    const words = h('input', { class: 'inputSpan', 'aria-label': 'Text', value: tag.words });
    words.addEventListener('change', () => setText(writeTag(Object.assign(tag, { words: words.value }))));
    const list = h('select', { class: 'tagKind', 'aria-label': `Type of ${tag.words}`, style });
    const offeredKinds =
      kind || !tag.type ? this.kinds : [{ key: tag.type, name: tag.type, colour: '' }, ...this.kinds];
    list.append(
      ...offeredKinds.map(({ key, name }) => h('option', { value: key, selected: key === tag.type }, name || key)),
    );
    list.addEventListener('change', () => {
      list.style.color = this.kinds.find(({ key }) => key === list.value)?.colour ?? '';
      setText(writeTag(Object.assign(tag, { type: list.value })));
    });
    return [words, list];
  }
}
