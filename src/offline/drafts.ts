import { messageOf, VeltoConstants, writeLog } from '../base/index.ts';
import { getHostUrl } from '../net/index.ts';
import { ownedWork, type UserWork } from '../storage/index.ts';

/** The drafts of one user, by their subject. Each change is saved on the device. */
class Drafts<Draft> {
  private readonly bySubject = new Map<string, Draft>();
  /** Subjects whose drafts are not saved yet. */
  private readonly changed = new Set<string>();
  private isSaving = false;
  readonly loaded: Promise<void>;

  constructor(private readonly stored: UserWork) {
    this.loaded = this.load();
  }

  get subjects(): string[] {
    return [...this.bySubject.keys()];
  }
  get(subject: string): Draft | undefined {
    return this.bySubject.get(subject);
  }

  set(subject: string, draft: Draft): void {
    this.bySubject.set(subject, draft);
    void this.save(subject);
  }

  delete(subject: string): void {
    this.bySubject.delete(subject);
    void this.save(subject);
  }

  private async load(): Promise<void> {
    const stored = await this.stored.readJson<Record<string, Draft>>({});
    for (const [subject, draft] of Object.entries(stored))
      if (!this.changed.has(subject)) this.bySubject.set(subject, draft);
  }

  /** Saves the changed drafts. Those of other tabs stay. What the user types meanwhile is saved together afterwards. */
  private async save(subject: string): Promise<void> {
    this.changed.add(subject);
    if (this.isSaving) return;
    this.isSaving = true;
    try {
      await this.loaded;
      while (this.changed.size) {
        const drafts = new Map(Object.entries(await this.stored.readJson<Record<string, Draft>>({})));
        for (const changed of this.changed) {
          const draft = this.bySubject.get(changed);
          if (draft === undefined) drafts.delete(changed);
          else drafts.set(changed, draft);
        }
        this.changed.clear();
        await this.stored.save(JSON.stringify(Object.fromEntries(drafts)));
      }
    } catch (error) {
      // The text is still in its box, where the user sees it.
      writeLog(`Drafts are not kept on this device: ${messageOf(error)}`);
    } finally {
      this.isSaving = false;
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
    const userDrafts = byUser.get(user) ?? new Drafts<Draft>(ownedWork(`DRAFTS_${kind}_${user}`));
    byUser.set(user, userDrafts);
    return userDrafts;
  };
  draftStores.push(ofUser);
  return ofUser;
}

/** Reads the user's drafts from the device. Called before the first box for them shows. */
export const loadDrafts = async (): Promise<void> => {
  await Promise.all(draftStores.map((ofUser) => ofUser().loaded));
};
