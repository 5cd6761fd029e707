import { mdiClose } from '@mdi/js';
import { readEntities, socialServlet, type Entity, type EntityKind } from '../../contract/index.ts';
import { h, icon, keepFingersOff, Panel, Widget } from '../../kit/index.ts';
import { askNewest } from '../../objects/index.ts';
import { SuggestBox } from '../../widgets/index.ts';
import './people.css';
import { groupPicture, userPicture } from './pictures.ts';

interface SearchSettings {
  title: string;
  /** Whom it offers. */
  kinds: readonly EntityKind[];
  /** "MySpace" where the user shares out of his own space. */
  menu?: string;
  onSearch(entity: Entity): void;
}

const kindNames: Record<EntityKind, string> = { U: '', G: 'Group', C: 'Circle' };
const suggestionLimit = 6;

export const pictureOf = ({ id, kind }: Entity): HTMLElement => (kind === 'U' ? userPicture(id) : groupPicture(''));
export const isSame = (one: Entity, other: Entity): boolean => one.id === other.id && one.kind === other.kind;

/** All whom the user may name. */
export async function askEntities(kinds: readonly EntityKind[], menu = ''): Promise<Entity[]> {
  const filter = kinds.join(',');
  const parameters = { action: 'SEARCH_IN_UCG', filter, Menu: menu };
  const name = `SEARCH_IN_UCG_${filter}${menu}`;
  return readEntities(await askNewest({ name, servlet: socialServlet, parameters, quiet: true }));
}

/** Finds users, groups and circles by the beginning of a word in their names. */
export class VeltoSearchPlugin extends Widget {
  private readonly box: HTMLInputElement;
  private asked: Promise<Entity[]> | null = null;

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
      isOneMeant: true,
      nothing: 'Nobody has this name',
    });
    this.onDispose(() => suggestions.dispose());
  }

  /** What was typed since the last choice. */
  get typed(): string {
    return this.box.value.trim();
  }

  /** All candidates at once; after a failure the next letter asks again. */
  private ask(): Promise<Entity[]> {
    const { kinds, menu } = this.settings;
    return (this.asked ??= askEntities(kinds, menu).catch((error) => {
      this.asked = null;
      throw error;
    }));
  }

  /** Whose name begins with the text leads: a common surname would push him out. */
  private find(typed: string, entities: Entity[]): Entity[] {
    const wanted = typed.toLowerCase().split(/\s+/);
    const fits = ({ name }: Entity) => {
      const words = name.toLowerCase().split(/\s+/);
      return wanted.every((part) => words.some((word) => word.startsWith(part)));
    };
    const begins = ({ name }: Entity) => Number(name.toLowerCase().startsWith(wanted[0]!));
    const found = entities.filter(fits).sort((one, other) => begins(other) - begins(one));
    return found.slice(0, suggestionLimit);
  }
}

/** People that are chosen for something, with the search that adds to them. */
export class PeoplePicker extends Panel {
  private readonly list = h('ul', { class: 'people-chosen' });
  private readonly news = h('p', { class: 'people-news', role: 'status' });
  private readonly search: VeltoSearchPlugin;

  /** Those who are fixed stay. `noteOf` tells more of somebody. */
  constructor(
    search: Omit<SearchSettings, 'onSearch'>,
    public chosen: Entity[] = [],
    private readonly fixed: readonly Entity[] = [],
    private readonly noteOf: (entity: Entity) => string = () => '',
  ) {
    super(h('div', { class: 'people-picker' }));
    this.search = this.add(new VeltoSearchPlugin({ ...search, onSearch: (entity) => this.choose(entity) }));
    this.element.append(this.news, this.list);
    this.draw();
  }

  choose(entity: Entity): void {
    const isKnown = this.chosen.some((one) => isSame(one, entity));
    this.news.textContent = isKnown ? 'Already added.' : '';
    if (isKnown) return;
    this.chosen = [...this.chosen, entity];
    this.draw();
  }

  draw(): void {
    const remove = (entity: Entity) => {
      const at = this.chosen.indexOf(entity);
      this.chosen = this.chosen.toSpliced(at, 1);
      this.news.textContent = `${entity.name} is removed.`;
      this.draw();
      // The next one comes under the finger, and under the keys.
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
          ...(this.fixed.some((one) => isSame(one, entity))
            ? []
            : [h('button', { ...button, onclick: () => remove(entity) }, icon(mdiClose))]),
        );
      }),
    );
  }

  /** Whoever has typed a name and not chosen anybody by it believes that it counts. */
  check(): void {
    const { typed } = this.search;
    if (typed) throw new Error(`Please choose somebody for "${typed}", or clear it.`);
  }

  /** What has changed since those were chosen. */
  changesSince(before: readonly Entity[]): { added: Entity[]; removed: Entity[] } {
    const lacks = (list: readonly Entity[]) => (entity: Entity) => !list.some((one) => isSame(one, entity));
    return { added: this.chosen.filter(lacks(before)), removed: before.filter(lacks(this.chosen)) };
  }
}
