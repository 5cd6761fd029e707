import { screenRegistry, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { getShownScreen } from '../object/index.ts';
import { MenuList } from './menu-list.ts';

/** Screen with the application's menu. On a tablet it is shown beside the page. */
export class VeltoExplorerPanel extends WallToWallPanel {
  override readonly screenKey = 'M_VeltoExplorer';
  override readonly side = 'Menu';
  private readonly list: MenuList;

  constructor(name: string) {
    super(name);
    this.list = this.addToContent(new MenuList(name));
    this.addSubHeader(this.list.path);
    this.list.events.on('folder', (folder) => {
      this.setTitle(folder?.title ?? name);
      this.updateBackButton();
      this.content.element.scrollTop = 0;
      this.titleLabel.focus();
    });
  }

  override enter(): void {
    super.enter();
    VeltoGlobal.getInstance().homeScreen ??= this;
    void this.list.refresh();
  }

  /** Back leads to the parent folder. At the top level it closes the screen. */
  override goBack(): void {
    if (this.list.isAtTop) super.goBack();
    else this.list.goUp();
  }

  override updateBackButton(): void {
    super.updateBackButton();
    if (!this.list.isAtTop) this.backButton.hidden = false;
  }

  redirect(path: string): Promise<void> {
    return this.list.redirect(path);
  }
}

/** Opens the session's explorer, then the entry that `path` names. */
export async function openExplorer(title: string, path = ''): Promise<AppScreen> {
  const alive = screenRegistry.get('M_VeltoExplorer');
  const screen = alive instanceof VeltoExplorerPanel ? alive : new VeltoExplorerPanel(title);
  if (!path) return screen;
  screen.enter();
  await screen.redirect(path);
  return getShownScreen(title);
}
