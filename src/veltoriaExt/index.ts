import { startModule } from './start.ts';

startModule();
