import { expect, test } from 'vitest';
import { errorMessageText } from '../../../../application/texts/error-texts.ts';
import { makeTranslator } from '../../../../application/texts/translator.ts';
import { feedMessage } from '../engine-records.ts';
import { errorText } from './error-text.ts';
import { answersTo } from './fixtures/recorded-session.ts';

const quota = (resets_at: string) =>
  JSON.stringify({ error: { metadata: { reason: 'free_quota_exhausted', resets_at } } });

test.each<[string, object | undefined, string | null]>([
  ['no failure', undefined, null],
  ['a stop', { name: 'MessageAbortedError', data: { message: 'Aborted' } }, null],
  [
    'a used-up quota',
    api('Quota', 403, quota('2027-01-01T00:00:00Z')),
    'free-quota-exhausted 2027-01-01T00:00:00Z',
  ],
  [
    'a used-up quota that the message names too',
    api('Free token quota exhausted', 402, quota('2027-01-05T00:00:00Z')),
    'free-quota-exhausted 2027-01-05T00:00:00Z',
  ],
  ['a quota without a date', api('Quota', 403, quota('soon')), 'free-quota-exhausted'],
  [
    'a refused key',
    { name: 'ProviderAuthError', data: { message: 'revoked' } },
    'agent-provider-auth: revoked',
  ],
  [
    'a router out of reach',
    api('router-connection-unavailable', 424),
    'router-connection-unavailable',
  ],
  [
    'a provider that fails',
    api('Upstream rejected the request', 502),
    'agent-upstream-unavailable (502)',
  ],
  [
    'a status that is none',
    api('Upstream rejected the request', 42.5),
    'agent-upstream-unavailable',
  ],
  [
    'another refusal',
    api('{"error":{"message":"No such model"}}', 404),
    'agent-router-error (404): No such model',
  ],
  ['words of the engine', { name: 'UnknownError', data: { message: 'disk full' } }, 'disk full'],
  ['a bare name', { name: 'OddError' }, 'agent-runtime-error: OddError'],
])('%s is told as such', (_, error, text) => {
  expect(errorText(failed(error))).toBe(text);
});

test('the failures of a recorded session', () => {
  expect(answersTo('Wait').map(errorText)).toEqual([null]);
  expect(answersTo('Go on').map(errorText)).toEqual([
    'agent-router-error (402): Insufficient balance',
  ]);
});

test.each([
  ['ContextOverflowError', 'no longer fits'],
  ['ContentFilterError', 'content filter'],
  ['StructuredOutputError', 'required format'],
  ['MessageOutputLengthError', 'token limit'],
])('the user learns what %s means', (name, words) => {
  const code = errorText(failed({ name, data: { message: 'prompt is too long' } }));
  expect(errorMessageText(makeTranslator('en', 'linux'), code)).toContain(words);
});

function api(message: string, statusCode: number, responseBody = '') {
  return { name: 'APIError', data: { message, statusCode, responseBody } };
}

function failed(error: object | undefined) {
  const [answer] = answersTo('Wait');
  return feedMessage.parse({ ...answer, error });
}
