/*
 * Drives the course components on a browser page, with a suite that is made new before each test.
 * The expected data come from the server's own `listCourses`, so a test can compare what the page
 * shows with what the server holds. Events of the film are dispatched by hand, and switching off
 * the network or refusing a request leads into the paths where work stays on the device. What the
 * page does afterwards is asynchronous, which is why many checks poll.
 */
import { show, startPage } from '../../core/for-tests.ts';
import { signal } from '@angular/core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { listCourses } from '../../../../server/company/courses.ts';
import type { TestSuite } from '../../../../server/for-tests.ts';
import type { Course, CourseProgress } from '../../../contract/index.ts';
import { pageFunctions } from '../../../reports/component-dashboard/page-glue/index.ts';
import { CourseLibraryComponent } from './course-library.ts';
import { StarRatingComponent } from './star-rating.ts';
import { durationOf } from './video-playlist.ts';

let suite: TestSuite;
beforeEach(() => {
  suite = startPage();
});
// Kept positions and open overlays would reach into the next test: `press` takes the first button
// of a name, and that could stand in an old overlay.
afterEach(async () => {
  await pageFunctions.dropWork('COURSE_PROGRESS');
  document.querySelectorAll('.qv-overlay').forEach((one) => one.remove());
});

const maya = () => suite.company.users.find(({ code }) => code === 'MAYA')!;
/**
 * A function and not a constant, so that each call reads the present suite and sees progress that
 * was saved in between.
 */
const courses = () => listCourses(suite.company, maya());
const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).first().click();
const cards = (section: string) => document.querySelectorAll(`[aria-label='${section}'] .qv-course-card`).length;

test('a section has six cards until all are asked for, and empty sections do not show', async () => {
  const [first] = courses();
  // The copies differ in `courseId` alone. With `isTrending` false they fill one section, which is
  // the second number expected below.
  const many = Array.from({ length: 7 }, (_, index): Course => ({
    ...first!,
    courseId: `C${index}`,
    isTrending: false,
  }));
  const courseLibData = signal(many.slice(0, 6));
  await show(CourseLibraryComponent, { courseLibData });
  expect([cards('Open Courses'), document.querySelectorAll('section').length]).toEqual([6, 1]);
  expect(document.body.textContent).not.toContain('See all');
  courseLibData.set(many);
  await press('See all (7)');
  await expect.poll(() => cards('Open Courses')).toBe(7);
  await press('See Less');
  await expect.poll(() => cards('Open Courses')).toBe(6);
});

test('a video goes on where the user has stopped, also when the server did not hear of it', async () => {
  const courseLibData = signal(courses());
  const onRefreshCourseData = vi.fn(() => courseLibData.set(courses()));
  const backActions = new Set<() => void>();
  // Asks the page each time, because the second `show` brings another video element.
  const film = () => document.querySelector('video')!;
  // The player asks for its film itself, past the suite of the tests.
  const reachFilm = async (at: number) => {
    await expect.poll(film).toBeTruthy();
    // An own property hides the one of the browser, so the position that the player writes can be
    // read back without a loaded film.
    Object.defineProperty(film(), 'currentTime', { value: 0, writable: true });
    film().dispatchEvent(new Event('loadedmetadata'));
    expect(film().currentTime).toBe(at);
  };
  await show(CourseLibraryComponent, { courseLibData, onRefreshCourseData, backActions });
  await press(/^Speaking with buyers/);
  await reachFilm(9);
  // 12.5 s is 3.5 s past the start at 9 s. That is less than the 10 s after which the player saves
  // by itself, so it is the pause that saves.
  film().currentTime = 12.5;
  film().dispatchEvent(new Event('timeupdate'));
  // New data of the tile leave the course open.
  courseLibData.set([]);
  // Must come before the pause, so that the position cannot reach the server and has to be kept on
  // the device.
  suite.network = false;
  film().dispatchEvent(new Event('pause'));
  await expect.poll(() => pageFunctions.findWork<CourseProgress[]>('COURSE_PROGRESS')).toHaveLength(1);
  expect(film().isConnected).toBe(true);

  // The server still has the old position here. The 12.5 s expected next can come only from the
  // kept work.
  await show(CourseLibraryComponent, { courseLibData: signal(courses()), onRefreshCourseData, backActions });
  await press(/^Speaking with buyers/);
  await reachFilm(12.5);
  suite.network = true;
  // Again less than 10 s from the last saved position: 7.5 s. Going back has to save it.
  film().currentTime = 20;
  film().dispatchEvent(new Event('timeupdate'));
  const [wayBack] = backActions;
  wayBack!();
  await expect.poll(() => onRefreshCourseData.mock.calls.length).toBe(1);
  // Reads the course from the server again, so the number depends on the position having arrived
  // there.
  expect(courses().find(({ courseId }) => courseId === 'CO102')!.fullVideoAccesPos).toBe(60);
});

