import { Injectable, signal } from '@angular/core';
import { messageOf, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  coursesPath,
  readCourseContent,
  type CourseContent,
  type CourseProgress,
  type CourseRating,
  type CourseResult,
  type CourseScore,
  type CourseVideo,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForJson, isOutOfReach } from '../../core/server.ts';

const workName = 'COURSE_PROGRESS';
const answersName = (courseId: string) => `COURSE_ANSWERS_${courseId}`;
const copyKey = (courseId: string) => `COURSE_${courseId}`;

/** Loads the content of courses, and reports the user's progress to the server. Its errors have words for the user. */
@Injectable()
export class CourseApiService {
  readonly hosturl = page.getQVHostURL();
  /** The error message when the server has refused the user's progress. */
  readonly fault = signal('');
  /** Progress that the server doesn't have yet, the newest last. It outlives the app. */
  private waiting: CourseProgress[] = [];
  private readonly found = this.findWork<CourseProgress[]>(workName).then((kept) => {
    this.waiting = [...(kept ?? []), ...this.waiting];
  });
  private sending: Promise<void> | null = null;

  /** Finds work on the device. Null when the store cannot be read, because courses can be taken without it. */
  private findWork<Work>(name: string): Promise<Work | null> {
    return page.findWork<Work>(name).catch((error: unknown) => {
      writeLog(`${name} cannot be read: ${messageOf(error)}`);
      return null;
    });
  }

  private async ask<Answer extends { result: string; message?: string }>(
    path: string,
    question: { parameters?: Record<string, string>; json?: unknown },
  ): Promise<Answer> {
    // All requests can be repeated without a change in their effect.
    const answer = await askForJson<Answer>({ servlet: `${coursesPath}/${path}`, isRepeatable: true, ...question });
    if (answer.result !== 'success')
      throw new Error(answer.message || 'The server has refused this. Please try again.');
    return answer;
  }

  /** Loads a course. Its positions include progress that the server doesn't have yet. */
  async getContent(courseId: string): Promise<CourseContent> {
    await this.send();
    let content: CourseContent;
    try {
      content = readCourseContent(await this.ask<CourseContent>('content', { parameters: { courseId } }));
      componentCopies.put(copyKey(courseId), JSON.stringify(content));
    } catch (error) {
      const copy = isOutOfReach(error) && componentCopies.get(copyKey(courseId));
      if (!copy) throw error;
      content = JSON.parse(copy) as CourseContent;
    }
    const own = this.waiting.filter((progress) => progress.courseId === courseId);
    const waitingOf = (id: string) => own.find(({ docId }) => docId === id)?.position;
    return {
      ...content,
      lastDocId: own.at(-1)?.docId ?? content.lastDocId,
      videoList: content.videoList.map(({ docId, time, ...video }) => ({
        ...video,
        docId,
        time: { ...time, position: waitingOf(docId) ?? time.position },
      })),
    };
  }

  /** Positions of this session, by the ids of course and video. */
  private readonly positions = new Map<string, number>();
  positionOf(courseId: string, { docId, time }: CourseVideo): number {
    return this.positions.get(`${courseId}/${docId}`) ?? time.position;
  }

  private saving = Promise.resolve();
  /** Saves progress. Resolves when the server has it, or when it is kept for later. */
  saveProgress(progress: CourseProgress): Promise<void> {
    this.positions.set(`${progress.courseId}/${progress.docId}`, progress.position);
    return (this.saving = this.add(progress));
  }
  /** Resolves when the latest progress is saved. */
  whenSaved = (): Promise<void> => this.saving;

  private async add(progress: CourseProgress): Promise<void> {
    const isOther = ({ courseId, docId }: CourseProgress) => courseId !== progress.courseId || docId !== progress.docId;
    await this.found;
    this.waiting = [...this.waiting.filter(isOther), progress];
    await this.keep();
    await this.send();
  }

  private async keep(): Promise<void> {
    try {
      if (this.waiting.length) await page.keepWork(workName, this.waiting);
      else await page.dropWork(workName);
    } catch (error) {
      this.fault.set(messageOf(error));
    }
  }

  private send(): Promise<void> {
    return (this.sending ??= this.sendAll().finally(() => (this.sending = null)));
  }
  private async sendAll(): Promise<void> {
    await this.found;
    for (let progress = this.waiting[0]; progress; progress = this.waiting[0]) {
      try {
        await this.ask<CourseResult>('progress', { json: progress });
        this.fault.set('');
      } catch (error) {
        if (isOutOfReach(error)) return;
        this.fault.set(`Your progress could not be saved. ${messageOf(error)}`);
      }
      // Newer progress may have taken its place.
      this.waiting = this.waiting.filter((one) => one !== progress);
      await this.keep();
    }
  }

  /** Answers that were chosen and not sent, by the ids of their questions. */
  async findAnswers(courseId: string): Promise<Record<string, string>> {
    return (await this.findWork<Record<string, string>>(answersName(courseId))) ?? {};
  }
  keepAnswers(courseId: string, answers: Record<string, string>): Promise<void> {
    return page.keepWork(answersName(courseId), answers);
  }
  async sendAnswers(courseId: string, answers: Record<string, string>): Promise<CourseScore | undefined> {
    const { score } = await this.ask<CourseResult>('answers', { json: { courseId, answers } });
    await page.dropWork(answersName(courseId));
    return score;
  }

  async rate(courseId: string, rate: number): Promise<CourseRating | undefined> {
    return (await this.ask<CourseResult>('rating', { json: { courseId, rate } })).rating;
  }
}
