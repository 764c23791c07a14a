import { expect, test } from 'vitest';
import { remoteJobDraftSchema } from './server-jobs.ts';

test('a draft keeps the text by which it is recognised, in whichever order it is given', () => {
  const draft = remoteJobDraftSchema.parse({
    timezone: 'UTC',
    schedule: { weekday: 1, time: '09:00', kind: 'weekly' },
    enabled: true,
    approvalMode: 'auto',
    modelId: 'tarn/large',
    projectId: 'notes',
    prompt: 'Sum up the week',
    name: 'Brief',
  });
  expect(JSON.stringify(draft)).toBe(
    '{"name":"Brief","prompt":"Sum up the week","projectId":"notes","modelId":"tarn/large",' +
      '"approvalMode":"auto","schedule":{"kind":"weekly","time":"09:00","weekday":1},' +
      '"timezone":"UTC","enabled":true}',
  );
});
