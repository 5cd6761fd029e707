/*
 * Serves the sample courses: their list, the content of one course, the progress in its videos and
 * the score of its questions. All courses share the same videos and questions; what differs
 * between users is a state that is created on first use and kept by company, user and course.
 * Saving progress changes this state, and the list and the opened course derive percentage,
 * section and rating from it.
 */
import {
  mdiAccountVoice,
  mdiBarcodeScan,
  mdiCarOutline,
  mdiCoffeeOutline,
  mdiHandshakeOutline,
  mdiStorefrontOutline,
} from '@mdi/js';
import type {
  Course,
  CourseContent,
  CourseProgress,
  CourseQuestion,
  CourseRating,
  CourseRemark,
  CourseScore,
  CourseVideo,
} from '../../src/contract/index.ts';
import type { Company, User } from './index.ts';

/**
 * The fixed part of a course, the same for all users. Whatever a user changes belongs in
 * `CourseState`.
 */
interface SampleCourse extends Pick<Course, 'courseId' | 'title' | 'descr' | 'isTrending'> {
  /**
   * SVG path data. `listCourses` does not send it, but gives an image path made from the course
   * id.
   */
  icon: string;
  /** The user may begin it; otherwise it is only offered. */
  isOpen: boolean;
  /** Counts of the ratings with five stars, four, and so on, without the user's. */
  overallRatings: number[];
}

/**
 * `rest` is spread last, so it can override the defaults: open and not trending.
 */
const course = (
  courseId: string,
  title: string,
  descr: string,
  icon: string,
  overallRatings: number[],
  rest: Partial<SampleCourse> = {},
): SampleCourse => ({ courseId, title, descr, icon, overallRatings, isOpen: true, isTrending: false, ...rest });

const trending = { isTrending: true };
export const courses: SampleCourse[] = [
  course(
    'CO101',
    'A good store visit',
    'From the greeting to the order',
    mdiStorefrontOutline,
    [25, 10, 7, 3, 1],
    trending,
  ),
  course('CO102', 'Speaking with buyers', 'Objections, and what is behind them', mdiAccountVoice, [8, 12, 3, 0, 1]),
  course('CO103', 'Safe on the road', 'Breaks, loads and winter', mdiCarOutline, [4, 6, 5, 2, 0]),
  course('CO104', 'Counting stock', 'With the scanner and without', mdiBarcodeScan, [2, 3, 1, 0, 0]),
  course('CO105', 'Our coffee', 'From the harbour to the cup', mdiCoffeeOutline, [14, 3, 1, 0, 0], trending),
  course('CO106', 'Complaints', 'Listen, write down, solve', mdiHandshakeOutline, [5, 5, 2, 1, 0]),
  course('CO107', 'Shelves that sell', 'At the height of the eyes', mdiStorefrontOutline, [9, 4, 2, 0, 0]),
  course('CO108', 'Year-end talks', 'For key accounts', mdiHandshakeOutline, [11, 2, 0, 0, 0], {
    ...trending,
    isOpen: false,
  }),
];

const video = (docId: string, docName: string, title: string, mayDownload = true): CourseVideo => ({
  docId,
  docName,
  title,
  mayDownload,
  fileType: 'mp4',
  imagePath: '',
  // In milliseconds.
  time: { total: 24_000, position: 0 },
});
/**
 * Shared by all courses and users, so positions must not be written here; `openCourse` puts them
 * into copies.
 */
const videos = [
  video('CV101', 'at-the-shelf.mp4', 'At the shelf'),
  video('CV102', 'the-offer.mp4', 'The offer', false),
];

interface SampleQuestion extends CourseQuestion {
  /**
   * Must stay on the server, which is why `openCourse` names the properties it sends instead of
   * passing the whole question.
   */
  rightAnswerId: string;
}
/**
 * `rightAnswer` counts from 1, like the answer ids made from the order of `texts`: 2 in Q1 means
 * "The owner".
 */
const question = (questionId: string, words: string, rightAnswer: number, ...texts: string[]): SampleQuestion => ({
  questionId,
  question: words,
  rightAnswerId: String(rightAnswer),
  answMetadata: texts.map((text, index) => ({ answerId: String(index + 1), text })),
});
const questions = [
  question('Q1', 'Whom do you greet first?', 2, 'Whoever stands at the door', 'The owner', 'Nobody before the count'),
  question('Q2', 'How many offers do you name?', 1, 'One', 'Three', 'All of the month'),
  question('Q3', 'Where is the order written?', 3, 'In the car', 'At home', 'At the shelf'),
];

/** A user's progress in one course. */
interface CourseState {
  /** Milliseconds at which each video was left, by document id. */
  positions: Map<string, number>;
  /** Furthest position that the user has reached in each video. */
  furthestPositions: Map<string, number>;
  /**
   * Empty until a video's position is saved or a start position applies. `listCourses` takes a
   * filled value as the sign that the course has begun.
   */
  lastDocId: string;
  /** Stars that the user has given; 0 for none. */
  ownStars: number;
  /**
   * Absent in a new state; `openCourse` passes it on as it is.
   */
  score?: CourseScore;
}
/** States by company, and then by user code, "/" and course id. */
const statesByCompany = new WeakMap<Company, Map<string, CourseState>>();

