import { whileBusy, type ShownObject } from '../../base/index.ts';
import { h, type PageFunction } from '../../kit/index.ts';
import { askSuite, isSuiteAddress, suiteAddress, tellFailure } from '../../net/index.ts';
import { sheets } from '../../styles/index.ts';
import { confirmLoss, NavigationGrid, WallToWallPanel } from '../../widgets/index.ts';
import { SurveyControls } from './page/controls.ts';
import { createDateFields } from './page/dates.ts';
import { SurveyPage, type MissingAnswer } from './page/page.ts';
import { createPictureFunctions } from './page/pictures.ts';
import { SurveySearch } from './page/search.ts';
import { expectPlainPage } from './requests.ts';
import './surveys.css';

/** True on a phone, where sliders stand upright because there is no room beside the questions. */
function isPhone(): boolean {
  const { userAgent } = navigator;
  return /iPhone/.test(userAgent) || /Android.*Mobile/.test(userAgent);
}

/** Loads the previous amount, which the suite writes as a page of its own, into the element "prv_amt". */
async function loadPageAdv(page: SurveyPage, address: string): Promise<void> {
  const amount = page.find<HTMLElement>('prv_amt');
  if (!amount || !isSuiteAddress(suiteAddress(address))) return;
  try {
    const question = { servlet: address, method: 'POST', quiet: true, isRepeatable: true, isPage: true } as const;
    await page.put(amount, expectPlainPage(await askSuite(question)));
  } catch (error) {
    tellFailure(error, 'Error loading page\n');
  }
}

/** A page of the suite that the user fills in and finishes: a survey, or the summary of an assessment. */
export abstract class FilledPage extends WallToWallPanel {
  protected page = new SurveyPage('survey-page');
  /** Shows the number of missing answers, and leads to the first of them. */
  private readonly nextButton = h('button', { type: 'button', class: 'survey-next', hidden: true });
  private isFinishing = false;
  /** The page has answers that "Cancel" would delete, so the user is asked first. */
  protected isChanged = false;

  constructor(
    title: string,
    protected readonly objName: string,
  ) {
    super(title);
    this.screenKey = 'M_Survey';
    for (const sheet of [sheets.FieldWorkSheet, sheets.BoxedFieldsSheet]) sheet.ensureInjected().catch(tellFailure);
    this.setSurveyFooter();
    this.nextButton.addEventListener('click', () => this.showMissing(this.page.missing));
  }

  get object(): ShownObject {
    return { objName: this.objName, objType: 'S' };
  }

  /** Stores the answers so far on the device. */
  protected abstract keepAnswers(): void;
  /** Sends or keeps what was filled in. */
  protected abstract submitSurveyData(): Promise<void>;
  /** Deletes the answers from the device, after they were sent or the user has given them up. */
  protected abstract deleteStoredAnswers(): Promise<void>;

  private setSurveyFooter(): void {
    // Of its slots, 1 is on the right, 4 beside it, and 2 on the left.
    const footer = new NavigationGrid(5);
    const button = (name: string, style: string, run: () => void) =>
      h('button', { type: 'button', title: name, class: style, onclick: run }, name);
    footer.setWidget(
      button('Cancel', 'cancelButtonIcon icon-cancel', () => void this.cancel()),
      2,
    );
    footer.setWidget(this.nextButton, 4);
    footer.setWidget(
      button('Finish', 'doneButtonIcon icon-tick', () => void this.finish()),
      1,
    );
    this.setFooter(footer);
  }

  /** Shows the suite's markup with its controls, and fills in `values`, which the user has entered earlier. */
  protected async showPage(
    markup: string,
    values?: Map<string, string>,
    moreFunctions: Record<string, PageFunction> = {},
  ): Promise<void> {
    this.page.dispose();
    const page = (this.page = new SurveyPage('survey-page'));
    const controls = new SurveyControls(page, isPhone());
    const { setSurveyResult, setSlidePos, setKnobByClass, setTotlResult, openOverlay } = controls;
    const { getAutocompleteData, setPageValues } = new SurveySearch(page, this.objName);
    const functions = {
      ...{ setSurveyResult, setSlidePos, setKnobByClass, setTotlResult, openOverlay, getAutocompleteData },
      loadfun: setKnobByClass,
      getPopupData: (field: HTMLInputElement, length: number, column: string) =>
        getAutocompleteData(field, column, length),
      setValues: setPageValues,
      gotFocus: (field: HTMLInputElement) => void (field.value = field.value.trim()),
      loadPageAdv: (address: string) => loadPageAdv(page, address),
    };
    await page.show(markup, { ...functions, ...createPictureFunctions(page), ...moreFunctions }, values);
    this.addToContent(page);
    // Some fields change without input. The app may be killed while the user types, before a field has changed.
    for (const type of ['input', 'change'] as const)
      page.listen(page.element, type, () => {
        this.isChanged = true;
        this.keepAnswers();
      });
    page.element.addEventListener('change', ({ target }) => {
      // The message keeps its room, so that the next control does not move away under the finger.
      (target as Element).closest('.surveyRow')?.querySelector('.survey-missing')?.classList.add('survey-answered');
      if (!this.nextButton.hidden) this.showMissingCount(page.missing.length);
    });
    createDateFields(page);
    await controls.loadSurveyData();
    page.runLoadCalls();
  }

  private showMissingCount(count: number): void {
    this.nextButton.hidden = !count;
    this.nextButton.textContent = `${count} missing`;
  }

  /** Writes a message at each question whose answer is missing, and scrolls to the first. */
  private showMissing(missing: MissingAnswer[]): void {
    for (const note of this.page.findAll<HTMLElement>('.survey-missing')) note.remove();
    for (const { field, message } of missing) {
      if (!message) continue;
      const row = field.closest('.surveyRow') ?? field.parentElement!;
      row.append(h('p', { class: 'survey-missing', role: 'alert' }, message));
    }
    this.showMissingCount(missing.length);
    const [first] = missing;
    first?.field.closest('.surveyRow')?.scrollIntoView({ block: 'center' });
    first?.field.focus({ preventScroll: true });
  }

  private async finish(): Promise<void> {
    const { missing } = this.page;
    if (missing.length) return this.showMissing(missing);
    if (this.isFinishing) return;
    this.isFinishing = true;
    try {
      await whileBusy(() => this.submitSurveyData());
    } catch (error) {
      // The answers are still on the page, and can be sent again.
      tellFailure(error, 'submitSurveyData :: ');
    } finally {
      this.isFinishing = false;
    }
  }

  /** Ends the page, although the registry has it: the sync leaves a survey out as long as its page lives. */
  override goBack(): void {
    this.close();
  }

  /** Asks first if answers would be lost. */
  override onBack(): void {
    void this.cancel();
  }

  private async cancel(): Promise<void> {
    if (!(await confirmLoss(this.isChanged))) return;
    await this.deleteStoredAnswers();
    this.goBack();
  }
}
