/** A constant as page scripts know it: its text form is its name. */
export interface Constant {
  readonly name: string;
  readonly ordinal: number;
  /** The short form of an option's name, or the caption of a content type. */
  readonly code?: string;
  toString(): string;
}

/** Constants by their names, numbered in that order. */
export const enumeration = (
  names: readonly string[],
  codeOf?: (name: string) => string,
): Readonly<Record<string, Constant>> =>
  Object.fromEntries(
    names.map((name, ordinal) => [name, Object.freeze({ name, ordinal, code: codeOf?.(name), toString: () => name })]),
  );
