import {
  ChangeDetectionStrategy,
  Component,
  createComponent,
  ElementRef,
  inject,
  inputBinding,
  Injector,
  isSignal,
  outputBinding,
  TemplateRef,
  viewChild,
  ViewContainerRef,
  type ComponentRef,
  type Type,
} from '@angular/core';
import { mdiClose } from '@mdi/js';
import { getWorkplace, onPressOutside, popupNews, VeltoGlobal } from '../../base/index.ts';
import { currentApplication } from './application.ts';
import { IconComponent } from './icon.ts';

export interface OverlaySettings {
  /** The title in the bar, which screen readers read out. */
  title: string;
  /** Inputs of the component, or the names that a template sees. A signal keeps an input up to date. */
  inputs?: Record<string, unknown>;
  outputs?: Record<string, (event: never) => void>;
  /** "page" covers the page, "box" stands in its middle. */
  size?: 'page' | 'box';
  /** Width and height of a box, with their units. A box is never larger than the window. */
  width?: string;
  height?: string;
  /** False for a content that has a header with a close button itself. */
  hasBar?: boolean;
  /** Handles Back and Escape. True when it has led to another page of the content, so that the overlay stays open. */
  goBack?: () => boolean;
  /** Decides whether the user may close the overlay. */
  mayClose?: () => boolean | Promise<boolean>;
}

type Content = Type<unknown> | TemplateRef<unknown>;

/** Overlays in the order in which they were opened. */
const open = new Set<OpenOverlay>();

/** Shows each overlay while the component that it was opened from is in the page, and hides it otherwise. */
const followPages = (): void => open.forEach((overlay) => overlay.followPage());

const homeName = 'qv-overlay-home';

/** An empty element in the component that an overlay was opened from. It leaves the page and returns with it. */
function createHome(): HTMLElement {
  if (!customElements.get(homeName))
    customElements.define(
      homeName,
      class extends HTMLElement {
        connectedCallback(): void {
          followPages();
        }
        disconnectedCallback(): void {
          followPages();
        }
      },
    );
  const home = document.createElement(homeName);
  home.hidden = true;
  return home;
}

/** Scroll positions, which the browser may forget while an element is hidden. */
const positionsIn = (element: Element): [part: Element, left: number, top: number][] =>
  [...element.querySelectorAll('*')].flatMap((part) =>
    part.scrollTop || part.scrollLeft ? [[part, part.scrollLeft, part.scrollTop]] : [],
  );

/** An overlay that `openOverlay` has opened. Its content gets it by `inject(OpenOverlay)`. */
export class OpenOverlay<Result = unknown> {
  readonly element = document.createElement('dialog');
  /** Resolves to the result when the overlay closes, or to undefined when the user has left it. */
  readonly closed: Promise<Result | undefined>;
  private readonly ending: { finish(result?: Result): void } = { finish: () => {} };
  private readonly home = createHome();
  private readonly hasHome: boolean;
  private readonly frame: ComponentRef<OverlayFrameComponent>;
  private positions: ReturnType<typeof positionsIn> = [];
  private focus: Element | null = null;
  private readonly opener = document.activeElement;
  private readonly stopListening = VeltoGlobal.getInstance().events.on('signedIn', () => this.close());
  private isAsking = false;

  constructor(
    content: Content,
    readonly settings: OverlaySettings,
  ) {
    this.closed = new Promise((resolve) => (this.ending.finish = resolve));
    const components = [...getWorkplace().querySelectorAll('.qv-root')].filter((one) => one.checkVisibility());
    const component = document.activeElement?.closest('.qv-root') ?? components.at(-1);
    this.hasHome = Boolean(component);
    component?.append(this.home);

    const { title, size = 'box', width = '500px', height = '' } = settings;
    const { element } = this;
    element.className = `qv-overlay qv-overlay-${size}`;
    element.ariaLabel = title;
    if (size === 'box') Object.assign(element.style, { width, height });
    element.addEventListener('cancel', (event) => {
      if (event.target !== element) return;
      event.preventDefault();
      if (!settings.goBack?.()) void this.leave();
    });
    // Some browsers close a dialog at the second Escape, although the first one was prevented.
    element.addEventListener('close', () => this.isWanted() && !element.open && this.close());
    onPressOutside(element, () => void this.leave());
    document.body.append(element);

    const application = currentApplication();
    const elementInjector = Injector.create({
      parent: application.injector,
      providers: [{ provide: OpenOverlay, useValue: this }],
    });
    this.frame = createComponent(OverlayFrameComponent, {
      environmentInjector: application.injector,
      elementInjector,
      hostElement: element.appendChild(document.createElement('qv-overlay-frame')),
    });
    application.attachView(this.frame.hostView);
    open.add(this);
    this.frame.changeDetectorRef.detectChanges();
    this.frame.instance.fill(content);
    // The content is drawn now, because components that load into it look for their place there.
    this.frame.changeDetectorRef.detectChanges();
    this.followPage();
  }

