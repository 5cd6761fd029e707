/*
 * Shows the user's favourites on a screen of their own, and loads them again each time the screen
 * is entered.
 */
import { VeltoGlobal, type AppScreen } from '../../base/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { FavouritesList } from './favourites-list.ts';

export class FavouritePanel extends WallToWallPanel {
  override readonly screenKey = 'M_Favourite';
  private readonly list: FavouritesList;

  constructor(title: string) {
    super(title);
    this.list = this.addToContent(new FavouritesList(title));
  }

  override enter(): void {
    super.enter();
    // Takes the place of home screen only while no other screen holds it.
    VeltoGlobal.getInstance().homeScreen ??= this;
    void this.list.refresh();
  }
}

export const openFavourites = (title: string): AppScreen => new FavouritePanel(title);
