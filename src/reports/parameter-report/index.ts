/*
 * Shows a form for a report's arguments and, when Preview is pressed, fetches the report as a PDF
 * and shows it on a page of its own. One builder supplies the arguments, takes part in each input
 * and talks to the server. It reports back through its "fields" and "fault" events, which refresh
 * inputs or mark them. A press commits the inputs, waits for the builder to become idle, marks
 * missing values, and prints only if no input shows a fault. The print status then decides whether
 * the PDF is fetched at once, after a question, or not at all.
 */
import { exportToWindow, messageOf, plainAlert, whileBusy, type AppScreen } from '../../base/index.ts';
import { DeviceFileUtil } from '../../bridges/index.ts';
import type { MenuEntry, PrintStatus, ReportArgument } from '../../contract/index.ts';
import { h, keepFingersOff, Panel, VeltoAlertBox } from '../../kit/index.ts';
import { PdfView } from '../../media/index.ts';
import { tellFailure } from '../../net/index.ts';
import { loadObjectScript, removeObjectScript, type ObjectStart } from '../../objects/index.ts';
import { sheets } from '../../styles/index.ts';
import { failureNote, WallToWallPanel, type InputField } from '../../widgets/index.ts';
import { leaveForDashboard } from '../component-dashboard/way-back.ts';
import { createParameterInput, type Parameter } from '../inputs/parameter-input.ts';
import { VeltoReportBuilder } from './builder.ts';
import '../inputs/message.css';
import './parameter-report.css';

/** Messages by the status with which the server refuses to print. "S" allows it; "W" asks whether to print again. */
const refusalTexts: Partial<Record<PrintStatus, string>> = {
  USR_SITE_E: 'You have not access for selected site.',
  E: 'You are not authorised to reprint this report!',
  INC_RPNT_SQL_E: 'Incorrect definition of reprint SQL.',
};

/** Shows a report's PDF, which the user can save. */
class ReportPage extends WallToWallPanel {
  override readonly isWide = true;

  constructor(
    readonly object: MenuEntry,
    private readonly file: Blob,
  ) {
    super(object.title);
    // The time is taken when the page is made, so saving twice from one page uses the same name,
    // such as customer_statement_R_ followed by milliseconds and ".pdf".
    const fileName = `${object.objName}_${object.objType}_${Date.now()}.pdf`;
    const save = this.createHeaderButton('Save', 'doneButtonIcon icon-tick', () => {
      keepFingersOff([save]);
      DeviceFileUtil.saveForUser(file, fileName, 'PDF').catch((error) => plainAlert(messageOf(error)));
    });
    this.setHeader(save);
  }

  async show(): Promise<void> {
    const place = h('div', { class: 'report-pdf' });
    this.addToContent(place);
    const view = new PdfView(place);
    // Registered before the PDF loads, so that a page which is closed meanwhile still disposes its
    // view.
    this.onDispose(() => view.dispose());
    try {
      await view.show(this.file, { title: this.title, onFault: tellFailure });
    } catch (error) {
      // Another app may be able to open the file.
      place.replaceChildren(h('div', { class: 'report-empty', role: 'alert' }, messageOf(error)));
    }
  }
}

/**
 * A display type of "list" or "lookup" wins over the data type. A "decimal" argument without one
 * becomes a "number" with precision 2, while a "date" shown as a list becomes a "list" with
 * precision 0. The builder's look-up data is spread last and so overrides equal keys.
 */
function parameterOf(builder: VeltoReportBuilder, argument: ReportArgument): Parameter {
  const { argType, displayType, name } = argument;
  const byType = argType === 'date' ? 'date' : argType === 'number' || argType === 'decimal' ? 'number' : 'text';
  const kind = displayType === 'list' || displayType === 'lookup' ? displayType : byType;
  return { ...argument, kind, precision: argType === 'decimal' ? 2 : 0, ...builder.lookupOf(name) };
}

/** Asks for the arguments of a report. */
export class VeltoReport extends WallToWallPanel {
  private readonly builder: VeltoReportBuilder;
  /**
   * Inputs by argument name, in the order of the builder's arguments. That order decides which
   * fault gets the focus first.
   */
  private readonly inputs = new Map<string, InputField>();
  private readonly preview = this.createHeaderButton(
    'Preview',
    'doneButtonIcon icon-tick',
    () => void this.openReport(),
  );
  /**
   * True from a press until the report is shown, refused or declined, so also while the user is
   * being asked about a reprint.
   */
  private isOpening = false;

