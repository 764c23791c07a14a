import { expect, onTestFinished, test } from 'vitest';
import { ROUTER_KEY_PREFIX } from '../../../shared/build-settings.ts';
import { forgetSecret, redactSecrets, rememberSecret, secretRevision } from './secrets.ts';

test.each<{ name: string; text: string; secrets?: string[]; partial?: boolean; masked: string }>([
  {
    name: 'a secret that contains another goes whole',
    text: 'key=abcdef, again abcdef, and abc',
    secrets: ['abc', 'abcdef'],
    masked: 'key=***, again ***, and ***',
  },
  {
    name: 'two characters are no secret',
    text: 'ab',
    secrets: ['ab', ''],
    masked: 'ab',
  },
  {
    name: 'four characters of a secret may be its beginning',
    text: 'the password is hunt',
    secrets: ['hunter2'],
    partial: true,
    masked: 'the password is ***',
  },
  {
    name: 'a whole secret may begin a longer one that still arrives',
    text: 'the passwords are abcdef',
    secrets: ['abcd', 'abcdefgh'],
    partial: true,
    masked: 'the passwords are ***',
  },
  {
    name: 'a whole secret may reach into the beginning of another',
    text: 'the passwords are xabcd',
    secrets: ['xabcd', 'abcdefgh'],
    partial: true,
    masked: 'the passwords are ***',
  },
  {
    name: 'three characters say too little',
    text: 'the password is hun',
    secrets: ['hunter2'],
    partial: true,
    masked: 'the password is hun',
  },
  {
    name: 'only a text that still grows ends in a beginning',
    text: 'the password is hunt',
    secrets: ['hunter2'],
    masked: 'the password is hunt',
  },
  {
    name: 'a router key is known by its look',
    text: `"x${ROUTER_KEY_PREFIX}_0123456789-ABCDE" ${ROUTER_KEY_PREFIX}_0123456789`,
    masked: `"x${ROUTER_KEY_PREFIX}_***" ${ROUTER_KEY_PREFIX}_0123456789`,
  },
])('$name', ({ text, secrets = [], partial = false, masked }) => {
  expect(redactSecrets(text, secrets, partial)).toBe(masked);
  for (const secret of secrets) rememberSecret(secret);
  onTestFinished(() => secrets.forEach(secret => void forgetSecret(secret)));
  expect(redactSecrets(text, [], partial)).toBe(masked);
});

test('a secret stays masked until its last owner lets it go', () => {
  const [relay, bridge] = [{}, {}];
  const before = secretRevision();
  rememberSecret('shared-token', relay);
  rememberSecret('shared-token', bridge);
  rememberSecret('shared-token', bridge);
  expect(secretRevision()).toBe(before + 1);
  forgetSecret('shared-token', bridge);
  forgetSecret('shared-token', bridge);
  forgetSecret('shared-token');
  expect(redactSecrets('shared-token')).toBe('***');
  forgetSecret('shared-token', relay);
  expect(redactSecrets('shared-token')).toBe('shared-token');
  expect(secretRevision()).toBe(before + 2);
});
