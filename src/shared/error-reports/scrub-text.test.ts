import { expect, test } from 'vitest';
import { ROUTER_KEY_PREFIX } from '../build-settings.ts';
import { compileHomeDirPatterns, scrubText, scrubUrl } from './scrub-text.ts';

const letters = 'Ab1'.repeat(8);

test.each([
  ['sk-', letters],
  ['pk_live_', letters],
  ['ghp_', letters],
  ['github_pat_', letters],
  ['glpat-', letters],
  ['xoxb-', letters],
  ['AKIA', 'ABCDEFGH01234567'],
  ['eyJ', `${letters}.${letters}.${letters}`],
  ['bearer  ', letters],
  [`${ROUTER_KEY_PREFIX}_`, letters],
])('a secret that begins with "%s" is hidden, a word that only begins so is not', (start, rest) => {
  expect(scrubText(`(${start}${rest})`, {})).toBe('([redacted])');
  expect(scrubText(`${start}abc x${start}${rest}`, {})).toBe(`${start}abc x${start}${rest}`);
});

test.each([
  ['git clone https://me:pw@host.example/a.git', 'git clone https://[redacted]@host.example/a.git'],
  ['redis://:pw@cache', 'redis://[redacted]@cache'],
  ['GET https://host.example/a?b=c#d: 404', 'GET https://host.example/a?[redacted]#d: 404'],
  ['is it http://host.example/?', 'is it http://host.example/?'],
  ['api_key = "abcdef", a', '[redacted]", a'],
  [`{"password": "it's my secret", "a": 1}`, '{"[redacted]", "a": 1}'],
  ['DB_PASSWORD=hunter22 a', 'DB_[redacted] a'],
  ['{"token":"abcdef","a":1}', '{"[redacted]","a":1}'],
  [`password=sk-${letters}`, '[redacted]'],
  ['tokens: 1234567', 'tokens: 1234567'],
  ['from a.b+c@mail.example.org.', 'from [email].'],
  ['a@b.com.x@c.org', '[email][email]'],
])('%s', (text, scrubbed) => {
  expect(scrubText(text, {})).toBe(scrubbed);
});

test.each([
  ['/home/Zoë M/', 'open /home/zoë m/a, file:///home/Zo%C3%AB%20M/a', 'open ~/a, file://~/a'],
  ['C:\\Users\\me', 'C:\\Users\\me\\a c:/users/ME/a {"C:\\\\Users\\\\me"}', '~\\a ~/a {"~"}'],
  ['/', '/etc', '/etc'],
  ['C:\\', 'C:\\a', 'C:\\a'],
])('the home folder %s is hidden however it is written', (homeDir, text, scrubbed) => {
  expect(scrubText(text, { homeDir })).toBe(scrubbed);
});

test('a home folder with half a character is still found', () => {
  expect(compileHomeDirPatterns('/home/\ud800').some(found => found.test('/home/\ud800'))).toBe(
    true,
  );
});

test('a long text is cut, and no secret shows its first half at the cut', () => {
  expect(scrubText('a'.repeat(9000), {})).toBe(`${'a'.repeat(8192)}…`);
  const start = '. '.repeat(4090);
  expect(scrubText(`${start}someone@mail.example`, {})).toBe(`${start}…`);
  expect(scrubText(`${start}sk-${letters}`, {})).toBe(`${start}…`);
});

test.each([
  ['https://me:pw@host.example/a?b#c', 'https://host.example/a?[redacted]'],
  ['https://host.example/a#token', 'https://host.example/a'],
  ['/a?b=c', '/a?[redacted]'],
  ['/a#b?c', '/a'],
])('the address %s', (address, scrubbed) => {
  expect(scrubUrl(address, {})).toBe(scrubbed);
});