/** Courses that all users have begun, with the position in each video: 38 percent of CO102, and all of CO106. */
const startPositions: Record<string, number> = { CO102: 9000, CO106: 24_000 };

/**
 * Returns the stored state itself and creates it if needed, so a caller's changes to it last.
 */
export function stateOf(company: Company, user: User, courseId: string): CourseState {
  const store = statesByCompany.get(company) ?? new Map<string, CourseState>();
  statesByCompany.set(company, store);
  const key = `${user.code}/${courseId}`;
  const position = startPositions[courseId];
  // Without a start position there are no ids, which leaves both maps and `lastDocId` empty.
  const ids = position ? videos.map(({ docId }) => docId) : [];
  // Two separate maps, since the current and the furthest position drift apart as soon as the user
  // goes back in a video.
  const state = store.get(key) ?? {
    positions: new Map(ids.map((id) => [id, position!])),
    furthestPositions: new Map(ids.map((id) => [id, position!])),
    lastDocId: ids[0] ?? '',
    ownStars: 0,
  };
  store.set(key, state);
  return state;
}

const remarks: CourseRemark[] = [
  { userName: 'Omar Haddad', rate: 5, text: 'Short, and I could use it the same day.' },
  { userName: 'Tess Okafor', rate: 4, text: 'The offer comes a little quickly.' },
  { userName: 'Ida Brandt', rate: 5, text: 'Good to watch in the car before a visit.' },
];

export function ratingOf({ ownStars }: CourseState, { overallRatings }: SampleCourse): CourseRating {
  // Index 0 stands for five stars, so the user's 4 stars add one at index 1. No index matches 0,
  // meaning no rating. `map` makes a new array, which leaves the shared sample counts unchanged.
  const counts = overallRatings.map((count, index) => count + (ownStars === 5 - index ? 1 : 0));
  const all = counts.reduce((sum, count) => sum + count, 0);
  const stars = counts.reduce((sum, count, index) => sum + count * (5 - index), 0);
  // The mean is rounded to one decimal: CO101 starts with 193 stars from 46 ratings, 4.196, shown
  // as 4.2. Without any ratings the rate is 0 instead of a division by zero.
  return { remarks, rate: all ? Math.round((stars / all) * 10) / 10 : 0, own: ownStars, overallRatings: counts };
}

function progressOf({ furthestPositions }: CourseState): number {
  const total = videos.reduce((sum, { time }) => sum + time.total, 0);
  // Percentage over all videos together: 9000 in both gives 18,000 of 48,000, 37.5, rounded to 38.
  // One video seen to its end and the other not begun gives 50. Furthest positions are used, so
  // going back does not lower it.
  return Math.round((100 * [...furthestPositions.values()].reduce((sum, time) => sum + time, 0)) / total);
}

export const listCourses = (company: Company, user: User): Course[] =>
  courses.map((sample) => {
    const { courseId, title, descr, isTrending, isOpen } = sample;
    const state = stateOf(company, user, courseId);
    // Begun goes before open: a course with a last video is in section "C" whatever `isOpen` says.
    return {
      courseId,
      title,
      descr,
      isTrending,
      // "C" begun, "O" open, empty for a course that is only offered.
      section: state.lastDocId ? 'C' : isOpen ? 'O' : '',
      imagePath: `/tarvex/images/courses/${courseId}.svg`,
      fullVideoAccesPos: progressOf(state),
      rate: ratingOf(state, sample).rate,
    };
  });

export function openCourse(company: Company, user: User, sample: SampleCourse): CourseContent {
  const state = stateOf(company, user, sample.courseId);
  return {
    result: 'success',
    videoList: videos.map((one) => ({
      ...one,
      time: { ...one.time, position: state.positions.get(one.docId) ?? 0 },
    })),
    lastDocId: state.lastDocId,
    categoryDesc: sample.title,
    questionList: questions.map(({ questionId, question: words, answMetadata }) => ({
      questionId,
      question: words,
      answMetadata,
    })),
    rating: ratingOf(state, sample),
    score: state.score,
  };
}

/** Saves the position in a video. Returns false if there is no such video. */
export function saveProgress(company: Company, user: User, { courseId, docId, position }: CourseProgress): boolean {
  // The known length serves both as the check that the video exists and as the upper limit below.
  const total = videos.find((one) => one.docId === docId)?.time.total;
  if (!total) return false;
  const state = stateOf(company, user, courseId);
  // Keeps the position within the video: -5 becomes 0 and 30,000 becomes 24,000, so that progress
  // cannot pass 100 percent.
  const time = Math.min(Math.max(0, position), total);
  state.positions.set(docId, time);
  // Only grows: after 15,000, going back to 6000 saves 6000 as the position but leaves 15,000
  // here.
  state.furthestPositions.set(docId, Math.max(time, state.furthestPositions.get(docId) ?? 0));
  // Set even for position 0, so merely starting a video moves the course to the begun ones.
  state.lastDocId = docId;
  return true;
}

/**
 * Compares ids as text, and a question without an answer counts as wrong: `{ Q1: '2', Q2: '3' }`
 * gives 1 of 3. The score is only returned; it has to be put into the state for `openCourse` to
 * show it.
 */
export const scoreOf = (answers: Record<string, string>): CourseScore => ({
  right: questions.filter(({ questionId, rightAnswerId }) => answers[questionId] === rightAnswerId).length,
  of: questions.length,
});
