import { loadPurifier, prefixedName } from './markup.ts';
import { runCalls, type PageFunction } from './page-calls.ts';
import { actAsButton } from './touch.ts';
import { Panel } from './widget.ts';

/** Matches the beginning of a link that calls a function. */
const script = /^\s*javascript:/i;

/**
 * Shows a page that the suite has written. Its event attributes, `onclick` for instance, may call only the functions
 * that `show` is given.
 */
export class ServedPage<E extends HTMLElement = HTMLElement> extends Panel<E> {
  private functions: Record<string, PageFunction> = {};

  /** `suiteAttributes` are attributes that only the suite uses, in lower case. `data-NAME` holds their values. */
  constructor(
    element: E,
    private readonly suiteAttributes: readonly string[] = [],
  ) {
    super(element);
    element.classList.add('served-markup');
  }

  /**
   * Copies event attributes, script links and the suite's attributes into data attributes, because the sanitiser
   * removes the originals.
   */
  protected prepare(body: HTMLElement): void {
    for (const element of body.querySelectorAll('*'))
      for (const { name, value } of [...element.attributes])
        // "keyup" becomes "input": the keyboards of phones do not report keys, and pasted text has none.
        if (name.startsWith('on')) element.setAttribute(`data-${name.replace('keyup', 'input')}`, value);
        else if (name === 'href' && script.test(value)) element.setAttribute('data-onclick', value.replace(script, ''));
        else if (this.suiteAttributes.includes(name)) element.setAttribute(`data-${name}`, value);
  }

  async show(markup: string, functions: Record<string, PageFunction>): Promise<void> {
    const purify = await loadPurifier(true);
    this.functions = functions;
    this.element.replaceChildren(this.clean(markup, purify));
    this.listenForCalls(this.element);
  }

  /** Puts more of the suite's markup into one of the page's elements. */
  async put(element: HTMLElement, markup: string): Promise<void> {
    element.replaceChildren(this.clean(markup, await loadPurifier(true)));
    this.listenForCalls(element);
  }

  private clean(markup: string, purify: (markup: string) => DocumentFragment): DocumentFragment {
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    this.prepare(body);
    return purify(body.innerHTML);
  }

  private readonly listenedEvents = new Set<string>();
  private listenForCalls(part: HTMLElement): void {
    for (const element of part.querySelectorAll<HTMLElement>('[data-onclick]')) actAsButton(element);
    for (const element of part.querySelectorAll<HTMLElement>('*'))
      for (const attribute of Object.keys(element.dataset)) {
        const name = attribute.slice(2);
        if (!attribute.startsWith('on') || this.listenedEvents.has(name)) continue;
        this.listenedEvents.add(name);
        this.element.addEventListener(name, (event) => this.runCallsOf(event), { capture: true });
      }
  }

  /** Runs the `onload` calls of the markup. */
  runLoadCalls(): void {
    for (const element of this.element.querySelectorAll<HTMLElement>('[data-onload]'))
      runCalls(element.dataset.onload!, element, this.functions);
  }

  private runCallsOf(event: Event): void {
    const { type, target } = event;
    const element = (target as Element).closest<HTMLElement>(`[data-on${type}]`);
    if (element) runCalls(element.dataset[`on${type}`]!, element, this.functions, event);
  }

  /** The element that has this id in the suite's markup. */
  find<Found extends HTMLElement = HTMLElement>(id: string): Found | null {
    return this.element.querySelector<Found>(`#${CSS.escape(prefixedName(id))}`);
  }
  findAll<Found extends HTMLElement = HTMLInputElement>(selector: string): Found[] {
    return [...this.element.querySelectorAll<Found>(selector)];
  }
}
