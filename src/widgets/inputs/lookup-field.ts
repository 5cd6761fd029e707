import { whileBusy } from '../../base/index.ts';
import { PophelpMetadata, type PophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { tellFailure } from '../../net/index.ts';
import { bringsKeyboard } from './focus.ts';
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
  /** How the server is asked for the typed text; a data model needs none. */
  query?(typed: string): LookupQuery;
  /** Gives the lookup's whole list, and later what has changed in it; a data model needs none. */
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

  // A text that was typed and not picked

  private get typed(): string {
    return this.control.value.trim();
  }

  protected override faultOf(): string {
    return this.typed === this.lookedUp?.text ? this.lookedUp.fault : '';
  }

  /** The user goes on at once; the record that fits takes the text's place when the look-up answers. */
  override commit(): void {
    const { committed, settings, typed } = this;
    const { findRecord } = settings.host;
    if (!findRecord || this.tokens || !typed || this.value === committed || typed === this.lookedUp.text)
      return super.commit();
    this.keep();
    this.lookedUp = { text: typed, fault: '' };
    const [, rowId = '', name = ''] = this.fieldId.split('.');
    findRecord(name, rowId, (signal) => this.findRecord(typed, signal));
  }

  private async findRecord(typed: string, signal: AbortSignal): Promise<boolean> {
    const { host } = this.settings;
    this.control.ariaBusy = 'true';
    const found = await this.findFitting(typed, signal).catch(() => null);
    this.control.ariaBusy = null;
    // The user has gone on typing there: the new text is looked up when he leaves the field again.
    if (!this.disposed && this.typed !== typed) return false;
    const meant = found ? recordsMeant(found, typed) : [];
    const [value, ...others] = new Set(meant.map((record) => valueOfRow(record, found!.answer)));
    if (found && (value === undefined || others.length)) {
      const words = others.length ? 'Several records match' : 'No record matches';
      const fault = `${words} "${typed}". Please choose from the list.`;
      this.lookedUp = { text: typed, fault };
      this.error = fault;
      host.setFault?.(this.fieldId, fault);
      return false;
    }
    if (value !== undefined) {
      host.recordPicked?.(this.fieldId, meant[0]!);
      this.lookedUp = { text: value, fault: '' };
      this.show(value);
      this.keep();
    }
    this.committed = this.value;
    return true;
  }

  /** Null where there is no look-up. */
  private async findFitting(typed: string, signal: AbortSignal): Promise<PophelpSuggestions | null> {
    const { definition, isListSearched, list, query } = this.settings;
    const isAsked = Boolean(definition?.dataModelName || query) && !isListSearched;
    if (isAsked) return this.oracle.requestSuggestions(typed, query?.(typed) ?? null, signal, false);
    return list ? this.searchList(typed) : null;
  }

  /** Asks for the list once; after a failure the next letter asks again. */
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