  constructor(
    readonly object: MenuEntry,
    presets?: Record<string, string>,
  ) {
    super(object.title);
    const builder = new VeltoReportBuilder(object.objName, presets);
    this.builder = builder;
    // The listeners are in place before the build starts, so nothing that loading reports is
    // missed. Names without an input yet are skipped.
    this.onDispose(builder.events.on('fields', (names) => names.forEach((name) => this.inputs.get(name)?.refresh())));
    this.onDispose(builder.events.on('fault', ([name, text]) => this.setFault(name, text)));
    this.onDispose(() => removeObjectScript(object.objName));
    void this.build();
  }

  override enter(): void {
    // Repeated on each entry, so that the global function fills the form that was entered last.
    super.enter();
    // Scripts of the suite's own fields give the form their values.
    exportToWindow({ setFldDataForReport: (name: string, value: string) => this.setFldDataForReport(name, value) });
  }

  override onBack(): void {
    leaveForDashboard(this);
  }

  private setFldDataForReport(name: string, value: string): void {
    this.inputs.get(name)?.enter(value);
  }

  private setFault(name: string, text: string): void {
    const input = this.inputs.get(name);
    if (input) input.shownFault = text;
  }

  /**
   * Also serves as the retry of its own failure note. It handles its failures itself, so callers
   * need not await it.
   */
  private async build(): Promise<void> {
    this.showMessage('Loading data...');
    const { builder } = this;
    try {
      await Promise.all([builder.load(), sheets.BoxedFieldsSheet.ensureInjected()]);
      // The form may have been closed while it was loading.
      if (this.disposed) return;
      this.clear();
      const form = this.addToContent(new Panel(h('div', { class: 'report-arguments' })));
      for (const argument of builder.args) {
        const input = createParameterInput(parameterOf(builder, argument), builder.idOf(argument.name), builder);
        this.inputs.set(argument.name, form.add(input));
      }
      // The button appears only after the inputs exist, so an empty form cannot be submitted.
      this.setHeader(this.preview);
      // The report's own script may fill the form.
      void loadObjectScript(builder.objName);
    } catch (error) {
      if (this.disposed) return;
      this.showMessage(failureNote('The report could not be loaded.', error, () => this.build()));
    }
  }

  private showMessage(...words: (string | Node)[]): void {
    this.clear();
    this.addToContent(h('div', { class: 'report-empty', role: 'status' }, ...words));
  }

  private async openReport(): Promise<void> {
    // The button was pressed twice.
    if (this.isOpening) return;
    // Set before the first await, so a second press in the same moment already finds it.
    this.isOpening = true;
    try {
      // Must come before the wait and the check for missing values, as both depend on what the
      // inputs hand over.
      for (const input of this.inputs.values()) input.commit();
      // The last entry may change other arguments.
      await whileBusy(() => this.builder.waitUntilIdle());
      for (const name of this.builder.missing) this.setFault(name, 'Please enter a value.');
      // Faults that arrived during the wait stop the report too, not just missing values.
      if (!this.goToFault()) await this.print();
    } catch (error) {
      tellFailure(error);
      // The field that the server refuses may be out of sight.
      this.goToFault();
    } finally {
      this.isOpening = false;
    }
  }

  /**
   * Focuses the first input that shows a fault and tells whether there was one.
   */
  private goToFault(): boolean {
    const wrong = [...this.inputs.values()].find(({ shownFault }) => shownFault);
    wrong?.control.focus();
    return wrong !== undefined;
  }

  /**
   * "S" prints at once and "W" only after consent; other statuses end in a message. A declined
   * question ends quietly.
   */
  private async print(): Promise<void> {
    const { builder, object } = this;
    const status = await builder.getPrintStatus();
    const question = 'Message : This report has been already printed. Would you like to re-print ?';
    // The question is asked only for "W", so the flag passed on with the request stays false for a
    // first print.
    const isReprint =
      status === 'W' && (await VeltoAlertBox.getInstance().showConfirm(question, 'Warning', 'Re-print'));
    if (status === 'W' && !isReprint) return;
    if (status !== 'S' && status !== 'W')
      return plainAlert(refusalTexts[status] ?? 'The server has not said whether this report may be printed.');
    const file = await builder.view(isReprint);
    const page = new ReportPage(object, file);
    // The form may have been closed during the requests. The new page is then disposed without
    // being entered.
    if (this.disposed) return page.dispose();
    page.enter();
    await page.show();
  }
}

export const openReport = (entry: MenuEntry, start?: ObjectStart): AppScreen => new VeltoReport(entry, start?.presets);
