import { defineConfig } from 'vitest/config';

export default defineConfig({
  test: {
    include: ['{src,ui,infrastructure,stand-ins,scripts,test}/**/*.test.{ts,tsx}'],
    globalSetup: ['test/support/build-pages.ts', 'test/support/share-component-server.ts'],
    // Many tests start a browser or the whole application; a busy machine makes that slow.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 15_000 } },
    silent: 'passed-only',
  },
});
