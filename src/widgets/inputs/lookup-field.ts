import { equalsIgnoreCase, messageOf, plainAlert, VeltoGlobal, whileBusy } from '../../base/index.ts';
import { PophelpMetadata, type PophelpAnswer, type PophelpRow } from '../../contract/index.ts';
import { RequestStopped } from '../../net/index.ts';
import { drawRecord } from './lookup-list.ts';
import { MultiSelectGridPopup, MVeltoPopHelp } from './lookup-popups.ts';
import { PophelpSuggestOracle, valueOfRow, type LookupQuery, type PophelpSuggestion } from './lookups.ts';
import { SuggestBox } from './suggest-box.ts';
import { VeltoTextBox, type TextSettings } from './text.ts';

export interface LookupSettings extends TextSettings {
  definition?: PophelpMetadata;
  /** How the server is asked for the typed text; a data model needs none. */
  query?(typed: string): LookupQuery;
  /** Gives the lookup's whole list, and later what has changed in it; a data model needs none. */
  list?(renewed: (answer: PophelpAnswer) => void): Promise<PophelpAnswer>;
}

/** A text box that finds its value among the records of a lookup. */
export class LookupField extends VeltoTextBox<LookupSettings> {
  private source: PophelpSuggestOracle | undefined;
  private opening: Promise<void> | undefined;

  constructor(settings: LookupSettings) {
    super(settings);
    const { control, element } = this;
    if (settings.readOnly) return;
    const hasModel = Boolean(settings.definition?.dataModelName);
    if (hasModel || settings.query) {
      control.setAttribute('role', 'combobox');
      control.addEventListener('focus', () => this.offer(), { once: true });
    }
    if (!hasModel && !settings.list) return;
    const button = document.createElement('button');
    button.type = 'button';
    button.className = 'pophelpImg-Editor';
    button.setAttribute('aria-label', `List of ${settings.label ?? 'values'}`);
    button.addEventListener('click', () => {
      // Takes the keyboard away; a table's cell stays open as long as the focus is in its field.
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
    // What was typed is on its way to the server, and the keyboard on its way out.
    if (isSearched) await new Promise((resolve) => setTimeout(resolve, 500));
    try {
      let popup: MVeltoPopHelp | undefined;
      const renewed = (news: PophelpAnswer) => popup?.renew(news);
      const answer = (await whileBusy(() => this.oracle.readModel())) ?? (await this.settings.list!(renewed));
      const done = (records: PophelpRow[]) => {
        // The list shows which of them are chosen.
        if (answer.multiple && this.tokens) this.tokens.value = '';
        this.choose(records, answer);
      };
      const isWide = answer.multiple && equalsIgnoreCase(VeltoGlobal.getInstance().callerInterface, 'BROWSER');
      const Popup = isWide ? MultiSelectGridPopup : MVeltoPopHelp;
      popup = new Popup(answer, { title: this.settings.label, value: this.value, done });
      popup.show();
    } catch (error) {
      // A request that stopped has told the user.
      if (!(error instanceof RequestStopped)) plainAlert(`getMVPopUpXmlString :: Exception :${messageOf(error)}`);
    }
  }

  private choose(records: PophelpRow[], answer: PophelpAnswer): void {
    // Where one record may be chosen, none means that the old one stays.
    if (!records[0] && !answer.multiple) return;
    if (records[0]) this.settings.host.recordPicked?.(this.fieldId, records[0]);
    this.enter(records.map((record) => valueOfRow(record, answer)).join(','));
  }

  private offer(): void {
    const { definition, query } = this.settings;
    const box = new SuggestBox<PophelpSuggestion>(this.control as HTMLInputElement, {
      // A list on the device opens at once; the server is asked when enough is typed to choose from.
      minLength: definition?.dataModelName ? 0 : definition ? PophelpMetadata.searchLength(definition) : 1,
      find: (typed, signal) => this.oracle.requestSuggestions(typed, query?.(typed) ?? null, signal),
      draw: ({ record, answer }) => drawRecord(record, answer),
      pick: ({ record, answer }) => this.choose([record], answer),
    });
    this.onDispose(() => box.dispose());
  }
}
