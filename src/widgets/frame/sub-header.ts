import { DynamicHashMap, messageOf, writeLog } from '../../base/index.ts';
import { h, Panel, VeltoPopupPanel, type Widget, type WidgetLike } from '../../kit/index.ts';

export interface SubHeaderPanel extends Widget {
  /** Number of icons that the panel puts into the sub-header. */
  readonly widgetCount: number;
}

/** The feed page or editor that a sub-header belongs to. It stores its side panels by page id and creates them. */
export interface SubHeaderOwner {
  readonly pageId: string;
  readonly sidePanels: Map<string, SubHeaderPanel>;
  createSidePanel(title: string): SubHeaderPanel;
}

/**
 * A bar under the header of a feed page or editor, with further actions and the page's side panel. The app's own
 * screens do without it: they give `WallToWallPanel.addSubHeader` simpler bars.
 */
export class VeltoSubHeader extends Panel {
  readonly values = new DynamicHashMap();
  private optionalActions: VeltoPopupPanel | null = null;

  constructor(
    readonly title: string,
    private readonly owner: SubHeaderOwner,
  ) {
    super(h('div'));
    this.onDispose(() => this.optionalActions?.dispose());
  }

  /** Shows further actions under the element that was tapped. */
  addOptionalActions(anchor: Element, content: WidgetLike): VeltoPopupPanel {
    this.optionalActions?.dispose();
    const popup = new VeltoPopupPanel();
    popup.element.classList.add('actionsOptionPnl');
    popup.container.classList.add('optionVertPnl');
    popup.setContent(content);
    popup.showAt(anchor);
    return (this.optionalActions = popup);
  }

  /** Puts the page's side panel into a row of the bar and returns the number of its icons. */
  addSidePnl(row: Panel): number {
    try {
      const { pageId, sidePanels } = this.owner;
      const panel = sidePanels.get(pageId) ?? this.owner.createSidePanel(this.title);
      sidePanels.set(pageId, panel);
      row.add(panel);
      writeLog(`subHeaderWidgetCnt[${panel.widgetCount}]`);
      return panel.widgetCount;
    } catch (error) {
      writeLog(`Exception in addSidePnl Widget[${messageOf(error)}]`);
      return 0;
    }
  }
}
