import { SuiteFailure } from './failure.ts';
import { currentSession } from './session.ts';

/** The number of background requests that run at a time. What the user waits for finds a free connection. */
const places = 2;
let taken = 0;

/** A request that waits for a place. `begin` is told whether it has got one. */
interface Turn {
  work: BackgroundWork;
  begin(hasPlace: boolean): void;
}
let queue: Turn[] = [];

function fillPlaces(): void {
  while (taken < places && queue.length) {
    taken++;
    queue.shift()!.begin(true);
  }
}

/** Work that the user may need soon, but does not wait for. Its requests take turns with those of other such work. */
export class BackgroundWork {
  private isUrgent = false;

  /** Runs a request as soon as there is a place for it. */
  async run<Answer>(request: () => Promise<Answer>): Promise<Answer> {
    if (this.isUrgent) return request();
    const session = currentSession();
    const hasPlace = await new Promise<boolean>((begin) => {
      queue.push({ work: this, begin });
      fillPlaces();
    });
    try {
      // The next user has no use for the answer.
      if (session !== currentSession()) throw new SuiteFailure('network');
      return await request();
    } finally {
      if (hasPlace) {
        taken--;
        fillPlaces();
      }
    }
  }

  /** Called when the user waits for the work after all: its requests begin at once. */
  hurry(): void {
    this.isUrgent = true;
    const turns = queue.filter(({ work }) => work === this);
    queue = queue.filter(({ work }) => work !== this);
    for (const { begin } of turns) begin(false);
  }
}
