import { messageOf, screenRegistry, writeLog, type AppScreen } from '../../base/index.ts';
import { hasNativeShell } from '../../bridges/index.ts';
import { h } from '../../kit/index.ts';
import { loadDrafts } from '../../offline/index.ts';
import { WallToWallPanel } from '../../widgets/index.ts';
import { VeltoMyCirclePanel } from '../circles/my-circle.ts';
import { me } from '../data/groups.ts';
import { isMe } from '../data/user.ts';
import { VeltoCollabFeedPanel } from '../groups/list.ts';
import '../people/people.css';
import { askEntities } from '../people/search.ts';
import type { SocialTarget } from '../screens.ts';
import { shareInGroup } from '../share/index.ts';
import { VeltoMySpace } from '../space/my-space.ts';

interface SocialEntry {
  name: string;
  /** Style class of its picture. */
  image: string;
  open(title: string, parent: AppScreen): AppScreen;
}

/** Returns the open screen with this key as the user has left it, or a new one. */
const findOrCreate = (screenKey: string, create: () => AppScreen) => screenRegistry.get(screenKey) ?? create();

const entries: SocialEntry[] = [
  {
    name: 'My Space',
    image: 'myStreamImg',
    open: (title, parent) => findOrCreate('M_MySpace', () => new VeltoMySpace(title, parent, me())),
  },
  { name: 'My Groups', image: 'myGroupImg', open: (title, parent) => new VeltoCollabFeedPanel(title, parent) },
  {
    name: 'My Circle',
    image: 'myCircleImg',
    open: (title, parent) => findOrCreate('M_MyCircle', () => new VeltoMyCirclePanel(title, parent)),
  },
];

/** The home of the collaboration, with the user's own space, groups and circle. */
export class VeltoSocialPanel extends WallToWallPanel {
  override readonly screenKey = 'M_Social';

  constructor(title: string) {
    super(title);
    const rows = entries.map(({ name, image, open }) =>
      h(
        'li',
        {},
        h(
          'button',
          { type: 'button', onclick: () => open(name, this).enter() },
          h('span', { class: image }),
          h('b', {}, name),
        ),
      ),
    );
    this.addToContent(h('ul', { class: 'people-rows' }, ...rows));
  }

  override enter(): void {
    super.enter();
    // Shared presentations need the player of a device.
    if (hasNativeShell()) void this.offerContents();
  }

  /** Offers to download shared presentations, while the user can go on. */
  private async offerContents(): Promise<void> {
    try {
      const { collabContents } = await import('../contents/index.ts');
      this.content.element.append(collabContents().bar);
      await collabContents().check();
    } catch (error) {
      writeLog(`Shared contents are not known: ${messageOf(error)}`);
    }
  }

  /**
   * Opens a target. "MySpace" is the user's own space, "MySpace:OMAR" that of a colleague, any other text a group's id.
   */
  async openTarget({ group, documentIds, fileNames }: SocialTarget): Promise<AppScreen> {
    const [space, groups] = entries;
    const [prefix, owner = me().id] = group.split(':');
    if (prefix === 'MySpace') return isMe(owner) ? space!.open(space!.name, this) : this.openSpaceOf(owner);
    const list = new VeltoCollabFeedPanel(groups!.name, this);
    list.enter();
    const feed = await list.findFeed(group);
    const files = documentIds.map((id, index) => ({ id, name: fileNames[index] ?? id, docType: '' }));
    if (feed && files.length) shareInGroup({ id: group, name: feed.title, kind: 'G' }, files);
    return feed ?? list;
  }

  /** Opens the space of another user. If the names cannot be loaded, its title is the user's code. */
  private async openSpaceOf(id: string): Promise<AppScreen> {
    const people = await askEntities(['U']).catch(() => []);
    const { name } = people.find((person) => person.id === id) ?? { name: id };
    return new VeltoMySpace(name, this, { id, name, kind: 'U' });
  }
}

/** Opens the home of the collaboration. A target leads on to a group or a space. */
export async function openSocial(title: string, target?: SocialTarget): Promise<AppScreen> {
  await loadDrafts();
  const home = screenRegistry.get('M_Social');
  const panel = home instanceof VeltoSocialPanel ? home : new VeltoSocialPanel(title || 'Social');
  if (!target?.group) return panel;
  panel.enter();
  return panel.openTarget(target);
}
