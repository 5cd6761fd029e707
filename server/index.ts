/*
 * Builds suites from the conversation lists exported by the modules in `conversations/`, and
 * re-exports `suite.ts`.
 */
import { gather } from './gather.ts';
import { Suite, type Conversation } from './suite.ts';

export * from './suite.ts';

const files = import.meta.glob<{ conversations: Conversation[] }>('./conversations/*.ts', { eager: true });

export const createSuite = () => new Suite(gather(files, 'conversations').flat());
