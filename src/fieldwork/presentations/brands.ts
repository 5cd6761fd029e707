/*
 * Draws a searchable list of brands and plays the presentation of the one that is tapped. Creating
 * the panel starts the loading; the suite's answer is parsed into brands, and `rows` keeps the
 * drawn rows so that a search can hide and show them without asking again. A tap goes through
 * `open`, which runs one playback at a time, marks the row once something was played and then asks
 * for feedback.
 */
import { messageOf, parseXml, whileBusy, writeLog } from '../../base/index.ts';
import { Brand, brandServlet, playObject } from '../../contract/index.ts';
import { h, Panel, TouchWidget, VeltoAlertBox } from '../../kit/index.ts';
import { SuiteFailure, tellFailure } from '../../net/index.ts';
import { askNewest, loadObjDetails } from '../../objects/index.ts';
import { sheets } from '../../styles/index.ts';
import { failureNote } from '../../widgets/index.ts';
import { PresentationPlayback } from './playback.ts';
import './presentations.css';

class BrandRow extends Panel<HTMLLIElement> {
  private readonly picture = h('span', { class: 'brandImage' });

  constructor(
    readonly brand: Brand,
    open: (row: BrandRow) => void,
  ) {
    super(h('li'));
    this.add(new TouchWidget(h('div', { class: 'brandRow' }, this.picture, brand.brand_name), () => open(this)));
  }

  /** Marks the brand as shown on this visit. */
  markShown(): void {
    this.picture.className = 'selBrandImage';
  }
}

/** The brands that the user may present. A tap plays a brand's presentation. */
export class Brands extends Panel {
  private readonly box = h('input', {
    type: 'search',
    class: 'searchboxinput',
    placeholder: 'Search',
    'aria-label': 'Search the brands',
    enterkeyhint: 'search',
  });
  private readonly note = h('div', { class: 'brandsNote', role: 'status' });
  private readonly list = this.add(new Panel(h('ul')));
  private rows: BrandRow[] = [];
  private isOpening = false;

  constructor() {
    super(h('div', { class: 'brandsPanel' }));
    // The list was added by its field initializer, before this line runs, so the search box and
    // the note are prepended to stand above it.
    this.element.prepend(h('div', { class: 'searchbox' }, h('div', { class: 'searchboxform' }, this.box)), this.note);
    this.listen(this.box, 'keydown', ({ key }) => key === 'Enter' && this.searchValue());
    // Text waits for Enter, but an emptied box searches at once: every name contains the empty
    // text, so all rows come back.
    this.listen(this.box, 'input', () => this.box.value || this.searchValue());
    sheets.FieldWorkSheet.ensureInjected().catch(tellFailure);
    void this.load();
    // The list of waiting transactions needs the object's metadata to name the plays in it.
    loadObjDetails(playObject, { quiet: true }).catch((error) => writeLog(messageOf(error)));
  }

  private async load(): Promise<void> {
    this.note.textContent = '';
    try {
      const question = { servlet: brandServlet, name: `/tarvex/${brandServlet}`, quiet: true };
      this.draw(Brand.readAll(parseXml(await whileBusy(() => askNewest(question)))));
    } catch (error) {
      tellFailure(error, `ERROR: Error while calling servlet [${brandServlet}]: `);
      this.note.replaceChildren(failureNote('The brands could not be loaded.', null, () => this.load()));
    }
  }

  private draw(brands: Brand[]): void {
    this.list.clear();
    this.rows = brands.map((brand) => this.list.add(new BrandRow(brand, (row) => void this.open(row))));
    if (!brands.length) this.note.textContent = 'There are no brands to present.';
  }

  /** Shows the brands whose names contain the typed text. If there are none, all stay and the text is selected. */
  searchValue(): void {
    const searchText = this.box.value.trim().toLowerCase();
    const matches = this.rows.filter(({ brand }) => brand.brand_name.toLowerCase().includes(searchText));
    // If nothing matches, the first condition is false for every row, which also brings back rows
    // that an earlier search had hidden.
    for (const row of this.rows) row.element.hidden = matches.length > 0 && !matches.includes(row);
    this.note.textContent = matches.length ? '' : `No brand is called ${this.box.value.trim()}.`;
    if (!matches.length) this.box.select();
  }

  private async open(row: BrandRow): Promise<void> {
    // A tap is dropped while another presentation is being opened or shown. The flag is cleared in
    // `finally`, so an early return or a failure does not block later taps.
    if (this.isOpening) return;
    this.isOpening = true;
    try {
      const playback = new PresentationPlayback(row.brand);
      // False means that a film was closed before it began to play. Such a brand is neither marked
      // nor followed by the question for feedback.
      if (!(await playback.play())) return;
      row.markShown();
      // The session may have ended meanwhile.
      if (!this.disposed) playback.askFeedback();
    } catch (error) {
      writeLog(messageOf(error));
      // Errors of other kinds leave this null, and the alert then names the brand without a
      // reason.
      const failure = error instanceof SuiteFailure ? error : null;
      if (failure?.isKnown) return;
      // Only status 404 says that there is no presentation. After other failures the user sees the reason.
      const reason = failure && failure.answer?.status !== 404 ? `\n${failure.message}` : '';
      const { brand_name: name } = row.brand;
      void VeltoAlertBox.getInstance().showAlert(`No presentation for selected Brand : ${name}.${reason}`);
    } finally {
      this.isOpening = false;
    }
  }
}
