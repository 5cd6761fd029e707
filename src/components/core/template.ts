import {
  compileCondition,
  compileValue,
  loadAttributeCheck,
  loadPurifier,
  messageOf,
  wordsOf,
  writeLog,
  type Scope,
} from '../../base/index.ts';
import {
  callFromMarkup,
  hasMarkupCall,
  listenToClick,
  setAttribute,
  textOf,
  type AttributeCheck,
} from './template-elements.ts';

/** A component in a template: the values of its attributes, and the calls that its events run. */
export interface TemplateComponent {
  name: string;
  inputs: Record<string, unknown>;
  events: Record<string, (event: unknown) => void>;
}
export type CreateComponent = (component: TemplateComponent) => Node;

/** Nodes of a template, drawn for the names that its expressions see. */
export type DrawTemplate = (scope: Scope, create: CreateComponent) => Node[];

type Evaluate<Value = unknown> = (scope: Scope) => Value | undefined;

/**
 * Compiles an expression to a function that never throws. An expression that cannot be read leaves its place empty, and
 * the rest of the template shows.
 */
function compileSafely<Value>(text: string, compile: (text: string) => (scope: Scope) => Value): Evaluate<Value> {
  const attempt = <Result>(run: () => Result): Result | undefined => {
    try {
      return run();
    } catch (error) {
      writeLog(`The template's expression "${text}" cannot be read: ${messageOf(error)}`);
      return undefined;
    }
  };
  const evaluate = attempt(() => compile(text));
  return (scope) => evaluate && attempt(() => evaluate(scope));
}

/** Compiles a text such as `Order {{ORDER_NO}} of {{context.DATE}}`. Null for a text without placeholders. */
function compileText(text: string, write = textOf): Evaluate<string> | null {
  const pieces = text.split(/\{\{(.*?)\}\}/s);
  if (pieces.length < 2) return null;
  // Every second piece is an expression.
  const parts = pieces.map((piece, index): Evaluate =>
    index % 2 ? compileSafely(piece.trim(), compileValue) : () => piece,
  );
  return (scope) => parts.map((part, index) => (index % 2 ? write(part(scope)) : textOf(part(scope)))).join('');
}

