/*
 * Suggests entities below a search box while the user types. Each input event runs `suggest`,
 * which splits the text into words, waits for the list from `loadEntities` and filters it on the
 * device, so typing causes no further requests once the list is there. A click on a row empties
 * the box and hands the entity to the `choose` function of the settings.
 */
import { readEntities, type Entity, type EntityKind } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import type { Surroundings } from '../../plugins/core/index.ts';
import { VeltoPluginResources } from '../look/index.ts';
import { askPeople, createUserPicture } from './requests.ts';

interface SearchSettings {
  title: string;
  kinds: readonly EntityKind[];
  /** "MySpace" if the user shares a post of his own space, otherwise empty. */
  menu: string;
  choose(entity: Entity): void;
}

/** Words behind the names of groups (G) and circles (C). Users (U) have none. */
const kindNames: Record<EntityKind, string> = { U: '', G: 'Group', C: 'Circle' };
/** Greatest number of names that are offered. */
const maxNames = 20;

/**
 * Blank text gives an empty array, because `filter(Boolean)` drops the empty strings that `split`
 * leaves at spaces on the edges. `suggest` relies on this to clear the list.
 */
const wordsOf = (text: string) => text.toLowerCase().split(/\s+/).filter(Boolean);

/** Whether each typed word is the beginning of a word in the name. */
const matches = (name: string, typed: string[]) => {
  const words = wordsOf(name);
  // The order of the words is free: "an sm" finds "Smith Anna", but "nna" does not.
  return typed.every((part) => words.some((word) => word.startsWith(part)));
};

/** Search box that suggests users and groups. */
export class VeltoSearchPlugin extends Widget {
  private readonly box: HTMLInputElement;
  private readonly list = h('ul', { class: 'VeltosearchPluginPopupBox suggestPopupContent' });
  private entities: Promise<Entity[]> | null = null;

  constructor(
    private readonly surroundings: Surroundings,
    private readonly settings: SearchSettings,
  ) {
    const { title } = settings;
    const box = h('input', { type: 'search', class: 'searchSuggBxPlugin', placeholder: title, 'aria-label': title });
    const picture = h('img', {
      class: 'searchImg',
      src: VeltoPluginResources.getResource('searchFilterImage').uri,
      alt: '',
    });
    const row = h('div', { class: 'srchPlugnHzPnl' }, box, picture);
    super(h('div', { class: 'srchPopupPnl' }, h('div', { class: 'srchPlugnVrtPnl' }, row)));
    this.box = box;
    this.element.append(this.list);
    this.listen(box, 'input', () => void this.suggest());
  }

  /** Loads the users and groups once. After a failure, the next letter loads them again. */
  private loadEntities(): Promise<Entity[]> {
    const { kinds, menu } = this.settings;
    // The promise itself is kept, so letters typed during the request wait for the same answer.
    this.entities ??= askPeople(this.surroundings, 'SEARCH_IN_UCG', { filter: kinds.join(','), Menu: menu })
      .then((text) => readEntities(text).filter(({ kind }) => kinds.includes(kind)))
      .catch((error) => {
        this.entities = null;
        throw error;
      });
    return this.entities;
  }

  private async suggest(): Promise<void> {
    const { value } = this.box;
    const typed = wordsOf(value);
    if (!typed.length) return this.list.replaceChildren();
    try {
      const matching = (await this.loadEntities()).filter(({ name }) => matches(name, typed));
      // The text has changed during the wait, so a later call draws the list.
      if (this.box.value !== value) return;
      // `filter` has made a new array, so sorting leaves the kept one as it was.
      matching.sort((one, other) => one.name.localeCompare(other.name));
      // Sorting comes before the cut: of 25 matches, the first 20 by name remain.
      this.list.replaceChildren(...matching.slice(0, maxNames).map((entity) => this.createRow(entity)));
      if (!matching.length) this.showNote('Nobody has this name');
    } catch (error) {
      this.showNote(error instanceof Error ? error.message : String(error));
    }
  }

  private showNote(words: string): void {
    this.list.replaceChildren(h('li', { class: 'people-note', role: 'status' }, words));
  }

  private createRow(entity: Entity): HTMLElement {
    const { id, kind, name } = entity;
    // Setting `value` by code fires no input event, so the list must be emptied here as well.
    const onclick = () => {
      this.box.value = '';
      this.list.replaceChildren();
      this.box.focus();
      this.settings.choose(entity);
    };
    const picture = createUserPicture(id, this.surroundings, 'usrLblImg');
    const parts = [picture, h('span', {}, name), h('small', {}, kindNames[kind])];
    return h('li', {}, h('button', { type: 'button', class: 'item', onclick }, ...parts));
  }
}
