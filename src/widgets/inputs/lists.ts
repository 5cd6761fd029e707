import {
  checkNull,
  DynamicHashMap,
  equalsIgnoreCase,
  messageOf,
  parseDataModelJsonToOptionMap,
  plainAlert,
} from '../../base/index.ts';
import { plainPophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { VeltoStorage } from '../../storage/index.ts';
import { InputField, type FieldSettings } from './field.ts';
import { MVeltoPopHelp } from './lookup-popups.ts';

/** Gives the JSON of a list from what the device holds for a form; the empty text when it has none. */
export type ListHolder = (listName: string) => string | Promise<string>;

/** The JSON of a list: the device's copy, else the server's file. The empty text when there is none to be had. */
export async function loadScopeDataList(listName: string, isShared = false): Promise<string> {
  try {
    const { readScopeFile } = await import('../../offline/index.ts');
    return await readScopeFile(listName, isShared);
  } catch (error) {
    plainAlert(`RequestException : Reading json file.\n\n${messageOf(error)}`);
    return '';
  }
}

/** Display text to id, for a list field. What a form's holder gives is kept for the times without it. */
export async function loadOptions(listName: string, holder?: ListHolder): Promise<DynamicHashMap<string>> {
  const json = holder ? await holder(listName) : await loadScopeDataList(listName);
  if (holder && json) await VeltoStorage.setItem(listName, json);
  return json ? parseDataModelJsonToOptionMap(json) : new DynamicHashMap<string>();
}

/** From here on a list is searched in a popup: a device's own list takes long to open, and longer to read. */
const longList = 100;
const opening = ['Enter', ' ', 'ArrowDown', 'ArrowUp'];

export interface ListSettings extends FieldSettings {
  /** Display text to id. */
  options?: ReadonlyMap<string, string>;
}

/** A list box. */
export class ListField extends InputField<HTMLSelectElement, ListSettings> {
  constructor(settings: ListSettings) {
    super(document.createElement('select'), settings, 'list');
  }

  /** For a list that arrives after its field. */
  setOptions(options: ReadonlyMap<string, string>): void {
    this.settings = { ...this.settings, options };
    this.refresh();
  }

  override refresh(): void {
    super.refresh();
    const { value, fieldId } = this;
    const { host } = this.settings;
    // The list knows how the value is spelled.
    if (value && value !== host.getValue(fieldId)) host.setValue(fieldId, value);
  }

  protected override read(): string {
    return this.control.value;
  }

  /** A value that is on no list shows as none, so that nobody takes the first option for it. */
  protected override show(value: string): void {
    const { control, fieldId } = this;
    const options = [...(this.settings.options ?? [])];
    const chosen = options.findIndex(([, id]) => equalsIgnoreCase(id, checkNull(value)));
    const isLong = options.length > longList;
    if (isLong) for (const name of ['mousedown', 'keydown']) control.addEventListener(name, this);
    const shown = isLong ? options.slice(chosen, chosen + 1) : options;
    if (chosen < 0) shown.unshift(['', '']);
    const drawn = shown.map(([text, id], at) => Object.assign(new Option(text, id), { id: `${fieldId}_Id_${at}` }));
    control.replaceChildren(...drawn);
    control.selectedIndex = isLong ? 0 : Math.max(0, chosen);
  }

  override handleEvent(event: Event): void {
    if (event.type === 'mousedown' || opening.includes((event as KeyboardEvent).key)) {
      event.preventDefault();
      this.openPopup();
    } else if (event.type !== 'keydown') super.handleEvent(event);
  }

  private openPopup(): void {
    const { control, settings } = this;
    const options = settings.options!;
    const rows = [...options].map(([text]) => ({ text }));
    const value = control.selectedOptions[0]?.text;
    const done = ([row]: PophelpRow[]) => row && this.enter(options.get(row.text!)!);
    new MVeltoPopHelp({ ...plainPophelpAnswer, rows }, { title: settings.label, value, done }).show();
  }
}
