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
import { createPageMark, getWorkplace, onPressOutside, popupNews, VeltoGlobal } from '../../base/index.ts';
import { currentApplication } from './application.ts';
import { IconComponent } from './icon.ts';
import { page } from './page.ts';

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
  /** True for a form: the user is asked before he closes it with something entered. */
  isForm?: boolean;
  /** Decides whether the user may close the overlay, in place of the question about unsaved work. */
  mayClose?: () => boolean | Promise<boolean>;
}

type Content = Type<unknown> | TemplateRef<unknown>;

/** Overlays in the order in which they were opened. */
const openOverlays = new Set<OpenOverlay>();

/** Shows each overlay while the component that it was opened from is in the page, and hides it otherwise. */
const updateVisibilities = (): void => openOverlays.forEach((overlay) => overlay.updateVisibility());

/** Scroll positions, which the browser may forget while an element is hidden. */
const scrollPositionsIn = (element: Element): [part: Element, left: number, top: number][] =>
  [...element.querySelectorAll('*')].flatMap((part) =>
    part.scrollTop || part.scrollLeft ? [[part, part.scrollLeft, part.scrollTop]] : [],
  );

/** An overlay that `openOverlay` has opened. Its content gets it by `inject(OpenOverlay)`. */
export class OpenOverlay<Result = unknown> {
  readonly element = document.createElement('dialog');
  /** Resolves to the result when the overlay closes, or to undefined when the user has left it. */
  readonly closed: Promise<Result | undefined>;
  /** Resolves `closed`. As a method, it lets overlays with any kind of result stand in one set. */
  private readonly closing: { resolve(result?: Result): void } = { resolve: () => {} };
  /** An empty element in the component that has opened the overlay. It reports when that enters or leaves the page. */
  private readonly originMark = createPageMark(updateVisibilities);
  private readonly hasOrigin: boolean;
  private readonly frame: ComponentRef<OverlayFrameComponent>;
  private scrollPositions: ReturnType<typeof scrollPositionsIn> = [];
  private lastFocus: Element | null = null;
  private readonly opener = document.activeElement;
  private readonly stopListening = VeltoGlobal.getInstance().events.on('sessionChanged', () => this.close());
  private isAsking = false;
  /** Whether closing would lose something that the user has entered. Content without `isForm` may set its own check. */
  isUnsaved = (): boolean => false;

  constructor(
    content: Content,
    readonly settings: OverlaySettings,
  ) {
    this.closed = new Promise((resolve) => (this.closing.resolve = resolve));
    const components = [...getWorkplace().querySelectorAll('.qv-root')].filter((one) => one.checkVisibility());
    const component = document.activeElement?.closest('.qv-root') ?? components.at(-1);
    this.hasOrigin = Boolean(component);
    component?.append(this.originMark);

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
    element.addEventListener('close', () => this.shouldShow() && !element.open && this.close());
    onPressOutside(element, () => void this.leave());
    if (settings.isForm)
      for (const type of ['input', 'change']) element.addEventListener(type, () => (this.isUnsaved = () => true));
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
    openOverlays.add(this);
    this.frame.changeDetectorRef.detectChanges();
    this.frame.instance.fill(content);
    // The content is drawn now, because components that load into it look for their place there.
    this.frame.changeDetectorRef.detectChanges();
    this.updateVisibility();
  }

  /** Closes the overlay for the user, unless he keeps his unsaved work or `mayClose` refuses. */
  async leave(): Promise<void> {
    if (this.isAsking) return;
    this.isAsking = true;
    try {
      const { mayClose = () => !this.isUnsaved() || page.mayCloseComponent(this) } = this.settings;
      if (await mayClose()) this.close();
    } finally {
      this.isAsking = false;
    }
  }

  close(result?: Result): void {
    if (!openOverlays.delete(this)) return;
    this.stopListening();
    const hadFocus = this.element.contains(document.activeElement);
    this.element.close();
    this.originMark.remove();
    this.frame.destroy();
    this.element.remove();
    if (hadFocus) (this.opener as HTMLElement | null)?.focus({ preventScroll: true });
    popupNews.emit('hide', this);
    this.closing.resolve(result);
  }

  /** Whether it was opened from a component, or from an overlay in it. */
  wasOpenedFrom(component: Element): boolean {
    const outer = [...openOverlays].find(({ element }) => element.contains(this.originMark));
    return component.contains(this.originMark) || Boolean(outer?.wasOpenedFrom(component));
  }

  private shouldShow(): boolean {
    if (!openOverlays.has(this)) return false;
    const outer = [...openOverlays].find(({ element }) => element.contains(this.originMark));
    return outer ? outer.shouldShow() : !this.hasOrigin || this.originMark.isConnected;
  }

  updateVisibility(): void {
    const { element } = this;
    const shouldShow = this.shouldShow();
    if (shouldShow === element.open) return;
    if (shouldShow) {
      element.showModal();
      for (const [part, left, top] of this.scrollPositions) part.scrollTo({ left, top, behavior: 'instant' });
      ((this.lastFocus as HTMLElement | null) ?? this.frame.instance.firstFocus())?.focus({ preventScroll: true });
    } else {
      this.scrollPositions = scrollPositionsIn(element);
      this.lastFocus = element.contains(document.activeElement) ? document.activeElement : null;
      element.close();
    }
    popupNews.emit(shouldShow ? 'show' : 'hide', this);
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
    <div class="qv-overlay-content"><ng-container #contentSlot /></div>
  `,
})
class OverlayFrameComponent {
  protected readonly overlay = inject(OpenOverlay);
  protected readonly close = mdiClose;
  private readonly contentSlot = viewChild.required('contentSlot', { read: ViewContainerRef });
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  readonly injector = inject(Injector);

  fill(content: Content): void {
    const { inputs = {}, outputs = {} } = this.overlay.settings;
    if (content instanceof TemplateRef) return void this.contentSlot().createEmbeddedView(content, inputs, this);
    const bindings = [
      ...Object.entries(inputs).map(([name, value]) => inputBinding(name, isSignal(value) ? value : () => value)),
      ...Object.entries(outputs).map(([name, listener]) => outputBinding(name, listener as (event: unknown) => void)),
    ];
    this.contentSlot().createComponent(content, { bindings });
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
 * Opens a component, or a template of one, over the page. One step back closes one overlay. The overlay is hidden while
 * a screen that was opened from it covers the page, and closes with the component that it was opened from.
 */
export const openOverlay = <Result = unknown>(content: Content, settings: OverlaySettings): OpenOverlay<Result> =>
  new OpenOverlay<Result>(content, settings);

/** Closes all overlays that were opened from a component. Call it when the component ends. */
export function closeOverlaysOf(component: Element): void {
  for (const overlay of [...openOverlays].reverse()) if (overlay.wasOpenedFrom(component)) overlay.close();
}
