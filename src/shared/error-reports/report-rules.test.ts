import { expect, test } from 'vitest';
import { isErrorReportAddress, shouldSendErrorReports } from './report-rules.ts';
import { reportLimiter } from './window-reports.ts';

const dsn = 'https://key@reports.example/42';

test.each([
  { production: true, enabledInSettings: true, wish: undefined, sent: true },
  { production: true, enabledInSettings: true, wish: ' OFF ', sent: false },
  { production: false, enabledInSettings: true, wish: undefined, sent: false },
  { production: false, enabledInSettings: true, wish: 'On', sent: true },
  { production: true, enabledInSettings: false, wish: '1', sent: false },
])('reports are sent: %o', ({ wish, sent, ...choice }) => {
  const env = { TARN_TELEMETRY: wish };
  expect(shouldSendErrorReports({ ...choice, dsn, env })).toBe(sent);
  expect(shouldSendErrorReports({ ...choice, dsn: '', env })).toBe(false);
});

test.each([
  [` ${dsn} `, true],
  ['http://key@[::1]:9000/42', true],
  ['http://key@reports.example/42', false],
  ['https://reports.example/42', false],
  ['https://key@reports.example/42/x', false],
  ['https://key@reports.example/', false],
  ['key', false],
])('%s takes reports: %s', (address, takes) => {
  expect(isErrorReportAddress(address)).toBe(takes);
});

test('a window may report again once its oldest report is a minute old', () => {
  let now = 0;
  const admit = reportLimiter(2, () => now);
  const answers = [0, 1000, 59_999, 60_000, 60_001, 61_000].map(time => {
    now = time;
    return admit();
  });
  expect(answers).toEqual([true, true, false, true, false, true]);
});
