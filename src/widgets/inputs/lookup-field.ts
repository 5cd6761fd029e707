import { whileBusy } from '../../base/index.ts';
import { PophelpMetadata, type PophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { bringsKeyboard, pressByKeys, selectWhenTapped } from './focus.ts';
import { MultiSelectGridPopup, MVeltoPopHelp } from './lookup-popups.ts';
import { drawRecord, valueOfRow } from './lookup-records.ts';
import {
  PophelpSuggestOracle,
  recordsNamedBy,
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
   * Loads the look-up's whole list. `onNewList` gets the newer list when the server has changed it. Not needed with a
   * data model.
   */
  list?(onNewList: (answer: PophelpAnswer) => void): Promise<PophelpAnswer>;
  /** The list is short enough to be searched for the typed text, too. */
  isListSearched?: boolean;
  /**
   * A typed text is an error while it cannot be looked up. Meant for filters, whose values are not checked later. In
   * other fields, such a text counts as a code.
   */
  isAlwaysLookedUp?: boolean;
}

/** Returns the error message for a typed text whose list cannot be reached. */
export const unreachedListText = (typed: string): string =>
  `The list cannot be reached now, so nothing was found for "${typed}". Please try again.`;

/** A text box that finds its value among the records of a look-up. */
export class LookupField extends VeltoTextBox<LookupSettings> {
  private storedOracle: PophelpSuggestOracle | undefined;
  private opening: Promise<void> | undefined;
  private wholeList: Promise<PophelpAnswer> | undefined;
  /** The text that was looked up last, and its error message if it is no value. */
  private lookedUp = { text: '', fault: '' };
  /** The text that no record matches, and that the server is asked to accept. */
  private unknownText = '';
  /** The last search has got no answer. The text is looked up again when the user leaves the field once more. */
  private isUnanswered = false;

  constructor(settings: LookupSettings) {
    super(settings);
    const { control, element } = this;
    if (settings.readOnly) return;
    // A chosen record is replaced by the next one that is typed.
    if (!settings.separator) selectWhenTapped(control);
    const hasModel = Boolean(settings.definition?.dataModelName);
    if (hasModel || settings.query || settings.isListSearched) {
      control.setAttribute('role', 'combobox');
      control.setAttribute('aria-expanded', 'false');
      control.addEventListener('focus', () => this.createSuggestBox(), { once: true });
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
    return (this.storedOracle ??= new PophelpSuggestOracle(definition, (field) => host.getValue(row + field)));
  }

  /** Opens the list. A second press while it loads opens no second list. */
  private openList(): Promise<void> {
    return (this.opening ??= this.findList().finally(() => (this.opening = undefined)));
  }

  private async findList(): Promise<void> {
    if (this.readOnly) return;
    const { definition } = this.settings;
    const isSearched =
      definition?.sqlStr === '?' && this.control.value.length >= PophelpMetadata.searchLength(definition);
    // The search that is running, and the closing keyboard, need time to finish.
    if (isSearched) await new Promise((resolve) => setTimeout(resolve, 500));
    try {
      let popup: MVeltoPopHelp | undefined;
      const onNewList = (news: PophelpAnswer) => popup?.renew(news);
      const answer = (await whileBusy(() => this.oracle.readModel())) ?? (await this.settings.list!(onNewList));
      const onChosen = (records: PophelpRow[], unlistedValues: string[]) => {
        // The list returns the complete selection, so the tokens are replaced.
        if (answer.multiple && this.tokens) this.tokens.value = '';
        this.choose(records, answer, answer.multiple ? unlistedValues : []);
      };
      const Popup = answer.multiple && !bringsKeyboard() ? MultiSelectGridPopup : MVeltoPopHelp;
      popup = new Popup(answer, {
        title: this.settings.label,
        value: this.value.replaceAll(this.separator, ','),
        onChosen,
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

  private choose(records: PophelpRow[], answer: PophelpAnswer, unlistedValues: string[] = []): void {
    // In a single selection, the old value stays if the user has chosen no record.
    if (!records[0] && !answer.multiple) return;
    if (records[0]) this.settings.host.recordPicked?.(this.fieldId, records[0]);
    for (const record of records) this.settings.host.recordNamed?.(valueOfRow(record, answer), record);
    const text = [...unlistedValues, ...records.map((record) => valueOfRow(record, answer))].join(this.separator);
    this.lookedUp = { text, fault: '' };
    this.enter(text);
  }

  // Look-up of a text that was typed and not picked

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
    const isLookedUp = typed === this.lookedUp.text || (!tokens && this.value === committed);
    // The message about it stays.
    if (typed && typed === this.unknownText && isLookedUp) return;
    if (!findRecord || !typed || (isLookedUp && !this.isUnanswered)) return super.commit();
    this.isUnanswered = false;
    this.lookedUp = { text: typed, fault: '' };
    const [, rowId = '', name = ''] = this.fieldId.split('.');
    if (!tokens) {
      this.storeValue();
      const { value } = this;
      return findRecord(name, rowId, (signal) => this.findRecord(typed, value, signal));
    }
    // The user can type the next text meanwhile.
    tokens.add(typed);
    this.show('');
    this.storeValue();
    for (const text of typed.split(this.separator).map((part) => part.trim()))
      if (text) findRecord(name, rowId, (signal) => this.findToken(text, signal));
  }

  /**
   * Finds the record that a text means. `fault` is the error message if there is none, or several. A field without a
   * look-up has neither. `isUnknown` says that the list has no record for the text. Rejects if the search has failed
   * and the host will repeat it.
   */
  private async lookUp(
    typed: string,
    signal: AbortSignal,
  ): Promise<{ record?: PophelpRow; value: string; fault: string; isUnknown?: boolean }> {
    this.control.ariaBusy = 'true';
    const suggestions = await this.findFitting(typed, signal)
      .catch((error) => {
        if (!this.settings.host.repeatsSearches || this.settings.isAlwaysLookedUp) return undefined;
        this.isUnanswered = true;
        throw error;
      })
      .finally(() => (this.control.ariaBusy = null));
    if (suggestions === undefined && this.settings.isAlwaysLookedUp)
      return { value: typed, fault: unreachedListText(typed) };
    if (!suggestions) return { value: typed, fault: '' };
    const [record, ...otherRecords] = recordsNamedBy(suggestions, typed);
    const value = record ? valueOfRow(record, suggestions.answer) : typed;
    const isClear = record && otherRecords.every((other) => valueOfRow(other, suggestions.answer) === value);
    if (isClear) this.settings.host.recordNamed?.(value, record);
    const words = record ? 'Several records match' : 'No record matches';
    const fault = isClear ? '' : `${words} "${typed}". Please choose from the list.`;
    return { record, value, fault, isUnknown: !record };
  }

  /** Looks up the typed text, which was stored as `entered`. */
  private async findRecord(typed: string, entered: string, signal: AbortSignal): Promise<boolean> {
    const { fault, isUnknown, record, value } = await this.lookUp(typed, signal);
    const { host, isAlwaysLookedUp } = this.settings;
    // The user has gone on typing there: the new text is looked up when he leaves the field again.
    if (this.disposed ? host.getValue(this.fieldId) !== entered : this.typed !== typed) return false;
    if (isUnknown && host.warn && !isAlwaysLookedUp) {
      this.unknownText = typed;
      // A new record may have a new code, and only the server knows whether the text must exist.
      host.warn(this.fieldId, `No record matches "${typed}".`);
    } else if (fault) return this.showFault(typed, fault);
    if (record) {
      this.settings.host.recordPicked?.(this.fieldId, record);
      this.lookedUp = { text: value, fault: '' };
      this.show(value);
      this.storeValue();
    }
    this.committed = this.value;
    return true;
  }

  /** Looks up one of several texts in the field, and puts the value of its record in its place. */
  private async findToken(typed: string, signal: AbortSignal): Promise<boolean> {
    const { fault, value } = await this.lookUp(typed, signal);
    const texts = this.value.split(this.separator);
    const at = texts.indexOf(typed);
    // The user has removed the text meanwhile.
    if (at < 0) return false;
    const others = texts.filter((_, index) => index !== at);
    this.tokens!.value = (fault || others.includes(value) ? others : texts.with(at, value)).join(this.separator);
    if (fault && !this.typed) this.show(typed);
    this.storeValue();
    if (fault) return this.showFault(typed, fault);
    this.committed = this.value;
    return true;
  }

  private showFault(typed: string, fault: string): false {
    this.lookedUp = { text: typed, fault };
    this.isUnanswered = fault === unreachedListText(typed);
    this.shownFault = fault;
    this.settings.host.setFault?.(this.fieldId, fault);
    return false;
  }

  /** Finds the records that fit a text. Null for a field without a look-up. */
  private async findFitting(typed: string, signal: AbortSignal): Promise<PophelpSuggestions | null> {
    const { definition, isListSearched, list, query } = this.settings;
    const isAsked = Boolean(definition?.dataModelName || query) && !isListSearched;
    if (isAsked) return this.oracle.requestSuggestions(typed, query?.(typed) ?? null, signal, false);
    return list ? this.searchList(typed) : null;
  }

  /** Searches the whole list, which is loaded once. After a failure, the next letter loads it again. */
  private async searchList(typed: string): Promise<PophelpSuggestions> {
    this.wholeList ??= this.settings.list!(() => {});
    this.wholeList.catch(() => (this.wholeList = undefined));
    return suggestionsOf(await this.wholeList, typed);
  }

  private createSuggestBox(): void {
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
      picksOnlyOption: !findRecord,
      leadsOn: findRecord !== undefined,
    });
    this.onDispose(() => box.dispose());
  }
}
