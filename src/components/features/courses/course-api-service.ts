import { Injectable, signal } from '@angular/core';
import { messageOf, writeLog } from '../../../base/index.ts';
import {
  componentCopies,
  coursesPath,
  readCourseContent,
  readCourseRating,
  type CourseContent,
  type CourseProgress,
  type CourseRating,
  type CourseResult,
  type CourseScore,
  type CourseVideo,
} from '../../../contract/index.ts';
import { page } from '../../core/page.ts';
import { askForChange, askForJson, isOutOfReach, throwIfRefused } from '../../core/server.ts';

/** Names under which the device keeps unsent progress and answers, and copies of courses. */
const workName = 'COURSE_PROGRESS';
const answersName = (courseId: string) => `COURSE_ANSWERS_${courseId}`;
const copyKey = (courseId: string) => `COURSE_${courseId}`;

/** Loads courses, and sends the user's progress, answers and ratings. The messages of its errors are for the user. */
@Injectable()
export class CourseApiService {
  readonly hosturl = page.getQVHostURL();
  /** Error message if the server has refused the user's progress. */
  readonly fault = signal('');
  /** Progress that waits to be sent, the newest last. The device keeps it when the app is closed. */
  private waiting: CourseProgress[] = [];
  private readonly storedProgressLoaded = this.findWork<CourseProgress[]>(workName).then((storedProgress) => {
    this.waiting = [...(storedProgress ?? []), ...this.waiting];
  });
  private sending: Promise<void> | null = null;

  /** Reads work from the device. Null if that fails, because courses can be used without it. */
  private findWork<Work>(name: string): Promise<Work | null> {
    return page.findWork<Work>(name).catch((error: unknown) => {
      writeLog(`${name} cannot be read: ${messageOf(error)}`);
      return null;
    });
  }

  private async sendResult(path: string, json: object): Promise<Partial<CourseResult>> {
    // A repeated request changes nothing more.
    const question = { servlet: `${coursesPath}/${path}`, json, isRepeatable: true };
    return (await askForChange<CourseResult>(question, 'repeat')).answer;
  }

  /**
   * Loads a course, or its copy if the server is out of reach. The positions include progress that waits to be sent.
   */
  async getContent(courseId: string): Promise<CourseContent> {
    await this.send();
    let content: CourseContent;
    try {
      const question = { servlet: `${coursesPath}/content`, parameters: { courseId } };
      const answer = await askForJson<CourseContent>(question);
      throwIfRefused(answer);
      content = readCourseContent(answer);
      componentCopies.put(copyKey(courseId), JSON.stringify(content));
    } catch (error) {
      const copy = isOutOfReach(error) && componentCopies.get(copyKey(courseId));
      if (!copy) throw error;
      content = JSON.parse(copy) as CourseContent;
    }
    const courseProgress = this.waiting.filter((progress) => progress.courseId === courseId);
    const waitingPositionOf = (id: string) => courseProgress.find(({ docId }) => docId === id)?.position;
    return {
      ...content,
      lastDocId: courseProgress.at(-1)?.docId ?? content.lastDocId,
      videoList: content.videoList.map(({ docId, time, ...video }) => ({
        ...video,
        docId,
        time: { ...time, position: waitingPositionOf(docId) ?? time.position },
      })),
    };
  }

  /** Positions that were reached since the library opened, in milliseconds, by "course id/video id". */
  private readonly positions = new Map<string, number>();
  positionOf(courseId: string, { docId, time }: CourseVideo): number {
    return this.positions.get(`${courseId}/${docId}`) ?? time.position;
  }

  private lastSave = Promise.resolve();
  /** Saves progress. Resolves when the server has it, or when the device keeps it for later. */
  saveProgress(progress: CourseProgress): Promise<void> {
    this.positions.set(`${progress.courseId}/${progress.docId}`, progress.position);
    return (this.lastSave = this.add(progress));
  }
  /** Resolves when the latest progress is saved. */
  whenSaved = (): Promise<void> => this.lastSave;

  private async add(progress: CourseProgress): Promise<void> {
    const isOther = ({ courseId, docId }: CourseProgress) => courseId !== progress.courseId || docId !== progress.docId;
    await this.storedProgressLoaded;
    this.waiting = [...this.waiting.filter(isOther), progress];
    await this.storeWaiting();
    await this.send();
  }

  private async storeWaiting(): Promise<void> {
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
    await this.storedProgressLoaded;
    for (let progress = this.waiting[0]; progress; progress = this.waiting[0]) {
      try {
        await this.sendResult('progress', progress);
        this.fault.set('');
      } catch (error) {
        if (isOutOfReach(error)) return;
        this.fault.set(`Your progress could not be saved. ${messageOf(error)}`);
      }
      // Newer progress of the same video may have replaced it, and stays.
      this.waiting = this.waiting.filter((one) => one !== progress);
      await this.storeWaiting();
    }
  }

  /** Reads the chosen answers that were not sent, by the ids of their questions. */
  async findAnswers(courseId: string): Promise<Record<string, string>> {
    return (await this.findWork<Record<string, string>>(answersName(courseId))) ?? {};
  }
  keepAnswers(courseId: string, answers: Record<string, string>): Promise<void> {
    return page.keepWork(answersName(courseId), answers);
  }
  async sendAnswers(courseId: string, answers: Record<string, string>): Promise<CourseScore | undefined> {
    const { score } = await this.sendResult('answers', { courseId, answers });
    await page.dropWork(answersName(courseId));
    return score;
  }

  async rate(courseId: string, rate: number): Promise<CourseRating | undefined> {
    const { rating } = await this.sendResult('rating', { courseId, rate });
    return rating && readCourseRating(rating);
  }
}
