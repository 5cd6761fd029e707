import type { SuiteQuestion } from '../../net/index.ts';

/** Answers that the device keeps for the signed-in user. */
export interface Notes {
  find(name: string): Promise<string | null>;
  keep(name: string, text: string): Promise<void>;
  drop(name: string): Promise<void>;
}

/** What a header shows. The buttons work wherever it stands. */
export interface HeaderParts {
  left: HTMLElement;
  title: string;
  right: HTMLElement;
}

/**
 * What plugins need of the page around them. The app brings its own, and so does every other body that hosts them: a
 * plugin asks nobody else.
 */
export interface Surroundings {
  /** Gives the suite's answer; throws with words for the user where there is none that can be used. */
  ask(question: SuiteQuestion): Promise<string>;
  askFile(question: SuiteQuestion): Promise<Blob>;
  /** Address of a picture or a page of the suite. */
  addressOf(servlet: string, parameters?: SuiteQuestion['parameters']): string;
  /** Tells the user what went wrong, unless he knows. */
  tell(error: unknown): void;
  isOffline(): boolean;
  /** Id of the signed-in user. */
  userId(): string;
  /** Names the user together with his server: what is kept for one is nothing to the other. */
  owner(): string;
  /** Where the device is; null where that is unknown, or nobody's business. */
  position(): Promise<{ latitude: number; longitude: number } | null>;
  notes: Notes;
  /** Notes that files wait for the server under a caching id, outside any transaction. */
  noteWaiting(cachingId: string): void;
  /** Hears of files that another device of the user has sent, until the function that it gives is called. */
  listenToPhone(take: (text: string) => void): () => void;
  /**
   * Has the native shell draw a popup's header in its own bar, until null gives that back. False where it has none, and
   * the popup draws it.
   */
  lendHeaderBar(parts: HeaderParts | null): boolean;
}

let here: Surroundings | undefined;

export function setSurroundings(surroundings: Surroundings): void {
  here = surroundings;
}

export function surroundings(): Surroundings {
  if (!here) throw new Error('Nobody has told the plugins where they are.');
  return here;
}