  /** Closes the overlay for the user, unless `mayClose` refuses. */
  async leave(): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      if (await (this.settings.mayClose?.() ?? true)) this.close();
    } finally {
      this.isAsking = false;
    }
  }

  close(result?: Result): void {
    if (!open.delete(this)) return;
    this.stopListening();
    const hadFocus = this.element.contains(document.activeElement);
    this.element.close();
    this.home.remove();
    this.frame.destroy();
    this.element.remove();
    if (hadFocus) (this.opener as HTMLElement | null)?.focus({ preventScroll: true });
    popupNews.emit('hide', this);
    this.ending.finish(result);
  }

  /** Whether it was opened from a component, or from an overlay in it. */
  isFrom(component: Element): boolean {
    const outer = [...open].find(({ element }) => element.contains(this.home));
    return component.contains(this.home) || Boolean(outer?.isFrom(component));
  }

  private isWanted(): boolean {
    if (!open.has(this)) return false;
    const outer = [...open].find(({ element }) => element.contains(this.home));
    return outer ? outer.isWanted() : !this.hasHome || this.home.isConnected;
  }

  followPage(): void {
    const { element } = this;
    const isWanted = this.isWanted();
    if (isWanted === element.open) return;
    if (isWanted) {
      element.showModal();
      for (const [part, left, top] of this.positions) part.scrollTo({ left, top, behavior: 'instant' });
      ((this.focus as HTMLElement | null) ?? this.frame.instance.firstFocus())?.focus({ preventScroll: true });
    } else {
      this.positions = positionsIn(element);
      this.focus = element.contains(document.activeElement) ? document.activeElement : null;
      element.close();
    }
    popupNews.emit(isWanted ? 'show' : 'hide', this);
  }
}

@Component({
  selector: 'qv-overlay-frame',
  imports: [IconComponent],
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: `
    @if (overlay.settings.hasBar !== false) {
      <div class="qv-overlay-bar">
        <h2 class="qv-overlay-title" tabindex="-1">{{ overlay.settings.title }}</h2>
        <button type="button" class="qv-icon-button" aria-label="Close" (click)="overlay.leave()">
          <qv-icon [path]="close" />
        </button>
      </div>
    }
    <div class="qv-overlay-content"><ng-container #place /></div>
  `,
})
class OverlayFrameComponent {
  protected readonly overlay = inject(OpenOverlay);
  protected readonly close = mdiClose;
  private readonly place = viewChild.required('place', { read: ViewContainerRef });
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly injector = inject(Injector);

  fill(content: Content): void {
    const { inputs = {}, outputs = {} } = this.overlay.settings;
    if (content instanceof TemplateRef) return void this.place().createEmbeddedView(content, inputs, this);
    const bindings = [
      ...Object.entries(inputs).map(([name, value]) => inputBinding(name, isSignal(value) ? value : () => value)),
      ...Object.entries(outputs).map(([name, hear]) => outputBinding(name, hear as (event: unknown) => void)),
    ];
    this.place().createComponent(content, { bindings });
  }

  /**
   * The element that has the focus first: a field with `autofocus`, else the title, so that no keyboard comes up
   * unasked.
   */
  firstFocus(): HTMLElement | null {
    return this.element.querySelector('[autofocus]') ?? this.element.querySelector('.qv-overlay-title');
  }
}

/**
 * Opens a component, or a template of one, over the page. One step back closes one overlay. It rests while a screen
 * that was opened from it covers the page, and ends with the component that it was opened from.
 */
export const openOverlay = <Result = unknown>(content: Content, settings: OverlaySettings): OpenOverlay<Result> =>
  new OpenOverlay<Result>(content, settings);

/** Closes all overlays that were opened from a component. Call it when the component ends. */
export function closeOverlaysOf(component: Element): void {
  for (const overlay of [...open].reverse()) if (overlay.isFrom(component)) overlay.close();
}
