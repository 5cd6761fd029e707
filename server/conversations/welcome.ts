import type { Conversation } from '../suite.ts';

export const conversations: Conversation[] = [
  { path: 'WelcomeMsgServlet', action: 'WELCOMEMSG', open: true, answer: () => 'Welcome to the suite' },
];
