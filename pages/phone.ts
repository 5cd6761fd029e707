import { startPhoneApp } from '../src/shell/index.ts';

void startPhoneApp();
