import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,ui,infrastructure,stand-ins,scripts,test}/**/*.test.{ts,tsx}'],
    globalSetup: [
      'test/support/build-pages.ts',
      'test/support/share-component-server.ts',
      'test/support/known-engine.ts',
    ],
    setupFiles: ['test/support/known-engine.ts'],
    // These only end what hangs. Many tests start a browser, an engine or the whole application,
    // and a busy machine makes that several times slower.
    testTimeout: 240_000,
    hookTimeout: 120_000,
    expect: { poll: { timeout: 30_000 } },
    silent: 'passed-only',
  },
});
