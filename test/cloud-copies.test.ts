import { expect, test } from 'vitest';
import type { CloudQuote } from '../src/domain/servers/cloud-records.ts';
import type { RemoteConnectionInfo } from '../src/domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { STAND_IN_MODELS } from '../stand-ins/router/models.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';

const BUDGET = { cloudBudgetMicros: 50_000_000, cloudDailyBudgetMicros: 100_000_000 };

test('a copy of a task in the cloud is made once its user has agreed to the price', async () => {
  const { start, router } = await appOnDesktop(() => [{ say: 'Готово' }], { secure: true });
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  const region = await router.cloud.region();
  const { id: connectionId } = (await app.call('remote.addCloud', 'north')) as RemoteConnectionInfo;
  const projectId = await region.addProject('Shop', { 'plan.md': 'first' });
  const budget = Object.values(BUDGET);
  const quote = await app.call('remote.quoteCloud', connectionId, projectId, ...budget);
  const { ref, taskScopeId: cloudTaskScopeId } = quote as CloudQuote;
  await app.call('remote.approveCloudQuote', ref);
  const place = { kind: 'remote', connectionId, directory: '/workspace', projectId } as const;
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    isolation: 'process',
    modelId: `tarn/${STAND_IN_MODELS[0]?.id}`,
    executionTarget: { ...place, cloudTaskScopeId, ...BUDGET },
  };
  await app.call('agent.startChat', settings, 'Посчитай', [], `chat_req_${'0a'.repeat(16)}`);
  const chats = () => app.call('agent.listChats');
  await expect.poll(chats, { timeout: PATIENCE_MS }).toMatchObject([{ status: 'done' }]);

  await hands.click({ name: 'Готово', within: { css: 'nav' } }, 'right');
  await hands.click({ name: 'Дублировать', within: { css: '[role=menu]' } });
  await app.see('всего: 10,00 ₽');
  expect(await chats()).toHaveLength(1);
  await hands.click('Подтвердить бюджет и создать чат');
  await expect.poll(chats, { timeout: PATIENCE_MS }).toHaveLength(2);
});
