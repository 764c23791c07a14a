import { defineConfig } from 'vitest/config';
import { PATIENCE_MS } from './test/support/patience.ts';

export default defineConfig({
  test: {
    include: ['{src,ui,infrastructure,stand-ins,scripts,test}/**/*.test.{ts,tsx}'],
    globalSetup: [
      'test/support/window/build-pages.ts',
      'test/support/window/share-component-server.ts',
      'test/support/application/known-engine.ts',
    ],
    setupFiles: ['test/support/application/known-engine.ts', 'test/support/patient-waits.ts'],
    // These only end what hangs. Many tests start a browser, an engine or the whole application,
    // and a busy machine makes that several times slower.
    testTimeout: 4 * PATIENCE_MS,
    hookTimeout: 2 * PATIENCE_MS,
    expect: { poll: { timeout: PATIENCE_MS } },
    silent: 'passed-only',
  },
});
