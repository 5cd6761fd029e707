import { completeRecord } from './records.ts';

/**
 * Courses that the user takes.
 *
 * | request | answers |
 * | --- | --- |
 * | `GET CoursesServlet` | `{ result: { status }, data: Course[] }`: a data source of dashboards |
 * | `GET coursesPath` + "/content?courseId" | `CourseContent` |
 * | `POST …/progress`, a `CourseProgress` | `CourseResult` |
 * | `POST …/answers`, `CourseAnswers` | `CourseResult` with the score |
 * | `POST …/rating`, `{ courseId, rate }` | `CourseResult` with the rating |
 *
 * Settled: times are milliseconds. The same progress may come twice, and the later one holds.
 */
export const coursesSource = 'CoursesServlet';
export const coursesPath = 'rest/CourseApiService';

export interface Course {
  courseId: string;
  title: string;
  descr: string;
  /** "O" for an open course, "C" for one that the user has begun; empty for one that is only offered. */
  section: 'O' | 'C' | '';
  isTrending: boolean;
  /** Path of its picture. */
  imagePath: string;
  /** The user's progress through the videos, in percent. */
  fullVideoAccesPos: number;
  /** Mean of all ratings; 0 without any. */
  rate: number;
}

/** Reads the rows of the data source. Members that they lack become empty. */
export const readCourses = (rows: readonly object[]): Course[] =>
  rows.map((row: Partial<Course>) => ({
    courseId: String(row.courseId ?? ''),
    title: row.title ?? '',
    descr: row.descr ?? '',
    section: row.section ?? '',
    isTrending: Boolean(row.isTrending),
    imagePath: row.imagePath ?? '',
    fullVideoAccesPos: Number(row.fullVideoAccesPos) || 0,
    rate: Number(row.rate) || 0,
  }));

/** A video of a course. Its file is a document of the suite. */
export interface CourseVideo {
  docId: string;
  docName: string;
  title: string;
  fileType: string;
  /** Path of its picture. */
  imagePath: string;
  /** Address of a video that lies elsewhere. */
  address?: string;
  mayDownload: boolean;
  time: { total: number; position: number };
  /** Position in the playlist, once it was chosen. */
  index?: number;
}
export interface CourseAnswer {
  answerId: string;
  text: string;
}
export interface CourseQuestion {
  questionId: string;
  question: string;
  answMetadata: CourseAnswer[];
}
export interface CourseRating {
  /** Mean of all ratings. */
  rate: number;
  /** The user's own rating; 0 without one. */
  own: number;
  /** Counts of the ratings with five stars, four, and so on. */
  overallRatings: number[];
  /** Ratings with words, the newest first. */
  remarks: CourseRemark[];
}
export interface CourseRemark {
  userName: string;
  rate: number;
  text: string;
}
export interface CourseScore {
  right: number;
  of: number;
}
export interface CourseContent {
  result: string;
  message?: string;
  videoList: CourseVideo[];
  /** Id of the video that the user has watched last. */
  lastDocId: string;
  categoryDesc: string;
  questionList: CourseQuestion[];
  rating: CourseRating;
  /** Score of the answers that the user has sent. */
  score?: CourseScore;
}

/** Reads the content of a course. Members that the answer lacks become empty. */
export const readCourseContent = (course: Partial<CourseContent>): CourseContent =>
  completeRecord(
    {
      result: '',
      videoList: [
        {
          docId: '',
          docName: '',
          title: '',
          fileType: '',
          imagePath: '',
          mayDownload: false,
          time: { total: 0, position: 0 },
        },
      ],
      lastDocId: '',
      categoryDesc: '',
      questionList: [{ questionId: '', question: '', answMetadata: [{ answerId: '', text: '' }] }],
      rating: blankRating,
    },
    course,
  );
const blankRating: CourseRating = {
  rate: 0,
  own: 0,
  overallRatings: [0],
  remarks: [{ userName: '', rate: 0, text: '' }],
};
/** Reads the rating of a course. */
export const readCourseRating = (rating: Partial<CourseRating>): CourseRating => completeRecord(blankRating, rating);

export interface CourseProgress {
  courseId: string;
  docId: string;
  position: number;
}
/** Chosen answers by the ids of their questions. */
export interface CourseAnswers {
  courseId: string;
  answers: Record<string, string>;
}
export interface CourseResult {
  result: string;
  message?: string;
  score?: CourseScore;
  rating?: CourseRating;
}
