/*
 * Lists the courses of a user, opens them and records progress, answers and ratings. `ofCourse`
 * finds the course for each request about a single one and refuses unknown ids, so its answers can
 * rely on a course. Score and stars are written straight into the object that `stateOf` returns
 * for the user and the course.
 */
import {
  coursesPath,
  coursesSource,
  type CourseAnswers,
  type CourseProgress,
  type CourseResult,
} from '../../src/contract/index.ts';
import { courses, listCourses, openCourse, ratingOf, saveProgress, scoreOf, stateOf } from '../company/courses.ts';
import { drawPicture } from '../company/pictures.ts';
import type { Conversation, SessionCall } from '../suite.ts';

const json = (value: object) => ({ type: 'application/json; charset=utf-8', body: JSON.stringify(value) });
const gone: CourseResult = { result: 'failure', message: 'This course is no longer offered.' };

/**
 * Answers a request about a course, or refuses it if the course is gone. `sent` is the JSON in the request's body; its
 * type is `never`, so that each answer can name the type that it expects.
 */
const ofCourse = (
  path: string,
  answer: (call: SessionCall, course: (typeof courses)[number], sent: never) => object,
): Conversation => ({
  path: `${coursesPath}/${path}`,
  answer(call) {
    // A request without a body is read as an empty object, and the id then comes from the
    // parameter. If both are there, the body wins.
    const sent = JSON.parse(call.body || '{}') as { courseId?: string };
    const course = courses.find(({ courseId }) => courseId === (sent.courseId ?? call.get('courseId')));
    return json(course ? answer(call, course, sent as never) : gone);
  },
});

export const conversations: Conversation[] = [
  {
    path: coursesSource,
    answer: ({ suite, session }) =>
      json({ result: { status: 'success' }, data: listCourses(suite.company, session.user) }),
  },
  ofCourse('content', ({ suite, session }, course) => openCourse(suite.company, session.user, course)),
  ofCourse('progress', ({ suite, session }, _, progress: CourseProgress) =>
    saveProgress(suite.company, session.user, progress) ? { result: 'success' } : gone,
  ),
  ofCourse('answers', ({ suite, session }, { courseId }, { answers }: CourseAnswers) => {
    const score = scoreOf(answers);
    stateOf(suite.company, session.user, courseId).score = score;
    return { result: 'success', score } satisfies CourseResult;
  }),
  ofCourse('rating', ({ suite, session }, course, { rate }: { rate: number }) => {
    const state = stateOf(suite.company, session.user, course.courseId);
    // Rounds first and then limits the stars to 0 to 5: 4.6 and 7 both give 5, and -1 gives 0. The
    // rating is worked out afterwards because it is given this state.
    state.ownStars = Math.min(5, Math.max(0, Math.round(rate)));
    return { result: 'success', rating: ratingOf(state, course) } satisfies CourseResult;
  }),
  {
    path: 'images/courses/',
    answer({ path }) {
      // The slash keeps an id from matching the end of a longer one: without it, `ab1.svg` would
      // also fit a course `b1`.
      const course = courses.find(({ courseId }) => path.endsWith(`/${courseId}.svg`));
      return course ? { type: 'image/svg+xml', body: drawPicture(course.icon) } : { status: 404 };
    },
  },
];
