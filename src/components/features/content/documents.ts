import { signal } from '@angular/core';
import { Subject } from 'rxjs';
import { messageOf, plainAlert } from '../../../base/index.ts';
import {
  componentCopies,
  contentLibraryPath,
  contentLibrarySource,
  readContents,
  type ContentAnswer,
  type ContentData,
  type ContentRecord,
  type ContentResult,
} from '../../../contract/index.ts';
import { Attempt } from '../../core/attempt.ts';
import { userName } from '../../core/page.ts';
import { askForChange, askForJson, isOutOfReach } from '../../core/server.ts';

/** The documents of a library, with the user's rights and pins. */
export class LibraryDocuments {
  readonly contentList$ = signal<ContentData | null>(null);
  readonly userRights = signal('');
  readonly loading = new Attempt();
  /** True while a copy of the documents is shown, because the server is out of reach. */
  readonly isCopy = signal(false);

  /** Emits when documents or their associations have changed. */
  readonly onContentAttached = new Subject<void>();

  /** Shows the documents of an answer. */
  setReponse({ data }: ContentAnswer): void {
    this.contentList$.set(readContents(data));
  }
  /** Sets the user's rights from an answer. Without an answer, the user has no rights until the list is loaded. */
  setUserRights(response?: { data: ContentAnswer }): void {
    this.userRights.set(response?.data.user_rights ?? '');
  }

  /** Name of the copy on the device. Tiles use the same one. */
  private get copyKey(): string {
    return `${contentLibrarySource}_${userName()}`;
  }

  /** Reads the copy on the device. Null if it has no documents: a tile stores every answer, also an error. */
  private readCopy(): ContentAnswer | null {
    const copy = JSON.parse(componentCopies.get(this.copyKey) ?? 'null') as ContentAnswer | null;
    return copy?.data ? copy : null;
  }

  /** Loads the documents, or their copy if the server is out of reach. The tag has no effect. */
  async loadContentList(_tag = ''): Promise<void> {
    const ask = async () => {
      try {
        return { answer: await askForJson<ContentAnswer>({ servlet: contentLibrarySource }), isCopy: false };
      } catch (error) {
        const copy = isOutOfReach(error) ? this.readCopy() : null;
        if (!copy) throw error;
        return { answer: copy, isCopy: true };
      }
    };
    await this.loading.load(ask, ({ answer, isCopy }) => {
      this.showAnswer(answer);
      this.isCopy.set(isCopy);
      if (!isCopy) componentCopies.put(this.copyKey, JSON.stringify(answer));
    });
    if (this.loading.failure()) this.isCopy.set(false);
  }
  private showAnswer(answer: ContentAnswer | null): void {
    if (!answer?.data)
      throw new Error(answer?.result?.message || 'The server has sent no documents. Please try again.');
    this.setReponse(answer);
    this.setUserRights({ data: answer });
  }

  private findContent(docId: string): ContentRecord | undefined {
    return this.contentList$()?.userDocContents.find((content) => content.docId === docId);
  }
  private changeContent(docId: string, changes: Partial<ContentRecord>): void {
    this.contentList$.update(
      (data) =>
        data && {
          ...data,
          userDocContents: data.userDocContents.map((one) => (one.docId === docId ? { ...one, ...changes } : one)),
        },
    );
  }

  /** Resolves after the latest pin was sent. The next pin waits for it, so that the server gets them in order. */
  private lastPinRequest: Promise<void> = Promise.resolve();

  /** Shows the pin at once, and removes it again if the server refuses. */
  updatePinned(docId: string, flag: ContentRecord['pinned']): Promise<void> {
    this.changeContent(docId, { pinned: flag });
    return (this.lastPinRequest = this.lastPinRequest.then(async () => {
      try {
        await this.send('pin', { docId, pinned: flag });
        this.storePin(docId, flag);
      } catch (error) {
        // If the user has pressed the pin again, the answer to that request decides.
        if (this.findContent(docId)?.pinned === flag) this.changeContent(docId, { pinned: flag === 'Y' ? 'N' : 'Y' });
        plainAlert(messageOf(error));
      }
    }));
  }
  /** Puts the pin into the copy as well, so that it is also shown without a network. */
  private storePin(docId: string, pinned: string): void {
    const answer = this.readCopy();
    if (!answer) return;
    const contents = answer.data?.userDocContents ?? [];
    const userDocContents = contents.map((one) => (one.docId === docId ? { ...one, pinned } : one));
    componentCopies.put(this.copyKey, JSON.stringify({ ...answer, data: { ...answer.data, userDocContents } }));
  }

  async deactivate(docId: string): Promise<void> {
    await this.send('deactivate', { docId });
    this.contentList$.update(
      (data) => data && { ...data, userDocContents: data.userDocContents.filter((one) => one.docId !== docId) },
    );
    this.onContentAttached.next();
  }

  /**
   * Sends a change, which leads to the same if it is made twice. If the server refuses, it throws an error with a
   * message for the user.
   */
  protected async send(name: string, json: unknown, reference?: string): Promise<Partial<ContentResult>> {
    const question = { servlet: contentLibraryPath + name, method: 'POST', json, reference } as const;
    const { answer, sentence } = await askForChange<ContentResult>(question, 'repeat');
    if (sentence) plainAlert(sentence);
    return answer;
  }
}
