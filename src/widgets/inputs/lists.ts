import { checkNull, equalsIgnoreCase, messageOf, plainAlert } from '../../base/index.ts';
import { plainPophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { InputField, type FieldSettings } from './field.ts';
import { MVeltoPopHelp } from './lookup-popups.ts';

/**
 * Returns the JSON of a list: the device's copy, else the server's file. After a failure, the text is empty. `isShared`
 * means the file for all users, not the user's own.
 */
export async function loadScopeDataList(listName: string, isShared = false): Promise<string> {
  try {
    const { readScopeFile } = await import('../../offline/index.ts');
    return await readScopeFile(listName, isShared);
  } catch (error) {
    plainAlert(`RequestException : Reading json file.\n\n${messageOf(error)}`);
    return '';
  }
}

/**
 * Number of options from which a list opens in a popup with a search box. The device's own list would be slow to open
 * and long to read.
 */
const longListLength = 100;
const openingKeys = ['Enter', ' ', 'ArrowDown', 'ArrowUp'];

/** Display texts with their ids. Two options may have the same text. */
export type ListOptions = Iterable<readonly [text: string, id: string]>;

export interface ListSettings extends FieldSettings {
  options?: ListOptions;
}

/** A list box. Where several values are allowed, each chosen one becomes a token, and the box takes the next one. */
export class ListField extends InputField<HTMLSelectElement, ListSettings> {
  constructor(settings: ListSettings) {
    super(document.createElement('select'), settings, 'list');
  }

  /** Sets the options of a list that loads after its field. */
  setOptions(options: ListOptions): void {
    this.settings = { ...this.settings, options };
    this.refresh();
  }

  override refresh(): void {
    super.refresh();
    const { value, fieldId } = this;
    const { host } = this.settings;
    // The tokens show the value, so the box offers the options without it.
    if (this.tokens) this.show('');
    // The list has found the value without regard to letter case. The editor gets the spelling of the option.
    if (value && value !== host.getValue(fieldId)) host.setValue(fieldId, value);
  }

  protected override read(): string {
    return this.control.value;
  }

  protected override labelOf(value: string): string {
    return [...(this.settings.options ?? [])].find(([, id]) => equalsIgnoreCase(id, value))?.[0] ?? value;
  }

  /** A value that is no option shows as an empty one. Otherwise the browser would show the first option. */
  protected override show(value: string): void {
    const { control, fieldId } = this;
    const options = [...(this.settings.options ?? [])];
    const chosen = options.findIndex(([, id]) => equalsIgnoreCase(id, checkNull(value)));
    const isLong = options.length > longListLength;
    if (isLong) control.addEventListener('mousedown', this);
    // Each arrow key would choose another option.
    if (isLong || this.tokens) control.addEventListener('keydown', this);
    const shown = isLong ? options.slice(chosen, chosen + 1) : options;
    if (chosen < 0) shown.unshift(['', '']);
    const drawn = shown.map(([text, id], at) => Object.assign(new Option(text, id), { id: `${fieldId}_Id_${at}` }));
    control.replaceChildren(...drawn);
    control.selectedIndex = isLong ? 0 : Math.max(0, chosen);
  }

  override handleEvent(event: Event): void {
    if (event.type === 'mousedown' || openingKeys.includes((event as KeyboardEvent).key)) {
      event.preventDefault();
      this.openPopup();
    } else if (event.type !== 'keydown') super.handleEvent(event);
  }

  private openPopup(): void {
    const { label: title, options = [] } = this.settings;
    const rows = Array.from(options, ([text, id]) => ({ id, text }));
    const { tokens } = this;
    const chooseOne = ([row]: PophelpRow[]) => row && this.enter(row.id!);
    const chooseSeveral = (chosen: PophelpRow[], unlistedValues: string[]) => {
      const ids = chosen.map(({ id = '' }) => id);
      tokens!.value = [...unlistedValues, ...ids].join(this.settings.separator);
      this.enter('');
    };
    new MVeltoPopHelp(
      { ...plainPophelpAnswer, multiple: tokens !== undefined, rows },
      { title, value: this.value, columns: ['text'], onChosen: tokens ? chooseSeveral : chooseOne },
    ).show();
  }
}
