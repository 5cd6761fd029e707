// npm test [-- FILTER …]: everything, or the test files whose path holds a filter.
import { ensureChromium, ensurePackages, tool } from './setup.mjs';

ensurePackages();
tool('vitest/vitest.mjs', ['run', ...process.argv.slice(2)], { CHROMIUM: ensureChromium() });
