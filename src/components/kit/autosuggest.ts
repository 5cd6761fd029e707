import {
  booleanAttribute,
  ChangeDetectionStrategy,
  Component,
  computed,
  DestroyRef,
  effect,
  ElementRef,
  inject,
  input,
  linkedSignal,
  model,
  numberAttribute,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { MatAutocompleteModule } from '@angular/material/autocomplete';
import { MatFormFieldModule } from '@angular/material/form-field';
import { MatInputModule } from '@angular/material/input';
import { firstValueFrom } from 'rxjs';
import { messageOf } from '../../base/index.ts';
import { matchingItems, readPastedList } from '../../contract/index.ts';
import { EntryBadgeComponent, QVChipsComponent } from './chips.ts';
import {
  addressOfList,
  addressOfTyped,
  AutoSuggestService,
  isSameEntry,
  type DisplayMetadata,
  type SuggestItem,
} from './suggestions.ts';

/** Milliseconds after the last pressed key until the server is asked. */
const searchDelay = 250;
/** A longer list would take the browser too long to draw; typing narrows it. */
const mostSuggestions = 200;

/**
 * A text box with suggestions, of a list or of the server. The picked entry goes to `onSelectionChange`, or becomes a
 * chip with `qvchipEnable`: `<qv-autosuggest qvchipEnable [dataSource]="address" isPophelp [(chipData)]="sites" />`
 */
@Component({
  selector: 'qv-autosuggest',
  imports: [EntryBadgeComponent, MatAutocompleteModule, MatFormFieldModule, MatInputModule, QVChipsComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  templateUrl: './autosuggest.html',
  styleUrl: './autosuggest.css',
})
export class QVAutosuggestComponent {
  /** How the chips look: "UX1" as plain texts, "UX2" below each other, "UX3" side by side. */
  readonly uxDesign = input<string>('UX3');
  readonly qvPlaceholder = input('');
  readonly qvFloatPlaceholder = input<'auto' | 'always'>('auto');
  /** Picked entries become chips. */
  readonly qvchipEnable = input(false, { transform: booleanAttribute });
  /** The same entry may be picked twice. */
  readonly duplicateAllow = input(false, { transform: booleanAttribute });
  /** Number of typed letters from which the server is asked. */
  readonly minlength = input(3, { transform: numberAttribute });
  /** Names this box in requests to the server. */
  readonly refId = input('autosuggest-1');
  readonly qvDisabled = input(false, { transform: booleanAttribute });
  /** The source is a look-up, whose rows have an `id` with name and key. */
  readonly isPophelp = input(false, { transform: booleanAttribute });
  /** Stands before the addresses of the entries' pictures. */
  readonly HOST_URL = input('');
  /** False to make no suggestions of a list of rows. */
  readonly getSuggestData = input(true, { transform: booleanAttribute });
  /** The box is emptied after a pick. */
  readonly clearAftrSelection = input(false, { transform: booleanAttribute });
  /** Rows, or the address of a list that the server searches. */
  readonly dataSource = input<Record<string, unknown>[] | string>([]);
  /** Templates for the texts of the entries. */
  readonly displayMetadata = input<DisplayMetadata>();
  /** The first text in the box. */
  readonly qvValue = input('');

  readonly chipData = model<SuggestItem[]>([]);
  readonly onSelectionChange = output<SuggestItem>();
  readonly onClear = output<void>();
  readonly onChangeValue = output<string>();
  readonly qvFocus = output<void>();
  /** Entries that the server has found. */
  readonly onLoadData = output<SuggestItem[]>();

  private readonly autoSuggestService = inject(AutoSuggestService);
  private readonly destroyed = inject(DestroyRef);
  private readonly box = viewChild<ElementRef<HTMLInputElement>>('box');
  /** The text in the box. */
  protected readonly chipValue = linkedSignal(() => this.qvValue());
  /** Value of the chip that the next press of Backspace removes. */
  protected readonly chipToDelete = signal('');
  /** True while the entries of a pasted list are looked up. */
  protected readonly isPaste = signal(false);
  protected readonly fault = signal('');

  private readonly address = computed(() => {
    const source = this.dataSource();
    return typeof source === 'string' ? source : '';
  });
  /** Entries of `dataSource` when it is a list of rows. */
  private readonly listedEntries = computed(() => {
    const source = this.dataSource();
    if (typeof source === 'string' || !this.getSuggestData()) return [];
    return this.autoSuggestService.transformData(source, this.isPophelp(), this.displayMetadata());
  });
  /** Entries that the server has found for a typed text. */
  private readonly foundEntries = signal<SuggestItem[]>([]);
  private readonly isSearching = signal(false);
  /** Text of the entry that was picked last. While it stands in the box, leaving the box picks nothing. */
  private readonly pickedText = linkedSignal(() => this.qvValue());
  /** The text in the box while no entry is picked for it. */
  readonly unpickedText = computed(() => {
    const text = this.chipValue().trim();
    return text === this.pickedText().trim() ? '' : text;
  });

  protected readonly suggestData = computed(() => (this.address() ? this.foundEntries() : this.listedEntries()));
  protected readonly shownSuggestions = computed(() => {
    const all = this.suggestData();
    const isWhole = Boolean(this.address()) || this.chipValue() === this.pickedText();
    const textOf = ({ value, displaySuggestText }: SuggestItem) => `${displaySuggestText} ${value}`;
    return (isWhole ? all : matchingItems(all, this.chipValue(), textOf)).slice(0, mostSuggestions);
  });

  constructor() {
    effect((onCleanup) => {
      const [address, text] = [this.address(), this.chipValue().trim()];
      if (!address) return;
      const isWanted = text.length >= this.minlength() && text !== untracked(this.pickedText);
      let isCurrent = true;
      const timer = setTimeout(() => isWanted && void this.search(address, text, () => isCurrent), searchDelay);
      onCleanup(() => {
        isCurrent = false;
        clearTimeout(timer);
      });
      untracked(() => {
        this.isSearching.set(isWanted);
        if (!isWanted) this.foundEntries.set([]);
      });
    });
  }

  private async search(address: string, text: string, isCurrent: () => boolean): Promise<void> {
    try {
      const found = await this.ask(addressOfTyped(address, this.refId(), text));
      if (!isCurrent()) return;
      this.foundEntries.set(found);
      this.fault.set(found.length ? '' : `Nothing found for "${text}".`);
      this.onLoadData.emit(found);
    } catch (error) {
      if (isCurrent()) this.fault.set(messageOf(error));
    }
    if (!isCurrent()) return;
    this.isSearching.set(false);
    if (document.activeElement !== this.box()?.nativeElement) this.confirm();
  }

  /** Resolves when the server has answered the search for a typed text. */
  async whenSearched(): Promise<void> {
    while (this.isSearching() && !this.destroyed.destroyed) await new Promise((resolve) => setTimeout(resolve, 50));
  }

  private ask(address: string): Promise<SuggestItem[]> {
    return firstValueFrom(this.autoSuggestService.getChipListData(address, this.isPophelp(), this.displayMetadata()));
  }

  protected type(text: string): void {
    this.fault.set('');
    this.chipToDelete.set('');
    this.chipValue.set(text);
    this.onChangeValue.emit(text);
    if (!text) this.onClear.emit();
  }

  /** Picks the entry with a value: it becomes a chip, or goes to the parent. */
  add(text: string): void {
    this.chipToDelete.set('');
    if (!text.trim()) return;
    const item = this.suggestData().find(({ value }) => isSameEntry(value, text));
    if (this.qvchipEnable()) {
      if (item) this.addChips([item]);
      this.write('');
    } else if (item) {
      this.pickedText.set(item.displayChipText);
      this.write(this.clearAftrSelection() ? '' : item.displayChipText);
      this.onSelectionChange.emit(item);
    }
  }

  /** Picks the entry that a typed text stands for, if only one does. */
  protected confirm(): void {
    const text = this.chipValue().trim();
    if (!text || text === this.pickedText() || this.isSearching() || this.isPaste()) return;
    const isExact = ({ value, displayChipText }: SuggestItem) =>
      isSameEntry(value, text) || isSameEntry(displayChipText, text);
    const exact = this.shownSuggestions().filter(isExact);
    const [item, another] = exact.length ? exact : this.shownSuggestions();
    if (item && !another) this.add(item.value);
    else if (!this.fault()) this.fault.set(`Please choose what "${text}" stands for.`);
  }

  protected press(event: KeyboardEvent): void {
    if (event.key === 'Backspace') this.removeByKey(this.chipValue());
    // An entry that is marked in the list was picked already.
    if (event.key !== 'Enter' || event.defaultPrevented) return;
    event.preventDefault();
    this.confirm();
  }

  /** Backspace in an empty box marks the last chip, and removes it the second time. */
  removeByKey(text: string): void {
    const last = this.chipData().at(-1);
    if (text || !last || !this.qvchipEnable()) return;
    if (this.chipToDelete()) this.remove(this.chipData().length - 1);
    else this.chipToDelete.set(last.value);
  }

  protected remove(index: number): void {
    this.chipToDelete.set('');
    this.chipData.update((chips) => chips.filter((_, at) => at !== index));
    this.box()?.nativeElement.focus();
  }

  /** Adds the entries of a pasted list of values, and names the values that have no entry. */
  async validateData(event: ClipboardEvent): Promise<void> {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const codes = readPastedList(text);
    const isSingle = codes.length === 1;
    if (!this.qvchipEnable() || !codes.length || (isSingle && this.chipValue())) return;
    event.preventDefault();
    this.isPaste.set(true);
    this.chipToDelete.set('');
    this.fault.set('');
    try {
      const isListed = ({ value }: SuggestItem) => codes.some((code) => isSameEntry(code, value));
      const foundEntries = this.address()
        ? await this.ask(addressOfList(this.address(), codes.join()))
        : this.listedEntries().filter(isListed);
      this.addChips(foundEntries);
      this.write('');
      const missingCodes = codes.filter((code) => !foundEntries.some(({ value }) => isSameEntry(code, value)));
      // A single word may be the beginning of a name.
      if (isSingle && missingCodes.length) this.searchTyped(codes[0]!);
      else if (missingCodes.length) this.fault.set(`Not found: ${missingCodes.join(', ')}`);
    } catch (error) {
      this.write(codes.join(', '));
      this.fault.set(messageOf(error));
    }
    this.isPaste.set(false);
  }

  /** Goes on as if the user had typed the text. */
  private searchTyped(text: string): void {
    this.write(text);
    this.box()?.nativeElement.dispatchEvent(new Event('input', { bubbles: true }));
  }

  private addChips(items: SuggestItem[]): void {
    const chips = [...this.chipData()];
    for (const item of items)
      if (this.duplicateAllow() || !chips.some(({ value }) => isSameEntry(value, item.value))) chips.push(item);
    if (chips.length > this.chipData().length) this.chipData.set(chips);
  }

  /** Writes a text into the box, where the list of suggestions may have put another one. */
  private write(text: string): void {
    this.chipValue.set(text);
    const box = this.box()?.nativeElement;
    if (box) box.value = text;
  }
}
