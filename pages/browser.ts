/*
 * Starts the app for browser pages and leaves its promise unawaited.
 */
import { startApp } from '../src/app/index.ts';

void startApp();
