import {
  ApplicationRef,
  ChangeDetectionStrategy,
  Component,
  computed,
  createComponent,
  DestroyRef,
  effect,
  ElementRef,
  EnvironmentInjector,
  inject,
  Injector,
  input,
  inputBinding,
  output,
  outputBinding,
  reflectComponentType,
  type ComponentRef,
  type Type,
} from '@angular/core';
import type { Scope } from '../../base/index.ts';
import { compileTemplate, type DrawTemplate, type TemplateComponent } from './template.ts';

/** The tile that a click in a template opens, with the row and the column that were clicked. */
export interface TemplateDrillDown {
  linkMetadata: string;
  column: string;
  value: unknown;
  rowData: Record<string, unknown>;
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  value !== null && typeof value === 'object' && !Array.isArray(value);

/**
 * Shows markup of the server over a record or a list of rows. `{{NAME}}`, `*ngIf`, `*ngFor`, bound attributes and
 * clicks mean what they mean in a component's template, but are read and never run. To draw a changed record, set a new
 * object as the context.
 */
@Component({
  selector: 'dynamic-template',
  changeDetection: ChangeDetectionStrategy.OnPush,
  template: '',
  // The class cuts off all that reaches beyond the element. Templates with components go without it, because the
  // components' lists of suggestions need that room.
  host: { '[class.served-markup]': 'hasOnlyMarkup()', '[style.display]': "hasOnlyMarkup() ? 'block' : null" },
})
export class DynamicTemplateComponent {
  readonly template = input.required<string>();
  readonly context = input<unknown>();
  /** Components that the markup may hold, by their elements. Their inputs are set by attributes in any letter case. */
  readonly elements = input<Record<string, Type<unknown>>>({});
  /** Functions that a click may call, beside `onDrillDown`, and other names that the markup reads. */
  readonly functions = input<Record<string, unknown>>({});
  readonly onDrillDown = output<TemplateDrillDown>();
  protected readonly hasOnlyMarkup = computed(() => !Object.keys(this.elements()).length);

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly application = inject(ApplicationRef);
  private readonly injector = inject(Injector);
  private readonly environmentInjector = inject(EnvironmentInjector);
  private components: ComponentRef<unknown>[] = [];

  constructor() {
    inject(DestroyRef).onDestroy(() => this.clear());
    effect((onCleanup) => {
      const [elements, scope] = [this.elements(), this.createScope()];
      let isCurrent = true;
      onCleanup(() => (isCurrent = false));
      const names = Object.keys(elements).map((name) => name.toLowerCase());
      void compileTemplate(this.template(), names).then((draw) => isCurrent && this.draw(draw, scope));
    });
  }

  /** Names that the template's expressions see. Functions and `context` replace columns of the same name. */
  private createScope(): Scope {
    const context = this.context();
    const drillDown = (linkMetadata = '', row: unknown = context, column = '') => {
      const rowData = isRecord(row) ? row : {};
      this.onDrillDown.emit({ linkMetadata, column, value: rowData[column], rowData });
    };
    return { ...(isRecord(context) ? context : {}), ...this.functions(), onDrillDown: drillDown, context };
  }

  private draw(draw: DrawTemplate, scope: Scope): void {
    this.clear();
    this.element.replaceChildren(...draw(scope, (component) => this.create(component)));
  }

  private create({ name, inputs, events }: TemplateComponent): Node {
    const type = Object.entries(this.elements()).find(([element]) => element.toLowerCase() === name)![1];
    const mirror = reflectComponentType(type)!;
    const findByName = <Value>(values: Record<string, Value>, { templateName }: { templateName: string }) =>
      Object.entries(values).find(([key]) => key.toLowerCase() === templateName.toLowerCase());
    const component = createComponent(type, {
      environmentInjector: this.environmentInjector,
      elementInjector: this.injector,
      bindings: [
        ...mirror.inputs.flatMap((declaration) => {
          const found = findByName(inputs, declaration);
          return found ? inputBinding(declaration.templateName, () => found[1]) : [];
        }),
        ...mirror.outputs.flatMap((declaration) => {
          const found = findByName(events, declaration);
          return found ? outputBinding(declaration.templateName, found[1]) : [];
        }),
      ],
    });
    this.components.push(component);
    this.application.attachView(component.hostView);
    return component.location.nativeElement as Node;
  }

  private clear(): void {
    for (const component of this.components.splice(0)) component.destroy();
  }
}
