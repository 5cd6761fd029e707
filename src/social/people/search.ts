import { mdiClose } from '@mdi/js';
import { readEntities, socialServlet, type Entity, type EntityKind, type MemberChange } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, Widget } from '../../kit/index.ts';
import { askNewest } from '../../objects/index.ts';
import { SuggestBox } from '../../widgets/index.ts';
import './people.css';
import { groupPicture, userPicture } from './pictures.ts';

interface SearchSettings {
  title: string;
  /** The kinds that are offered: "U" users, "G" groups, "C" circles. */
  kinds: readonly EntityKind[];
  /** "MySpace" if the user shares from his own space. */
  menu?: string;
  onSearch(entity: Entity): void;
}

const kindNames: Record<EntityKind, string> = { U: '', G: 'Group', C: 'Circle' };
const suggestionLimit = 6;

export const pictureOf = ({ id, kind }: Entity): HTMLElement => (kind === 'U' ? userPicture(id) : groupPicture(''));
export const isSameEntity = (one: Entity, other: Entity): boolean => one.id === other.id && one.kind === other.kind;

/** Loads all users, groups and circles that the user may choose. */
export async function askEntities(kinds: readonly EntityKind[], menu = ''): Promise<Entity[]> {
  const filter = kinds.join(',');
  const parameters = { action: 'SEARCH_IN_UCG', filter, Menu: menu };
  const name = `SEARCH_IN_UCG_${filter}${menu}`;
  return readEntities(await askNewest({ name, servlet: socialServlet, parameters, quiet: true }));
}

/** A search box for users, groups and circles. It finds them by the beginning of a word in their names. */
export class VeltoSearchPlugin extends Widget {
  private readonly box: HTMLInputElement;
  private entities: Promise<Entity[]> | null = null;

  constructor(private readonly settings: SearchSettings) {
    const { title } = settings;
    const box = h('input', { type: 'search', class: 'searchSuggBxPlugin', placeholder: title, 'aria-label': title });
    super(h('div', { class: 'people-search' }, box));
    this.box = box;
    const suggestions = new SuggestBox<Entity>(box, {
      find: async (typed) => this.find(typed, await this.ask()),
      draw: (entity) => [pictureOf(entity), entity.name, h('small', {}, kindNames[entity.kind])],
      pick: (entity) => {
        box.value = '';
        settings.onSearch(entity);
      },
      picksOnlyOption: true,
      emptyText: 'Nobody has this name',
    });
    this.onDispose(() => suggestions.dispose());
  }

  /** The text in the box. A choice empties it. */
  get typed(): string {
    return this.box.value.trim();
  }

  /** Loads all names once. After a failure, the next typed letter starts another request. */
  private ask(): Promise<Entity[]> {
    const { kinds, menu } = this.settings;
    return (this.entities ??= askEntities(kinds, menu).catch((error) => {
      this.entities = null;
      throw error;
    }));
  }

  /** Names that fit the text. Those that begin with it come first, so that a common surname does not push them out. */
  private find(typed: string, entities: Entity[]): Entity[] {
    const typedWords = typed.toLowerCase().split(/\s+/);
    const fits = ({ name }: Entity) => {
      const words = name.toLowerCase().split(/\s+/);
      return typedWords.every((part) => words.some((word) => word.startsWith(part)));
    };
    const begins = ({ name }: Entity) => Number(name.toLowerCase().startsWith(typedWords[0]!));
    const found = entities.filter(fits).sort((one, other) => begins(other) - begins(one));
    return found.slice(0, suggestionLimit);
  }
}

export function changesBetween(before: readonly Entity[], after: readonly Entity[]): MemberChange {
  const lacks = (list: readonly Entity[]) => (entity: Entity) => !list.some((one) => isSameEntity(one, entity));
  return { added: after.filter(lacks(before)), removed: before.filter(lacks(after)) };
}

/** A list of chosen people, with a search that adds to it. */
export class PeoplePicker extends Panel {
  private readonly list = h('ul', { class: 'people-chosen' });
  private readonly status = h('p', { class: 'people-news', role: 'status' });
  private readonly search: VeltoSearchPlugin;

  /** People in `fixed` cannot be removed. `noteOf` returns a text below a name. */
  constructor(
    search: Omit<SearchSettings, 'onSearch'>,
    public chosen: Entity[] = [],
    private readonly fixed: readonly Entity[] = [],
    private readonly noteOf: (entity: Entity) => string = () => '',
  ) {
    super(h('div', { class: 'people-picker' }));
    this.search = this.add(new VeltoSearchPlugin({ ...search, onSearch: (entity) => this.choose(entity) }));
    this.element.append(this.status, this.list);
    this.draw();
  }

  choose(entity: Entity): void {
    const isChosen = this.chosen.some((one) => isSameEntity(one, entity));
    this.status.textContent = isChosen ? 'Already added.' : '';
    if (isChosen) return;
    this.chosen = [...this.chosen, entity];
    this.draw();
    this.emitInput();
  }

  /** Tells the form around the list that the user has changed something. */
  private emitInput(): void {
    this.element.dispatchEvent(new Event('input', { bubbles: true }));
  }

  draw(): void {
    const remove = (entity: Entity) => {
      const at = this.chosen.indexOf(entity);
      this.chosen = this.chosen.toSpliced(at, 1);
      this.status.textContent = `${entity.name} is removed.`;
      this.draw();
      this.emitInput();
      // The next row moves under the finger, and gets the focus.
      keepFingersOff([this.list]);
      this.list.children[Math.min(at, this.chosen.length - 1)]?.querySelector('button')?.focus();
    };
    this.list.replaceChildren(
      ...this.chosen.map((entity) => {
        const title = `Remove ${entity.name}`;
        const note = this.noteOf(entity) || kindNames[entity.kind];
        const button = { type: 'button', class: 'removeUserLbl', title, 'aria-label': title };
        return h(
          'li',
          {},
          pictureOf(entity),
          h('span', {}, entity.name, ...(note ? [h('small', {}, note)] : [])),
          ...(this.fixed.some((one) => isSameEntity(one, entity))
            ? []
            : [h('button', { ...button, onclick: () => remove(entity) }, icon(mdiClose))]),
        );
      }),
    );
  }

  /** Throws if a name was typed but nobody chosen, because the user may believe that it counts. */
  throwIfUnpicked(): void {
    const { typed } = this.search;
    if (typed) throw new Error(`Please choose somebody for "${typed}", or clear it.`);
  }

  /** The differences between an earlier choice and the current one. */
  changesSince(before: readonly Entity[]): MemberChange {
    return changesBetween(before, this.chosen);
  }
}