test('a message that comes late moves no button away from the finger', async () => {
  await show(CourseLibraryComponent, { courseLibData: courses() });
  await press(/^Speaking with buyers/);
  // The tests have no films.
  await expect.element(page.getByRole('alert')).toHaveTextContent('This video cannot be played now.');
  const placeOf = () => page.getByRole('button', { name: 'Questions (3)' }).element().getBoundingClientRect().top;
  // Measured while the message is shown, to be compared with the place after it has gone.
  const place = placeOf();
  document.querySelector('video')!.dispatchEvent(new Event('loadedmetadata'));
  await expect.poll(() => page.getByRole('alert').query()).toBeNull();
  expect(placeOf()).toBe(place);
});

test('answers stay until the server has them', async () => {
  await show(CourseLibraryComponent, { courseLibData: courses() });
  await press(/^A good store visit/);
  await press('Questions (3)');
  await page.getByRole('radio', { name: 'The owner' }).click();
  // Pressing Next twice passes question 2 without an answer, so Finish must name that one.
  await press('Next');
  await press('Next');
  await page.getByRole('radio', { name: 'At the shelf' }).click();
  await press('Finish');
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('Question 2 has no answer yet.');
  await press('Previous');
  await page.getByRole('radio', { name: 'Three' }).click();
  await press('Next');
  // Refuses the sending. It is called again further down, before the second attempt whose retry
  // then succeeds.
  suite.try('no', { match: '/answers' });
  await press('Finish');
  await expect.element(page.getByRole('dialog').getByRole('alert')).toHaveTextContent('Your answers are not sent yet.');
  await press('Close');
  await press('Questions (3)');
  await expect.element(page.getByRole('radio', { name: 'The owner' })).toBeChecked();
  // The header begins with question 1 again, so two steps lead to Finish.
  await press('Next');
  await press('Next');
  suite.try('no', { match: '/answers' });
  await press('Finish');
  await page.getByRole('dialog').getByRole('button', { name: 'Try again' }).click();
  await expect.element(page.getByText('2 of 3 answers are right.')).toBeVisible();
});

// Each row has the rating, the clicked star and the emitted number. The pointer enters the star
// before it clicks, so the shown rating is already 0 by then. The first row therefore also checks
// that the click is compared with the remembered rating.
test.each([
  [1, 1, 0],
  [3, 1, 1],
  [0, 4, 4],
])('a rating of %d, and a click on star %d: %d', async (rate, star, expected) => {
  const updateRate = vi.fn();
  await show(StarRatingComponent, { rate, isResponsive: true, updateRate });
  await page.getByRole('button', { name: star === 1 ? '1 star' : `${star} stars`, exact: true }).click();
  expect(updateRate).toHaveBeenCalledWith(expected);
});

test('a duration has minutes within the hour, and seconds', () => {
  // 3,665,000 ms are 1 hour, 1 minute and 5 seconds; the hour is left out, which gives 01:05. A
  // duration that is not a number gives zeros.
  expect([24_000, 3_665_000, NaN].map(durationOf)).toEqual(['00:24', '01:05', '00:00']);
});
