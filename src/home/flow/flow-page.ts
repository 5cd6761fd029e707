import type { AppScreen } from '../../base/index.ts';
import { flowServlet, readFlow } from '../../contract/index.ts';
import { h, ServedPage, type PageFunction } from '../../kit/index.ts';
import { askSuite, failureText } from '../../net/index.ts';
import { objectNews } from '../../objects/index.ts';
import { createObjActions, failureNote, loadRowData, WallToWallPanel } from '../../widgets/index.ts';
import './flow.css';

/**
 * Opens a transaction's menu at the position of a tap. `stateTexts` has up to three states of the transaction. Each has
 * three texts: its column, the value that marks it, and the transaction's own value.
 */
export function openMenuAt(
  refId: string,
  objName: string,
  x: number,
  y: number,
  stateTexts: readonly string[],
): Promise<void> {
  const states = [0, 3, 6].flatMap((first) => {
    const [column, , value = ''] = stateTexts.slice(first, first + 3);
    return column ? [[column, value]] : [];
  });
  // The menu opens below the tap, and mostly to its left.
  return createObjActions(refId, objName, { left: x - 215, top: y + 20 }, Object.fromEntries(states));
}

/** Class that the page gives to a transaction's open menu. */
const openMenuClass = 'showObjAction';

/** Screen with a page of the suite that shows how a transaction is linked to others. */
class VeltoTransFlow extends WallToWallPanel {
  private readonly page: ServedPage;

  constructor(
    private readonly objName: string,
    private readonly refId: string,
  ) {
    super('Linked transactions');
    this.page = this.addToContent(
      new ServedPage(h('div', { class: 'transFlowPanel' }), ['objname', 'refid', 'refser']),
    );
    this.listen(this.page.element, 'click', (event) => this.closeMenus(event));
    // The page shows the states of its transactions, so it is reloaded after each save.
    this.onDispose(objectNews.on('saved', () => void this.load()));
    void this.load();
  }

  private async load(): Promise<void> {
    const { element } = this.page;
    const openRefId = element.querySelector<HTMLElement>('.accordion.active')?.dataset.refid;
    element.textContent = 'Loading';
    try {
      const parameters = { OBJNAME: this.objName, REFSER: '', REFID: this.refId };
      const { page, transactions } = readFlow(await askSuite({ servlet: flowServlet, parameters, quiet: true }));
      // The menus need these data. If this request fails, each menu sends its own.
      void loadRowData(transactions).catch(() => {});
      if (this.disposed) return;
      await this.page.show(page, this.functions);
      const header = this.page.findAll<HTMLElement>('.accordion').find(({ dataset }) => dataset.refid === openRefId);
      if (header) await this.openAccordion(header);
    } catch (error) {
      element.replaceChildren(failureNote('This could not be loaded.', error, () => this.load()));
    }
  }

  /** A tap beside an open menu closes it. */
  private closeMenus({ target }: Event): void {
    if ((target as Element).closest('.moreImg')) return;
    this.page.element.querySelector(`.${openMenuClass}`)?.classList.remove(openMenuClass);
  }

  /** Functions that the page may call. */
  private readonly functions = {
    openAccordion: (header: HTMLElement) => this.openAccordion(header),

    /** Shows the first letter of a user's name in place of a missing picture. */
    createDynamicImage(name: string, image: HTMLElement) {
      const frame = image.parentElement!;
      if (name === '') frame.hidden = true;
      else if (name.trim()) {
        frame.replaceChildren(name.trim().charAt(0));
        frame.classList.add('dynamicImgDiv');
      }
    },

    /** Opens the menu that the page itself has for a transaction, or closes it. */
    showObjActions: (control: HTMLElement) => {
      const menu = control.nextElementSibling as HTMLElement | null;
      const isOpen = menu?.classList.contains(openMenuClass);
      for (const other of this.page.findAll(`.${openMenuClass}`)) other.classList.remove(openMenuClass);
      menu?.classList.toggle(openMenuClass, !isOpen);
    },
    hideObjActionDiv: (element: HTMLElement) => element.parentElement?.classList.remove(openMenuClass),

    /** Opens the app's own menu for a transaction. */
    showObjActionsInGWT(refId: string, objName: string, _series: string, ...stateTexts: (string | MouseEvent)[]) {
      const event = stateTexts.pop() as MouseEvent;
      void openMenuAt(refId, objName, event.clientX, event.clientY, stateTexts as string[]);
    },
  } as unknown as Record<string, PageFunction>;

  /** Opens one section, with the pictures of its transaction. */
  private async openAccordion(header: HTMLElement): Promise<void> {
    for (const other of this.page.findAll<HTMLElement>('.accordion')) {
      if (other === header) continue;
      other.classList.remove('active');
      other.nextElementSibling?.classList.remove('show');
      other.ariaExpanded = 'false';
    }
    const isOpen = header.classList.toggle('active');
    header.nextElementSibling?.classList.toggle('show', isOpen);
    header.ariaExpanded = String(isOpen);
    const { objname: objName = '', refid: refId = '', refser: refSeries = '' } = header.dataset;
    const picturesElement = this.page.find<HTMLElement>(`attachImageDiv${refId.trim()}`);
    if (!isOpen || !picturesElement || picturesElement.childElementCount) return;
    try {
      const { AttachmentsPlugin } = await import('../../plugins/attachments/index.ts');
      const plugin = new AttachmentsPlugin();
      this.onDispose(() => plugin.dispose());
      plugin.init({
        OBJ_NAME: objName.trim(),
        REF_SERIES: refSeries.trim(),
        REF_ID: refId.trim(),
        LAYOUT: 'THUMBNAIL',
        CONTENT_TYPE: ['IMAGE'],
        IS_HOSTED_MODE: true,
      });
      picturesElement.replaceChildren(plugin.getViewUI().element);
    } catch (error) {
      picturesElement.textContent = failureText(error);
    }
  }
}

export const openFlow = (objName: string, refId: string): AppScreen => new VeltoTransFlow(objName, refId);
