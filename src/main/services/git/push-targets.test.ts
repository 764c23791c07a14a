import { expect, test } from 'vitest';
import { pushTargetConsent } from './push-targets.ts';

test.each([
  ['https://vera:token@git.example.org/a.git', 'https://***@git.example.org/a.git'],
  ['https://token@git.example.org/a.git', 'https://***@git.example.org/a.git'],
  ['https://a@b@git.example.org/a.git', 'https://***@git.example.org/a.git'],
  ['https://elsewhere.org?@git.example.org/', 'https://elsewhere.org?@git.example.org/'],
  ['https://elsewhere.org/@git.example.org/', 'https://elsewhere.org/@git.example.org/'],
  ['git@git.example.org:a.git', 'git@git.example.org:a.git'],
])('whoever allows a push to %s reads %s', (url, shown) => {
  const { detail } = pushTargetConsent('en', '/notes', [{ remote: 'origin', url }]);
  expect(detail?.split('\n')).toContain(`origin → ${shown}`);
});
