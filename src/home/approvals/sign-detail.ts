import { exportToWindow, isWebPage, webPageMessage, type AppScreen } from '../../base/index.ts';
import { expectContent, signServlet, type SignKind, type SigningRole, type InboxEntry } from '../../contract/index.ts';
import { h, icon, keepFingersOff, ServedPage, VeltoAlertBox, Widget } from '../../kit/index.ts';
import { askSuite, failureText, SuiteFailure } from '../../net/index.ts';
import { offerReview, type Review } from '../../objects/index.ts';
import { failureNote, NavigationGrid, WallToWallPanel } from '../../widgets/index.ts';
import { DecisionPopup, decisions, type Decision } from './decision-popup.ts';
import { inbox } from './inbox.ts';
import { incompleteNote, isIncomplete } from './page/incomplete.ts';
import {
  approvalAttributes,
  approvalCall,
  createApprovalFunctions,
  showChangedPlaces,
} from './page/approval-functions.ts';
import './approvals.css';

/** Texts for the status of a signature. */
const signatureTexts: Record<string, string> = { S: 'Signed', R: 'Rejected', U: 'Waiting' };

/** Whether a request has failed by what the server has answered. */
const hasAnswered = (error: unknown): boolean =>
  error instanceof SuiteFailure && ['errors', 'answer'].includes(error.reason);

const drawRole = ({ name, person, status, date, remarks }: SigningRole) =>
  h(
    'li',
    { class: `workflow-role workflow-role-${status}` },
    h('b', {}, person || name),
    h('span', {}, [name, signatureTexts[status], date].filter(Boolean).join(' · ')),
    ...(remarks ? [h('q', {}, remarks)] : []),
  );

/** Tells what the user has decided, and on whose request: the next one has already taken its place. */
function drawOutcome({ refId, sender, title }: InboxEntry, kind: SignKind): Element[] {
  const { picture, pastTense } = decisions[kind];
  const request = [sender, title].filter(Boolean).join(': ') || refId;
  const word = pastTense.charAt(0).toUpperCase() + pastTense.slice(1);
  return [icon(picture), h('span', {}, h('b', {}, word), ` ${request}`)];
}

/** Screen on which the user reads an entry of the inbox, and approves or rejects it. Then it shows the next entry. */
export class VeltoSignDetail extends WallToWallPanel {
  override readonly screenKey = 'M_WorkflowDetail';
  private readonly inbox = inbox();
  /** Tells above an entry what has become of the one before. */
  private readonly news = h('p', { class: 'workflow-news', role: 'status' });
  private page: ServedPage | null = null;
  /** Says above the page that a part of it may be missing. */
  private pageNote = h('div');
  /** The signatures, below the page. They stay hidden until it has come, because it would move them. */
  private signatures = h('section');
  /** Tools with which the user marks passages of the page and writes notes to them. */
  private review: Review | undefined;

  constructor(
    parent: AppScreen,
    private entry: InboxEntry,
  ) {
    super('Approval', parent);
    this.titleLabel.title = 'WorkFlow Detail';
    this.content.element.classList.add('wrkflwContent');
    this.show(entry);
  }

  private show(entry: InboxEntry): void {
    this.entry = entry;
    this.review = undefined;
    this.clear();
    const { refId, label, title, sender, createDate, roles } = entry;
    const heading = h('h2', { tabindex: -1 }, title || refId);
    const pageElement = h('div', { class: 'workflow-page' });
    this.page = new ServedPage(pageElement, approvalAttributes);
    this.pageNote = h('div');
    this.signatures = h(
      'section',
      { class: 'workflow-roles', hidden: true },
      ...(roles.length ? [h('h3', {}, 'Signatures'), h('ul', {}, ...roles.map(drawRole))] : []),
    );
    const parts = [
      this.news,
      h(
        'header',
        { class: 'workflow-head' },
        heading,
        h('p', {}, [sender, label, refId, createDate].filter(Boolean).join(' · ')),
      ),
      this.pageNote,
      this.page,
      this.signatures,
    ];
    for (const part of parts) this.addToContent(part instanceof Widget ? part : new Widget(part));
    this.content.element.scrollTop = 0;
    const footer = new NavigationGrid(3);
    const buttons = (['R', 'S'] as const).map((kind) => {
      const { name, style } = decisions[kind];
      return h('button', { type: 'button', class: style, disabled: true, onclick: () => this.decide(kind) }, name);
    });
    // The user has to be able to read the request before he decides on it.
    void this.loadPage().finally(() => buttons.forEach((button) => (button.disabled = false)));
    // Slot 2 is at the left, slot 1 at the right.
    footer.setWidget(buttons[0]!, 2);
    footer.setWidget(buttons[1]!, 1);
    this.setFooter(footer);
    // The second tap of a double tap is not meant for this entry.
    keepFingersOff(buttons);
    if (this.element.isConnected) heading.focus({ preventScroll: true });
  }

  private async ask(action: string, more: Record<string, string> = {}): Promise<string> {
    const { refId, refSer, objName, lineNo, createDate } = this.entry;
    const record = { REF_ID: refId, REF_SER: refSer, OBJ_NAME: objName, LINE_NO: lineNo, CREATE_DATE: createDate };
    const parameters = { ACTION: action, ...more, ...record };
    const markup = await askSuite({ servlet: signServlet, parameters, quiet: true, isPage: true });
    // The suite's own page names the entry. That of a network's sign-in may at most repeat the address of the request.
    const namesEntry = markup.replaceAll(`REF_ID=${encodeURIComponent(refId)}`, '').includes(refId);
    // A page that calls a function of approvals is the suite's, too.
    if (isWebPage(markup) && !namesEntry && !approvalCall.test(markup))
      throw new SuiteFailure('answer', { words: webPageMessage });
    return markup;
  }

