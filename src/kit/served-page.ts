import { loadPurifier, prefixedName } from './markup.ts';
import { runCalls, type PageFunction } from '../base/index.ts';
import { actAsButton } from './touch.ts';
import { Panel } from './widget.ts';

/** Matches the beginning of a link or event attribute that calls a function. */
const script = /^\s*javascript:/i;
const nothing = /^\s*(void\s*\(?\s*0\s*\)?)?\s*;?\s*$/;

/** Web, phone and mail addresses, and paths on the server. */
const openable = /^\s*(https?:|tel:|sms:|mailto:|\/(?!\/))/i;

/** Calls a function that the app offers to all pages on the window. */
function callWindow(name: string, ...values: unknown[]): unknown {
  const run = (window as unknown as Record<string, ((...values: unknown[]) => unknown) | undefined>)[name];
  if (!run) throw new Error('It is not there yet.');
  return run(...values);
}

/** Functions that every page may call. */
const commonFunctions: Record<string, PageFunction> = {
  inAppBrow: (address: string, toolbar: unknown) =>
    openable.test(address) && void callWindow('inAppBrow', address, String(toolbar ?? '')),
  OpenWebUrl: (address: string) => void callWindow('OpenWebUrl', address),
  scrollToViewInput: (input: HTMLElement) => void callWindow('scrollToViewInput', input),
  showAttachmentsPlugin: (elementId: string, ...record: string[]) =>
    void callWindow('showAttachmentsPlugin', prefixedName(elementId), ...record),
};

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
    for (const element of body.querySelectorAll('*')) {
      for (const { name, value } of [...element.attributes])
        // "keyup" becomes "input": the keyboards of phones do not report keys, and pasted text has none.
        if (name.startsWith('on'))
          element.setAttribute(`data-${name.replace('keyup', 'input')}`, value.replace(script, ''));
        else if (this.suiteAttributes.includes(name)) element.setAttribute(`data-${name}`, value);
      const link = element.getAttribute('href') ?? '';
      if (!script.test(link)) continue;
      // A browser runs the link after `onclick`.
      const linkCalls = link.replace(script, '');
      const calls = [element.getAttribute('data-onclick') ?? '', nothing.test(linkCalls) ? '' : linkCalls];
      element.setAttribute('data-onclick', calls.filter(Boolean).join(';'));
    }
  }

  async show(markup: string, functions: Record<string, PageFunction>): Promise<void> {
    const purify = await loadPurifier(true);
    this.functions = { ...commonFunctions, ...functions };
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
    for (const element of this.element.querySelectorAll<HTMLElement>('[data-onload]')) this.runLoadCallsOf(element);
  }

  /** Runs the `onload` calls of an element once: the event of a picture may come before or after those of the page. */
  private runLoadCallsOf(element: HTMLElement): void {
    const calls = element.dataset.onload!;
    delete element.dataset.onload;
    runCalls(calls, element, this.functions);
  }

  private runCallsOf(event: Event): void {
    const { type, target } = event;
    const element = (target as Element).closest<HTMLElement>(`[data-on${type}]`);
    if (!element) return;
    if (type === 'load') return this.runLoadCallsOf(element);
    const { hasRun, isPrevented } = runCalls(element.dataset[`on${type}`]!, element, this.functions, event);
    if (isPrevented) event.preventDefault();
    // The suite's pages hide a missing picture by code, as in `this.style.display='none'`, which does not run here.
    if (type === 'error' && !hasRun) element.hidden = true;
  }

  /** The element that has this id in the suite's markup. */
  find<Found extends HTMLElement = HTMLElement>(id: string): Found | null {
    return this.element.querySelector<Found>(`#${CSS.escape(prefixedName(id))}`);
  }
  findAll<Found extends HTMLElement = HTMLInputElement>(selector: string): Found[] {
    return [...this.element.querySelectorAll<Found>(selector)];
  }
}
