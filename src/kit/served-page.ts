import { loadPurifier, ownName } from './markup.ts';
import { runCalls, type PageFunction } from './page-calls.ts';
import { actAsButton } from './touch.ts';
import { Panel } from './widget.ts';

/** Matches the beginning of a link that calls a function. */
const script = /^\s*javascript:/i;

/**
 * A page that the suite has drawn. Its markup calls functions of its own, by `onclick` and the like: they are looked up
 * in a table.
 */
export class ServedPage<E extends HTMLElement = HTMLElement> extends Panel<E> {
  private functions: Record<string, PageFunction> = {};

  /** `marks` are attributes of the suite's own, in small letters. They stay as data of their elements. */
  constructor(
    element: E,
    private readonly marks: readonly string[] = [],
  ) {
    super(element);
    element.classList.add('served-markup');
  }

  /**
   * Copies event attributes, script links and marks into data attributes, because the sanitiser removes the originals.
   */
  protected prepare(body: HTMLElement): void {
    for (const element of body.querySelectorAll('*'))
      for (const { name, value } of [...element.attributes])
        // "keyup" becomes "input": the keyboards of phones do not report keys, and pasted text has none.
        if (name.startsWith('on')) element.setAttribute(`data-${name.replace('keyup', 'input')}`, value);
        else if (name === 'href' && script.test(value)) element.setAttribute('data-onclick', value.replace(script, ''));
        else if (this.marks.includes(name)) element.setAttribute(`data-${name}`, value);
  }

  async show(markup: string, functions: Record<string, PageFunction>): Promise<void> {
    const purify = await loadPurifier(true);
    this.functions = functions;
    this.element.replaceChildren(this.clean(markup, purify));
    this.follow(this.element);
  }

  /** Puts more of the suite's markup into one of the page's elements. */
  async put(element: HTMLElement, markup: string): Promise<void> {
    element.replaceChildren(this.clean(markup, await loadPurifier(true)));
    this.follow(element);
  }

  private clean(markup: string, purify: (markup: string) => DocumentFragment): DocumentFragment {
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    this.prepare(body);
    return purify(body.innerHTML);
  }

  private readonly heard = new Set<string>();
  private follow(part: HTMLElement): void {
    for (const element of part.querySelectorAll<HTMLElement>('[data-onclick]')) actAsButton(element);
    for (const element of part.querySelectorAll<HTMLElement>('*'))
      for (const mark of Object.keys(element.dataset)) {
        const name = mark.slice(2);
        if (!mark.startsWith('on') || this.heard.has(name)) continue;
        this.heard.add(name);
        this.element.addEventListener(name, (event) => this.answer(event), { capture: true });
      }
  }

  /** Runs the `onload` calls of the markup. */
  start(): void {
    for (const element of this.element.querySelectorAll<HTMLElement>('[data-onload]'))
      runCalls(element.dataset.onload!, element, this.functions);
  }

  private answer(event: Event): void {
    const { type, target } = event;
    const element = (target as Element).closest<HTMLElement>(`[data-on${type}]`);
    if (element) runCalls(element.dataset[`on${type}`]!, element, this.functions, event);
  }

  /** The element that has this id in the suite's markup. */
  find<Found extends HTMLElement = HTMLElement>(id: string): Found | null {
    return this.element.querySelector<Found>(`#${CSS.escape(ownName(id))}`);
  }
  findAll<Found extends HTMLElement = HTMLInputElement>(selector: string): Found[] {
    return [...this.element.querySelectorAll<Found>(selector)];
  }
}
