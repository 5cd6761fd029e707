/*
 * Starts the module at once, or after the promise if `completeBrowser` returns one.
 */
import { completeBrowser } from '../base/index.ts';
import { startModule } from './start.ts';

const completion = completeBrowser();
if (completion) void completion.then(startModule);
else startModule();