/** Writes a value for a place between quotes, which it cannot end. */
const inQuotes = (value: unknown): string => textOf(value).replace(/[\\'"]/g, '\\$&');

/**
 * An element as the server has written it. Its loop, condition, bindings and events are taken out of the markup before
 * it is sanitised: a browser would not understand them, or they must not get into the page unchecked.
 */
interface TemplateElement {
  name: string;
  /** `*ngFor` */
  loop?: string;
  /** `*ngIf` */
  condition?: string;
  /** `[name]="value"`, and attributes with placeholders. */
  bindings: [name: string, value: Evaluate][];
  /** `(name)="call"` */
  events: [name: string, call: Evaluate][];
  /** `onclick="call"`: calls of functions that the app offers to markup. */
  calls?: Evaluate<string>;
  /** All other attributes. They stay in the markup; the inputs of a component take them from here. */
  attributes: [name: string, value: string][];
}

/** Reads an element, and removes everything from it but its plain attributes. */
function extractElement(element: Element): TemplateElement {
  const source: TemplateElement = { name: element.localName, bindings: [], events: [], attributes: [] };
  for (const { name, value } of [...element.attributes]) {
    const [, bound, event] = /^(?:\[(.+)\]|\((.+)\))$/.exec(name) ?? [];
    const text = compileText(value);
    if (name === '*ngfor') source.loop = value;
    else if (name === '*ngif') source.condition = value;
    else if (bound) source.bindings.push([bound, compileSafely(value, compileValue)]);
    else if (event) source.events.push([event, compileSafely(value, compileValue)]);
    else if (name === 'onclick' && hasMarkupCall(value)) source.calls = compileText(value, inQuotes) ?? (() => value);
    else if (text) source.bindings.push([name, text]);
    // `setAttribute` puts the server's address before the path of a picture.
    else if (name === 'src') source.bindings.push([name, () => value]);
    else {
      source.attributes.push([name, value]);
      continue;
    }
    element.removeAttribute(name);
  }
  return source;
}

/** Returns the functions that run the calls of events, by the events' names. */
const createHandlers = (events: TemplateElement['events'], scope: Scope) =>
  events.map(([name, call]) => [name, ($event: unknown) => void call({ ...scope, $event })] as const);

/** Attribute with the index of an element's `TemplateElement`. It leads back to it after the markup was sanitised. */
const indexAttribute = 'data-template-element';

class TemplateCompiler {
  private readonly elements: TemplateElement[] = [];

  constructor(
    private readonly components: readonly string[],
    private readonly isValid: AttributeCheck,
  ) {}

  /** Compiles markup: reads its elements, sanitises it, and joins what remains with the elements that were read. */
  compile(markup: string, purify: (markup: string) => DocumentFragment): DrawTemplate {
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    for (const element of body.querySelectorAll('*')) {
      element.removeAttribute(indexAttribute);
      const source = extractElement(element);
      const needsStandIn = this.needsStandIn(source.name);
      const isPlain =
        !source.loop && !source.condition && !source.bindings.length && !source.events.length && !source.calls;
      if (isPlain && !needsStandIn) continue;
      element.setAttribute(indexAttribute, String(this.elements.push(source) - 1));
      if (needsStandIn) this.replaceBySpan(element);
    }
    return this.compileAll(purify(body.innerHTML));
  }

  /**
   * Whether an element needs a stand-in while the markup is sanitised: the sanitiser removes buttons and unknown
   * elements.
   */
  private readonly needsStandIn = (name: string): boolean =>
    name === 'button' || name === 'ng-container' || this.components.includes(name);

  private replaceBySpan(element: Element): void {
    const span = document.createElement('span');
    for (const { name, value } of element.attributes) span.setAttribute(name, value);
    span.append(...element.childNodes);
    element.replaceWith(span);
  }

  private compileAll(parent: Node): DrawTemplate {
    const draws = [...parent.childNodes].map((node) => this.compileNode(node));
    return (scope, create) => draws.flatMap((draw) => draw(scope, create));
  }

  private compileNode(node: ChildNode): DrawTemplate {
    if (!(node instanceof Element)) {
      const text = node instanceof Text ? compileText(node.data) : null;
      return (scope) => [text ? document.createTextNode(text(scope) ?? '') : node.cloneNode()];
    }
    const source = this.elements[Number(node.getAttribute(indexAttribute) ?? -1)];
    if (!source) return this.compileHtml(node);
    let draw = this.compileElement(node, source);
    if (source.condition !== undefined) {
      const [isTrue, inner] = [compileSafely(source.condition, compileCondition), draw];
      draw = (scope, create) => (isTrue(scope) ? inner(scope, create) : []);
    }
    return source.loop === undefined ? draw : this.compileLoop(source.loop, draw);
  }

  private compileElement(element: Element, source: TemplateElement): DrawTemplate {
    const { name, bindings, events, attributes } = source;
    if (name === 'ng-container') return this.compileAll(element);
    if (!this.components.includes(name)) return this.compileHtml(element, source);
    return (scope, create) => {
      const values = bindings.map(([input, value]) => [input, value(scope)] as const);
      const inputs = Object.fromEntries([...attributes, ...values]);
      return [create({ name, inputs, events: Object.fromEntries(createHandlers(events, scope)) })];
    };
  }

  /** Compiles an element of HTML, as opposed to a component. Without a `source` it has only plain attributes. */
  private compileHtml(element: Element, source?: TemplateElement): DrawTemplate {
    const { name, bindings = [], events = [], calls } = source ?? {};
    const drawChildren = this.compileAll(element);
    let model = element.cloneNode(false) as HTMLElement;
    if (name === 'button') {
      model = document.createElement('button');
      for (const attribute of element.attributes) model.setAttribute(attribute.name, attribute.value);
      model.setAttribute('type', 'button');
    }
    model.removeAttribute(indexAttribute);
    return (scope, create) => {
      const copy = model.cloneNode(false) as HTMLElement;
      for (const [attribute, value] of bindings) setAttribute(copy, attribute, value(scope), this.isValid);
      for (const [event, run] of createHandlers(events, scope)) if (event === 'click') listenToClick(copy, run);
      if (calls) listenToClick(copy, (event) => callFromMarkup(calls(scope) ?? '', copy, event));
      copy.append(...drawChildren(scope, create));
      return [copy];
    };
  }

  /** Compiles a loop such as `let row of context; let i = index`. */
  private compileLoop(text: string, draw: DrawTemplate): DrawTemplate {
    const [, name, list = '', rest = ''] = /^\s*let\s+([\w$]+)\s+of\s+([^;]+);?(.*)$/s.exec(text) ?? [];
    const [, assignedName, aliasName] = /let\s+([\w$]+)\s*=\s*index|index\s+as\s+([\w$]+)/.exec(rest) ?? [];
    if (!name) writeLog(`The template's loop "${text}" cannot be read`);
    const rows = compileSafely(name ? list : '[]', compileValue);
    const indexName = assignedName ?? aliasName;
    return (scope, create) => {
      const listRows = rows(scope);
      if (!Array.isArray(listRows)) return [];
      return listRows.flatMap((row: unknown, index) => {
        const names = { ...scope, [name!]: row };
        return draw(indexName ? { ...names, [indexName]: index } : names, create);
      });
    };
  }
}

/** Templates that were drawn lately: a list draws one for each of its rows. */
const compiled = new Map<string, Promise<DrawTemplate>>();

/**
 * Reads the server's markup once: it is parsed, sanitised, and bound to the names that it gets when it is drawn.
 * Nothing of it runs as code. The components that it may hold are named in small letters.
 */
export function compileTemplate(markup: string, components: readonly string[]): Promise<DrawTemplate> {
  const key = `${components.join()} ${markup}`;
  let draw = compiled.get(key);
  if (!draw) {
    if (compiled.size > 100) compiled.clear();
    compiled.set(key, (draw = load(markup, components)));
  }
  return draw;
}

/** Compiles markup. Without a network the sanitiser may be missing: then only the text shows. */
async function load(markup: string, components: readonly string[]): Promise<DrawTemplate> {
  try {
    const [purify, isValid] = await Promise.all([loadPurifier(), loadAttributeCheck()]);
    return new TemplateCompiler(components, isValid).compile(markup, purify);
  } catch (error) {
    writeLog(`The template shows its words alone: ${messageOf(error)}`);
    compiled.clear();
    return new TemplateCompiler([], () => false).compile(markup, wordsOf);
  }
}
