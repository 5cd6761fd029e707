import { messageOf, VeltoConstants, writeLog } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { ownedWork, type UserWork } from '../storage/index.ts';

/** The drafts of one user, by their subject. Each change is saved on the device. */
class Drafts<Draft> {
  private readonly bySubject = new Map<string, Draft>();
  /** Subjects whose drafts are not saved yet. */
  private readonly changed = new Set<string>();
  private isSaving = false;

  constructor(
    private readonly name: string,
    private readonly stored: UserWork,
  ) {}

  get subjects(): string[] {
    return [...this.bySubject.keys()];
  }
  get(subject: string): Draft | undefined {
    return this.bySubject.get(subject);
  }

  /** Resolves when the draft is saved, or when it is clear that the device cannot save it. */
  set(subject: string, draft: Draft): Promise<void> {
    this.bySubject.set(subject, draft);
    this.changed.add(subject);
    return this.save();
  }

  delete(subject: string): void {
    this.bySubject.delete(subject);
    this.changed.add(subject);
    void this.save();
  }

  /** Reads the drafts from the device. Another tab may have written some, and sent others, since the last time. */
  async load(): Promise<void> {
    await this.whileAlone(async () => {
      const stored = await this.read();
      for (const subject of this.subjects)
        if (!stored.has(subject) && !this.changed.has(subject)) this.bySubject.delete(subject);
      for (const [subject, draft] of stored) {
        // If the stored draft is equal, the old object stays: screens compare objects to notice changes of another tab.
        const isSame = JSON.stringify(draft) === JSON.stringify(this.bySubject.get(subject));
        if (!isSame && !this.changed.has(subject)) this.bySubject.set(subject, draft);
      }
    });
    // The device may have been full when they changed. A draft that was sent must not come back.
    if (this.changed.size) void this.save();
  }

  private async read(): Promise<Map<string, Draft>> {
    return new Map(Object.entries(await this.stored.readJson<Record<string, Draft>>({})));
  }

  private lastStep: Promise<unknown> = Promise.resolve();
  /** Runs a step while neither this tab nor another one reads or writes the drafts. */
  private whileAlone(step: () => Promise<void>): Promise<void> {
    const run = this.lastStep.then(async () =>
      navigator.locks ? navigator.locks.request(`Velto drafts ${this.name}`, step) : step(),
    );
    this.lastStep = run.catch(() => {});
    return run;
  }

  /** Saves the changed drafts. Those of other tabs stay. What the user types meanwhile is saved together afterwards. */
  private async save(): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    try {
      while (this.changed.size) await this.whileAlone(() => this.saveChanged());
    } catch (error) {
      // The text is still in its box, where the user sees it.
      writeLog(`Drafts are not kept on this device: ${messageOf(error)}`);
    } finally {
      this.isSaving = false;
    }
  }

  private async saveChanged(): Promise<void> {
    const drafts = await this.read();
    const subjects = [...this.changed];
    for (const subject of subjects) {
      const draft = this.bySubject.get(subject);
      if (draft === undefined) drafts.delete(subject);
      else drafts.set(subject, draft);
    }
    this.changed.clear();
    try {
      await this.stored.save(JSON.stringify(Object.fromEntries(drafts)));
    } catch (error) {
      // The next change saves them, too: a draft that was sent must not come back.
      for (const subject of subjects) this.changed.add(subject);
      throw error;
    }
  }
}

const draftStores: (() => Drafts<unknown>)[] = [];

/**
 * Defines a kind of drafts: texts that a user has written and not sent yet. The result gives the signed-in user's own.
 * They outlive the session and the app, which may end while he writes, and are the same at all his sites.
 */
export function defineDrafts<Draft>(kind: string): () => Drafts<Draft> {
  const byUser = new Map<string, Drafts<Draft>>();
  const ofUser = () => {
    const user = `${VeltoConstants.userId.toUpperCase()}@${new URL(getHostUrl(), document.baseURI).host}`;
    const name = `DRAFTS_${kind}_${user}`;
    const userDrafts = byUser.get(user) ?? new Drafts<Draft>(name, ownedWork(name));
    byUser.set(user, userDrafts);
    return userDrafts;
  };
  draftStores.push(ofUser);
  return ofUser;
}

/** Reads the user's drafts from the device. Called before a screen with boxes for them shows. */
export const loadDrafts = async (): Promise<void> => {
  await Promise.all(draftStores.map((ofUser) => ofUser().load()));
};
