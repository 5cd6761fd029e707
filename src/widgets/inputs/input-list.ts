import { debugLog, messageOf } from '../../base/index.ts';
import { matchingItems, readPophelpAnswer } from '../../contract/index.ts';
import { SuggestBox } from './suggest-box.ts';
import { VeltoTextBox, type TextSettings } from './text.ts';

export interface InputListSettings extends TextSettings {
  /** Texts to choose from, or the answer of a look-up that holds them. */
  suggestions?: readonly string[];
  pophelpXml?: string;
  /** Asks the look-up for the typed text. */
  lookup?(typed: string, signal: AbortSignal): Promise<string>;
}

const notAdded = 'Choose from the list, or press Enter to add this text';

/** A box whose picked suggestions become tokens. A suggestion reads "value - key", its token "key - value". */
export class InputListWidget extends VeltoTextBox<InputListSettings> {
  constructor(settings: InputListSettings) {
    // A picked text may hold commas.
    super({ separator: '~~', ...settings });
    this.control.addEventListener('focus', () => this.createSuggestBox(), { once: true });
  }

  /** Leaving the field does not add a text that was typed but not picked. */
  override handleEvent(event: Event): void {
    if (event.type !== 'change' || !event.isTrusted) super.handleEvent(event);
    else this.shownFault = this.fault;
  }

  /** A text that was not added would be missing in the value. */
  override get fault(): string {
    return this.control.value.trim() ? notAdded : super.fault;
  }

  private createSuggestBox(): void {
    const { suggestions, pophelpXml = '', lookup } = this.settings;
    const texts = suggestions ?? this.getparsing(pophelpXml);
    const box = new SuggestBox<string>(this.control as HTMLInputElement, {
      minLength: texts.length ? 0 : 1,
      find: async (typed, signal) =>
        matchingItems(lookup ? this.getparsing(await lookup(typed, signal)) : texts, typed, (text) => text),
      draw: (text) => [text],
      pick: (text) => this.enter(text),
    });
    this.onDispose(() => box.dispose());
    // When an option is marked, the suggest box has already handled the key.
    this.listen(this.control, 'keydown', (event) => {
      const isPlain = event.key === 'Enter' && !event.defaultPrevented && !event.isComposing;
      if (!isPlain || !this.control.value.trim()) return;
      event.preventDefault();
      this.enter(this.control.value);
    });
  }

  protected override labelOf(text: string): string {
    // Suggestions have these spaces. A typed text with a hyphen stays as it is.
    const [value = '', key] = text.split(' - ').map((part) => part.trim());
    return key === undefined ? value : `${key} - ${value}`;
  }

  /** Returns the suggestions in a look-up's answer. Each is its second column, " - " and its first. */
  getparsing(xml: string): string[] {
    if (!xml) return [];
    try {
      return readPophelpAnswer(xml).rows.map((row) => {
        const [key = '', value = ''] = Object.values(row);
        return `${value} - ${key}`;
      });
    } catch (error) {
      debugLog(` Exception in  getparsing(String xmlMetadata)${messageOf(error)}`);
      return [];
    }
  }
}
