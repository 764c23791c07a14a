import { expect, test } from 'vitest';
import manifest from '../../../../package.json' with { type: 'json' };
import { OPENCODE_VERSION } from './engine-version.ts';

test('servers are held to the version that is installed here', () => {
  const { dependencies } = manifest;
  expect([dependencies['opencode-ai'], dependencies['@opencode-ai/sdk']]).toEqual([
    OPENCODE_VERSION,
    OPENCODE_VERSION,
  ]);
});
