import { screenRegistry, VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { stayHere } from '../object/index.ts';
import { MenuList } from './menu-list.ts';

/** The application's menu as a screen; on a tablet it stands beside the page. */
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
      this.showWayBack();
      this.content.element.scrollTop = 0;
      this.titleLabel.focus();
    });
  }

  override enter(): void {
    super.enter();
    VeltoGlobal.getInstance().homeScreen ??= this;
    void this.list.refresh();
  }

  /** Back leads up, until the top is reached. */
  override goBack(): void {
    if (this.list.isAtTop) super.goBack();
    else this.list.goUp();
  }

  override showWayBack(): void {
    super.showWayBack();
    if (!this.list.isAtTop) this.backButton.hidden = false;
  }

  redirect(path: string): Promise<void> {
    return this.list.redirect(path);
  }
}

/** Opens the explorer, of which each session has one. A path leads on to its entry. */
export async function openExplorer(title: string, path = ''): Promise<AppScreen> {
  const alive = screenRegistry.get('M_VeltoExplorer');
  const screen = alive instanceof VeltoExplorerPanel ? alive : new VeltoExplorerPanel(title);
  if (!path) return screen;
  screen.enter();
  await screen.redirect(path);
  return stayHere(title);
}