  /** Loads the suite's page about the entry. */
  private async loadPage(): Promise<void> {
    const { page, pageNote, signatures, entry } = this;
    if (!page) return;
    pageNote.replaceChildren();
    page.element.ariaBusy = 'true';
    page.element.textContent = 'Loading';
    try {
      const markup = expectContent(await this.ask('DETAIL'));
      if (page.disposed) return;
      const askInner = (workflowId: string) => this.ask('INNER_DETAIL', { WF_ID: workflowId });
      const functions = createApprovalFunctions(page, askInner, () => this.onBack());
      if (isIncomplete(markup)) pageNote.append(incompleteNote(() => this.loadPage()));
      this.exportKeys(entry, functions.setWorkflowInnerDiv);
      await page.show(markup, functions);
      page.runLoadCalls();
      showChangedPlaces(page);
      // Marks cells whose very long words must be broken, because they would push the other columns off the screen.
      for (const cell of page.findAll<HTMLElement>('td'))
        cell.classList.toggle('workflow-long', /\S{20}/.test(cell.textContent));
      const { objName, refSer: refSeries, refId } = entry;
      const review = (this.review = offerReview({ element: page.element, objName, refSeries, refId }));
      page.onDispose(() => review?.end());
    } catch (error) {
      const next = this.inbox.findNext(entry);
      // The server has no page for an entry on which somebody else has decided.
      const isGone = hasAnswered(error) && (await this.inbox.isGone(entry));
      if (page.disposed) return;
      if (isGone) this.setFooter(null);
      const note = isGone
        ? h(
            'div',
            { class: 'answer-note' },
            failureText(error),
            h('button', { type: 'button', onclick: () => void this.showNext(next, [], 'unclear') }, 'Go on'),
          )
        : failureNote('This could not be loaded.', error, () => this.loadPage());
      page.element.replaceChildren(note);
    } finally {
      page.element.ariaBusy = null;
      signatures.hidden = false;
    }
  }

  /** Exports the entry's keys as global variables, which the scripts of the suite's page read. */
  private exportKeys({ refId, refSer, objName, lineNo, createDate }: InboxEntry, setWorkflowInnerDiv: unknown): void {
    exportToWindow({
      wf_refId: refId,
      wf_refSrs: refSer,
      wf_objName: objName,
      wf_lineNo: lineNo,
      wf_createDate: createDate,
      setWorkflowInnerDiv,
    });
  }

  /** Asks for remarks, then approves or rejects. First warns about an unsaved note, which would be lost. */
  async decide(kind: SignKind): Promise<void> {
    const { entry } = this;
    const question = 'Your note to this text is not saved yet. Go on without it?';
    if (this.review?.hasDraft() && !(await VeltoAlertBox.getInstance().showConfirm(question, '', 'Go on'))) return;
    new DecisionPopup(entry, kind, (decision) => this.send(entry, kind, decision)).show();
  }

  /**
   * Sends a decision. Returns the reason if the server has refused it. The text is empty after a success, and if
   * somebody else has decided on the entry.
   */
  private async send(entry: InboxEntry, kind: SignKind, { remarks, password }: Decision): Promise<string> {
    const next = this.inbox.findNext(entry);
    const { pastTense } = decisions[kind];
    try {
      await this.inbox.sign(entry, kind, remarks, password);
      void this.showNext(next, drawOutcome(entry, kind), kind === 'S' ? 'approved' : 'rejected');
      return '';
    } catch (error) {
      // The decision may have arrived although its answer is lost.
      const isLost = error instanceof SuiteFailure && error.reason === 'unclear';
      const isGone = (isLost || hasAnswered(error)) && (await this.inbox.isGone(entry));
      const text = isLost
        ? failureText(error)
        : `Workflow error, ${entry.refId} could not be ${pastTense}.\n${failureText(error)}`;
      if (!isGone) return text;
      const unclear = [h('span', {}, `${entry.refId} no longer waits for you.`)];
      void this.showNext(next, isLost ? unclear : [h('span', {}, text)], isLost ? 'unclear' : 'fault');
      return '';
    }
  }

  /** Shows the next entry; after the last one the inbox. */
  private async showNext(
    next: InboxEntry | undefined,
    news: readonly Element[],
    kind: 'approved' | 'rejected' | 'unclear' | 'fault',
  ): Promise<void> {
    this.news.replaceChildren(...news);
    this.news.className = `workflow-news workflow-${kind}`;
    if (next) return this.show(next);
    const isEmpty = !this.inbox.entries.length;
    this.close();
    if (isEmpty) await VeltoAlertBox.getInstance().showAlert("No workflow's Pending");
  }
}

/** Opens an entry. With `kind`, also asks for the remarks of that decision. */
export function openApproval(entry: InboxEntry, parent: AppScreen, kind?: SignKind): void {
  const screen = new VeltoSignDetail(parent, entry);
  screen.enter();
  if (kind) void screen.decide(kind);
}
