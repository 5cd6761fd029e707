import {
  compileExpression,
  compileValue,
  loadAttributeCheck,
  loadPurifier,
  messageOf,
  wordsOf,
  writeLog,
  type Scope,
} from '../../base/index.ts';
import { listenToClick, setAttribute, textOf, type AttributeCheck } from './template-elements.ts';

/** A component in a template: the values of its attributes, and the calls that its events run. */
export interface TemplateComponent {
  name: string;
  inputs: Record<string, unknown>;
  events: Record<string, (event: unknown) => void>;
}
export type CreateComponent = (component: TemplateComponent) => Node;

/** Nodes of a template, drawn for the names that its expressions see. */
export type DrawTemplate = (scope: Scope, create: CreateComponent) => Node[];

type Read<Value = unknown> = (scope: Scope) => Value | undefined;

/** An expression that cannot be read leaves its place empty; the rest of the template shows. */
function read<Value>(text: string, compile: (text: string) => (scope: Scope) => Value): Read<Value> {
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

/** `Order {{ORDER_NO}} of {{context.DATE}}`; null for a text without placeholders. */
function readText(text: string): Read<string> | null {
  const pieces = text.split(/\{\{(.*?)\}\}/s);
  if (pieces.length < 2) return null;
  // Expressions stand at the odd places.
  const parts = pieces.map((piece, index): Read => (index % 2 ? read(piece.trim(), compileValue) : () => piece));
  return (scope) => parts.map((part) => textOf(part(scope))).join('');
}

/**
 * Loop, condition, bindings and events of an element. They are taken out of the markup, because a browser would not
 * understand them, or because they must not get into the page unchecked.
 */
interface Part {
  name: string;
  loop?: string;
  condition?: string;
  bindings: [name: string, value: Read][];
  events: [name: string, call: Read][];
  /** Plain attributes, which the inputs of a component take. */
  attributes: [name: string, value: string][];
}

function takePart(element: Element): Part {
  const part: Part = { name: element.localName, bindings: [], events: [], attributes: [] };
  for (const { name, value } of [...element.attributes]) {
    const [, bound, event] = /^(?:\[(.+)\]|\((.+)\))$/.exec(name) ?? [];
    const text = readText(value);
    if (name === '*ngfor') part.loop = value;
    else if (name === '*ngif') part.condition = value;
    else if (bound) part.bindings.push([bound, read(value, compileValue)]);
    else if (event) part.events.push([event, read(value, compileValue)]);
    else if (text) part.bindings.push([name, text]);
    // Pictures of the server have its address put before them.
    else if (name === 'src') part.bindings.push([name, () => value]);
    else {
      part.attributes.push([name, value]);
      continue;
    }
    element.removeAttribute(name);
  }
  return part;
}

const mark = 'data-template-part';

class TemplateCompiler {
  private readonly parts: Part[] = [];

  constructor(
    private readonly components: readonly string[],
    private readonly isValid: AttributeCheck,
  ) {}

  /**
   * Compiles markup: takes its parts out, sanitises the rest, and puts the parts back into the elements that remain.
   */
  compile(markup: string, purify: (markup: string) => DocumentFragment): DrawTemplate {
    const { body } = new DOMParser().parseFromString(markup, 'text/html');
    for (const element of body.querySelectorAll('*')) {
      element.removeAttribute(mark);
      const part = takePart(element);
      const isOwn = this.isOwn(part.name);
      if (!isOwn && !part.loop && !part.condition && !part.bindings.length && !part.events.length) continue;
      element.setAttribute(mark, String(this.parts.push(part) - 1));
      if (isOwn) this.standIn(element);
    }
    return this.compileAll(purify(body.innerHTML));
  }

  /**
   * Whether an element needs a stand-in while the markup is sanitised: the sanitiser removes buttons and unknown
   * elements.
   */
  private readonly isOwn = (name: string): boolean =>
    name === 'button' || name === 'ng-container' || this.components.includes(name);

  private standIn(element: Element): void {
    const other = document.createElement('span');
    for (const { name, value } of element.attributes) other.setAttribute(name, value);
    other.append(...element.childNodes);
    element.replaceWith(other);
  }

  private compileAll(parent: Node): DrawTemplate {
    const draws = [...parent.childNodes].map((node) => this.compileNode(node));
    return (scope, create) => draws.flatMap((draw) => draw(scope, create));
  }

  private compileNode(node: ChildNode): DrawTemplate {
    if (!(node instanceof Element)) {
      const text = node instanceof Text ? readText(node.data) : null;
      return (scope) => [text ? document.createTextNode(text(scope) ?? '') : node.cloneNode()];
    }
    const part = this.parts[Number(node.getAttribute(mark) ?? -1)];
    if (!part) {
      const drawChildren = this.compileAll(node);
      return (scope, create) => {
        const copy = node.cloneNode(false) as Element;
        copy.append(...drawChildren(scope, create));
        return [copy];
      };
    }
    let draw = this.compilePart(node, part);
    if (part.condition !== undefined) {
      const [holds, inner] = [read(part.condition, compileExpression), draw];
      draw = (scope, create) => (holds(scope) ? inner(scope, create) : []);
    }
    return part.loop === undefined ? draw : this.compileLoop(part.loop, draw);
  }

  private compilePart(element: Element, { name, bindings, events, attributes }: Part): DrawTemplate {
    const drawChildren = this.compileAll(element);
    if (name === 'ng-container') return drawChildren;
    const callsIn = (scope: Scope) =>
      events.map(([event, call]) => [event, ($event: unknown) => void call({ ...scope, $event })] as const);
    if (this.components.includes(name))
      return (scope, create) => {
        const values = bindings.map(([input, value]) => [input, value(scope)] as const);
        const inputs = Object.fromEntries([...attributes, ...values]);
        return [create({ name, inputs, events: Object.fromEntries(callsIn(scope)) })];
      };
    let model = element.cloneNode(false) as HTMLElement;
    if (name === 'button') {
      model = document.createElement('button');
      for (const attribute of element.attributes) model.setAttribute(attribute.name, attribute.value);
      model.setAttribute('type', 'button');
    }
    model.removeAttribute(mark);
    return (scope, create) => {
      const copy = model.cloneNode(false) as HTMLElement;
      for (const [attribute, value] of bindings) setAttribute(copy, attribute, value(scope), this.isValid);
      for (const [event, run] of callsIn(scope)) if (event === 'click') listenToClick(copy, run);
      copy.append(...drawChildren(scope, create));
      return [copy];
    };
  }

  /** `let row of context; let i = index` */
  private compileLoop(text: string, draw: DrawTemplate): DrawTemplate {
    const [, name, list = '', rest = ''] = /^\s*let\s+([\w$]+)\s+of\s+([^;]+);?(.*)$/s.exec(text) ?? [];
    const [, before, behind] = /let\s+([\w$]+)\s*=\s*index|index\s+as\s+([\w$]+)/.exec(rest) ?? [];
    if (!name) writeLog(`The template's loop "${text}" cannot be read`);
    const rows = read(name ? list : '[]', compileValue);
    const place = before ?? behind;
    return (scope, create) => {
      const all = rows(scope);
      if (!Array.isArray(all)) return [];
      return all.flatMap((row: unknown, index) => {
        const names = { ...scope, [name!]: row };
        return draw(place ? { ...names, [place]: index } : names, create);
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
