/*
 * Answers what the client asks around its start: a greeting, the date formats, the name of the
 * application, and pictures. The pictures are drawn on request as SVG from the name in the
 * address, so no image files are needed.
 */
import { xmlElement } from '../../src/base/index.ts';
import { writeServerInfo } from '../../src/contract/index.ts';
import type { Conversation, SuiteAnswer } from '../suite.ts';

/** Picture with initials on a coloured ground. Users and applications have no others. */
export function initials(name: string, round: boolean): Partial<SuiteAnswer> {
  // The same name always gets the same colour. For "AB" the sum is (65 + 66) * 37 = 4847, and the
  // remainder by 360 is hue 167. The order of the letters does not count.
  const hue = [...name].reduce((sum, letter) => sum + letter.charCodeAt(0) * 37, 0) % 360;
  // A radius of 48 is half the side, which makes the square a circle.
  const ground = { width: 96, height: 96, rx: round ? 48 : 16, fill: `hsl(${hue} 45% 40%)` };
  const text = { x: 48, y: 60, 'text-anchor': 'middle', 'font-family': 'sans-serif', 'font-size': 34, fill: 'white' };
  const xml = xmlElement('rect', ground) + xmlElement('text', text, name.slice(0, 3).toUpperCase());
  return {
    type: 'image/svg+xml',
    body: xmlElement('svg', { xmlns: 'http://www.w3.org/2000/svg', viewBox: '0 0 96 96' }, { xml }),
    headers: { 'cache-control': 'max-age=3600' },
  };
}

/**
 * Takes what follows the last slash, without the ending: "images/SFAwht.png" becomes "SFA" with
 * the pattern for applications.
 */
const nameOf = (path: string, ending: RegExp) => path.slice(path.lastIndexOf('/') + 1).replace(ending, '');

export const conversations: Conversation[] = [
  { path: 'WelcomeMsgServlet', action: 'WELCOMEMSG', isPublic: true, answer: () => 'Welcome to the suite' },
  {
    path: 'WelcomeMsgServlet',
    action: 'GET_SERVER_INFO',
    isPublic: true,
    answer: () => writeServerInfo({ dateFormat: 'dd/MM/yyyy', dateTimeFormat: 'dd/MM/yyyy HH:mm:ss' }),
  },
  {
    path: 'WelcomeMsgServlet',
    action: 'GETDISPLAYDETAILS',
    answer({ suite, session }) {
      const application = suite.company.applications.find(({ name }) => name === session.application);
      // A session whose application is not in the company's list gets an empty text.
      return application ? `${application.name},${application.name} [${application.description}]` : '';
    },
  },
  {
    path: 'resource/images/users/',
    isPublic: true,
    answer: ({ path }) => initials(nameOf(path, /\.png$/), true),
  },
  // The company has no logo.
  { path: 'images/ClientLogo.png', isPublic: true, answer: () => ({ status: 404 }) },
  {
    // Pictures of applications. The client writes "wht" behind the application's name.
    path: 'images/',
    isPublic: true,
    answer: ({ path }) => initials(nameOf(path, /(wht)?\.png$/), false),
  },
];
