import { whileBusy } from '../../base/index.ts';
import { PophelpMetadata, type PophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { bringsKeyboard, pressByKeys } from './focus.ts';
import { MultiSelectGridPopup, MVeltoPopHelp } from './lookup-popups.ts';
import { drawRecord, valueOfRow } from './lookup-records.ts';
import {
  PophelpSuggestOracle,
  recordsMeant,
  suggestionsOf,
  type LookupQuery,
  type PophelpSuggestions,
} from './lookups.ts';
import { SuggestBox } from './suggest-box.ts';
import { VeltoTextBox, type TextSettings } from './text.ts';

export interface LookupSettings extends TextSettings {
  definition?: PophelpMetadata;
  /** Request that searches the server for the typed text; not needed with a data model. */
  query?(typed: string): LookupQuery;
  /**
   * Loads the lookup's whole list. `renewed` gets the newer list when the server has changed it. Not needed with a data
   * model.
   */
  list?(renewed: (answer: PophelpAnswer) => void): Promise<PophelpAnswer>;
  /** The list is short enough to be searched for the typed text, too. */
  isListSearched?: boolean;
}

/** A text box that finds its value among the records of a lookup. */
export class LookupField extends VeltoTextBox<LookupSettings> {
  private source: PophelpSuggestOracle | undefined;
  private opening: Promise<void> | undefined;
  private whole: Promise<PophelpAnswer> | undefined;
  /** The text that was looked up last, and why it is no value. */
  private lookedUp = { text: '', fault: '' };

  constructor(settings: LookupSettings) {
    super(settings);
    const { control, element } = this;
    if (settings.readOnly) return;
    const hasModel = Boolean(settings.definition?.dataModelName);
    if (hasModel || settings.query || settings.isListSearched) {
      control.setAttribute('role', 'combobox');
      control.setAttribute('aria-expanded', 'false');
      control.addEventListener('focus', () => this.offer(), { once: true });
    }
    if (!hasModel && !settings.list) return;
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'pophelpImg-Editor';
    button.setAttribute('aria-label', `List of ${settings.label ?? 'values'}`);
    button.addEventListener('click', () => {
      // Moving the focus closes the phone's keyboard, and keeps it inside the field, so that a table cell stays open.
      button.focus();
      void this.openList();
    });
    pressByKeys(button, control);
    element.append(button);
  }

  private get oracle(): PophelpSuggestOracle {
    const { definition, host } = this.settings;
    const row = this.fieldId.replace(/[^.]*$/, '');
    return (this.source ??= new PophelpSuggestOracle(definition, (field) => host.getValue(row + field)));
  }

  /** A second press while the first one is at work opens no second list. */
  private openList(): Promise<void> {
    return (this.opening ??= this.findList().finally(() => (this.opening = undefined)));
  }

  private async findList(): Promise<void> {
    if (this.readOnly) return;
    const { definition } = this.settings;
    const isSearched =
      definition?.sqlStr === '?' && this.control.value.length >= PophelpMetadata.searchLength(definition);
    // Give the search that is running, and the closing keyboard, time to finish.
    if (isSearched) await new Promise((resolve) => setTimeout(resolve, 500));
    try {
      let popup: MVeltoPopHelp | undefined;
      const renewed = (news: PophelpAnswer) => popup?.renew(news);
      const answer = (await whileBusy(() => this.oracle.readModel())) ?? (await this.settings.list!(renewed));
      const done = (records: PophelpRow[], others: string[]) => {
        // The list returns the complete selection, so the tokens are replaced.
        if (answer.multiple && this.tokens) this.tokens.value = '';
        this.choose(records, answer, answer.multiple ? others : []);
      };
      const Popup = answer.multiple && !bringsKeyboard() ? MultiSelectGridPopup : MVeltoPopHelp;
      popup = new Popup(answer, {
        title: this.settings.label,
        value: this.value.replaceAll(this.separator, ','),
        done,
      });
      // Keyboard users continue in the field.
      if (!bringsKeyboard()) popup.events.on('hide', () => setTimeout(() => this.control.focus()));
      popup.show();
    } catch (error) {
      tellFailure(error, 'getMVPopUpXmlString :: Exception :');
    }
  }

  private get separator(): string {
    return this.settings.separator || ',';
  }

  private choose(records: PophelpRow[], answer: PophelpAnswer, others: string[] = []): void {
    // In a single selection, nothing chosen means: keep the old value.
    if (!records[0] && !answer.multiple) return;
    if (records[0]) this.settings.host.recordPicked?.(this.fieldId, records[0]);
    const text = [...others, ...records.map((record) => valueOfRow(record, answer))].join(this.separator);
    this.lookedUp = { text, fault: '' };
    this.enter(text);
  }

  // Lookup of a text that was typed and not picked

  private get typed(): string {
    return this.control.value.trim();
  }

  protected override faultOf(): string {
    return this.typed === this.lookedUp?.text ? this.lookedUp.fault : '';
  }

  /**
   * Looks up the typed text in the background. The user can continue at once; the matching record replaces the text
   * later.
   */
  override commit(): void {
    const { committed, settings, tokens, typed } = this;
    const { findRecord } = settings.host;
    const isSettled = tokens ? false : this.value === committed;
    if (!findRecord || !typed || isSettled || typed === this.lookedUp.text) return super.commit();
    this.lookedUp = { text: typed, fault: '' };
    const [, rowId = '', name = ''] = this.fieldId.split('.');
    if (!tokens) {
      this.keep();
      return findRecord(name, rowId, (signal) => this.findRecord(typed, signal));
    }
    // The next one can be typed meanwhile.
    tokens.add(typed);
    this.show('');
    this.keep();
    for (const text of typed.split(this.separator).map((part) => part.trim()))
      if (text) findRecord(name, rowId, (signal) => this.findToken(text, signal));
  }

  /**
   * Finds the record that a text means, or the fault when there is none or several. Without a lookup, it gives neither.
   */
  private async lookUp(
    typed: string,
    signal: AbortSignal,
  ): Promise<{ record?: PophelpRow; value: string; fault: string }> {
    this.control.ariaBusy = 'true';
    const found = await this.findFitting(typed, signal).catch(() => null);
    this.control.ariaBusy = null;
    if (!found) return { value: typed, fault: '' };
    const [record, ...more] = recordsMeant(found, typed);
    const value = record ? valueOfRow(record, found.answer) : typed;
    const isClear = record && more.every((other) => valueOfRow(other, found.answer) === value);
    const words = record ? 'Several records match' : 'No record matches';
    return { record, value, fault: isClear ? '' : `${words} "${typed}". Please choose from the list.` };
  }

  private async findRecord(typed: string, signal: AbortSignal): Promise<boolean> {
    const { fault, record, value } = await this.lookUp(typed, signal);
    // The user has gone on typing there: the new text is looked up when he leaves the field again.
    if (!this.disposed && this.typed !== typed) return false;
    if (fault) return this.refuse(typed, fault);
    if (record) {
      this.settings.host.recordPicked?.(this.fieldId, record);
      this.lookedUp = { text: value, fault: '' };
      this.show(value);
      this.keep();
    }
    this.committed = this.value;
    return true;
  }

  /** As `findRecord`, for one of several texts. */
  private async findToken(typed: string, signal: AbortSignal): Promise<boolean> {
    const { fault, value } = await this.lookUp(typed, signal);
    const texts = this.value.split(this.separator);
    const at = texts.indexOf(typed);
    // The user has taken it away.
    if (at < 0) return false;
    const others = texts.filter((_, index) => index !== at);
    this.tokens!.value = (fault || others.includes(value) ? others : texts.with(at, value)).join(this.separator);
    if (fault && !this.typed) this.show(typed);
    this.keep();
    if (fault) return this.refuse(typed, fault);
    this.committed = this.value;
    return true;
  }

  private refuse(typed: string, fault: string): false {
    this.lookedUp = { text: typed, fault };
    this.error = fault;
    this.settings.host.setFault?.(this.fieldId, fault);
    return false;
  }

  /** Finds the records that fit a text; null for a field without a lookup. */
  private async findFitting(typed: string, signal: AbortSignal): Promise<PophelpSuggestions | null> {
    const { definition, isListSearched, list, query } = this.settings;
    const isAsked = Boolean(definition?.dataModelName || query) && !isListSearched;
    if (isAsked) return this.oracle.requestSuggestions(typed, query?.(typed) ?? null, signal, false);
    return list ? this.searchList(typed) : null;
  }

  /** Searches the whole list, which is loaded once. After a failure, the next letter loads it again. */
  private async searchList(typed: string): Promise<PophelpSuggestions> {
    this.whole ??= this.settings.list!(() => {});
    this.whole.catch(() => (this.whole = undefined));
    return suggestionsOf(await this.whole, typed);
  }

  private offer(): void {
    const { definition, query, isListSearched } = this.settings;
    let shown: PophelpSuggestions;
    const find = (typed: string, signal: AbortSignal) =>
      isListSearched ? this.searchList(typed) : this.oracle.requestSuggestions(typed, query?.(typed) ?? null, signal);
    const { findRecord } = this.settings.host;
    const box = new SuggestBox<PophelpRow>(this.control as HTMLInputElement, {
      // A list on the device opens at once; the server is asked when enough is typed to choose from.
      minLength: definition?.dataModelName ? 0 : definition ? PophelpMetadata.searchLength(definition) : 1,
      find: async (typed, signal) => {
        const found = await find(typed, signal);
        if (!signal.aborted) shown = found;
        return found.records;
      },
      draw: (record) => drawRecord(record, shown.answer, shown.columns),
      pick: (record) => this.choose([record], shown.answer),
      isOneMeant: !findRecord,
      leadsOn: findRecord !== undefined,
    });
    this.onDispose(() => box.dispose());
  }
}
