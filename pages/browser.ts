import { startApp } from '../src/shell/index.ts';

void startApp();
