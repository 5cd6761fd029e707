/*
 * Starts the phone app; nothing here waits for its promise.
 */
import { startPhoneApp } from '../src/app/index.ts';

void startPhoneApp();
