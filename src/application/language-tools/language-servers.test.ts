import { expect, test } from 'vitest';
import { languageServerConsentState } from './language-servers.ts';

test.each([
  ['declined', 'will-download'],
  ['installed', 'installed'],
])('a language server that was %s and is then allowed is %s', (state, next) => {
  const consent = { allowed: ['a'], declined: ['a'] };
  expect(languageServerConsentState({ id: 'a', state }, consent).state).toBe(next);
});
