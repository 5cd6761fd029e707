import { readEntities, type Entity, type EntityKind } from '../../contract/index.ts';
import { h, Widget } from '../../kit/index.ts';
import type { Surroundings } from '../../plugins/core/index.ts';
import { askPeople, createUserPicture } from './requests.ts';

interface SearchSettings {
  title: string;
  kinds: readonly EntityKind[];
  /** "MySpace" where a user shares out of his own space. */
  menu: string;
  choose(entity: Entity): void;
}

const kindNames: Record<EntityKind, string> = { U: '', G: 'Group', C: 'Circle' };
/** Greatest number of names that are offered. */
const limit = 20;

const wordsOf = (text: string) => text.toLowerCase().split(/\s+/).filter(Boolean);

/** Every typed word begins a word of the name. */
const fits = (name: string, typed: string[]) => {
  const words = wordsOf(name);
  return typed.every((part) => words.some((word) => word.startsWith(part)));
};

/** Finds users and groups by the beginning of a word in their names. */
export class VeltoSearchPlugin extends Widget {
  private readonly box: HTMLInputElement;
  private readonly found = h('ul', { class: 'people-found' });
  private candidates: Promise<Entity[]> | null = null;

  constructor(
    private readonly surroundings: Surroundings,
    private readonly settings: SearchSettings,
  ) {
    const { title } = settings;
    const box = h('input', { type: 'search', class: 'people-search', placeholder: title, 'aria-label': title });
    super(h('div', {}, box));
    this.box = box;
    this.element.append(this.found);
    this.listen(box, 'input', () => void this.suggest());
  }

  /** Loads the users and groups once. After a failure, the next letter loads them again. */
  private ask(): Promise<Entity[]> {
    const { kinds, menu } = this.settings;
    this.candidates ??= askPeople(this.surroundings, 'SEARCH_IN_UCG', { filter: kinds.join(','), Menu: menu })
      .then((text) => readEntities(text).filter(({ kind }) => kinds.includes(kind)))
      .catch((error) => {
        this.candidates = null;
        throw error;
      });
    return this.candidates;
  }

  private async suggest(): Promise<void> {
    const { value } = this.box;
    const typed = wordsOf(value);
    if (!typed.length) return this.found.replaceChildren();
    try {
      const fitting = (await this.ask()).filter(({ name }) => fits(name, typed));
      if (this.box.value !== value) return;
      fitting.sort((one, other) => one.name.localeCompare(other.name));
      this.found.replaceChildren(...fitting.slice(0, limit).map((entity) => this.offer(entity)));
      if (!fitting.length) this.say('Nobody has this name');
    } catch (error) {
      this.say(error instanceof Error ? error.message : String(error));
    }
  }

  private say(words: string): void {
    this.found.replaceChildren(h('li', { class: 'people-note', role: 'status' }, words));
  }

  private offer(entity: Entity): HTMLElement {
    const { id, kind, name } = entity;
    const onclick = () => {
      this.box.value = '';
      this.found.replaceChildren();
      this.box.focus();
      this.settings.choose(entity);
    };
    const parts = [createUserPicture(id, this.surroundings), h('span', {}, name), h('small', {}, kindNames[kind])];
    return h('li', {}, h('button', { type: 'button', class: 'people-entry', onclick }, ...parts));
  }
}
