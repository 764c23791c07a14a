import { expect, onTestFinished, test } from 'vitest';
import { DECISION_HOLD_MS } from '../../../src/application/decisions/decisions-controller.ts';
import type { QuestionPart } from '../../../src/domain/chats/message-parts.ts';
import type {
  Decision,
  DecisionsSnapshot,
  OpenPermission,
  OpenQuestion,
} from '../../../src/domain/decisions/decisions.ts';
import type { SettingsDocument } from '../../../src/domain/settings/settings-document.ts';
import { permission } from '../../../test/support/records/chat-records.ts';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';
import { ANSWER_GUARD_MS } from '../cards/use-answer-guard.ts';

const CHAT = { folder: null, askedAt: 0, subagent: null };

function question(
  id: string,
  labels: readonly string[] = ['Oslo', 'Rome'],
  fields: Partial<OpenQuestion> = {},
): OpenQuestion {
  const options = labels.map(label => ({ label, description: '' }));
  const part: QuestionPart = {
    type: 'question',
    id,
    questions: [{ header: '', question: `${id}?`, options, multiple: false, custom: true }],
    answers: null,
    askedAt: 0,
  };
  return {
    ...CHAT,
    kind: 'question',
    id,
    chatId: id,
    chatTitle: id,
    part,
    delegation: null,
    ...fields,
  };
}

function request(id: string, outsideSandbox: boolean): OpenPermission {
  const part = permission({ id, action: id, outsideSandbox });
  return { ...CHAT, kind: 'permission', id, chatId: id, chatTitle: id, part };
}

/** Time stands still in the page until the test moves it. */
async function open(decisions: readonly Decision[], settings: SettingsDocument = {}) {
  const opened = await openComponentPage(new URL('decisions-page.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await stopClock(page);
  const snapshot = (open: readonly Decision[]): DecisionsSnapshot => ({ open, records: [] });
  await page.evaluate(`show(...${JSON.stringify([snapshot(decisions), settings])})`);
  const card = page.locator('.decision-card');
  await page.getByRole('heading', { name: 'Decisions' }).waitFor();
  return {
    page,
    /** What the card asks. */
    asked: () => card.getByRole('heading').innerText(),
    button: (name: string) => page.getByRole('button', { name }),
    press: (key: string) => page.keyboard.press(key),
    tell: (...open: readonly Decision[]) =>
      page.evaluate(`tell(${JSON.stringify(snapshot(open))})`),
    answers: () =>
      page.evaluate(
        `host.calls.filter(([method]) => /answer|dismiss/.test(method)).map(([, args]) => args)`,
      ),
    outlastGuard: () => page.clock.runFor(ANSWER_GUARD_MS + 1),
    outlastHold: () => page.clock.runFor(DECISION_HOLD_MS),
  };
}

test('the keyboard alone leads through all that waits, and each answer leaves once', async () => {
  const { page, asked, press, answers, outlastGuard, outlastHold } = await open([
    question('First'),
    request('Second', false),
    question('Third', ['One', 'Two', 'Three (Recommended)']),
  ]);
  expect(await asked()).toBe('First?');
  await press('Enter');
  expect(await asked()).toBe('First?');
  await outlastGuard();
  await press('ArrowDown');
  await press('Enter');
  expect(await asked()).toBe('Second');
  await outlastGuard();
  await press('Enter');
  expect(await asked()).toBe('Third?');
  await press('2');
  expect(await asked()).toBe('Third?');
  await outlastGuard();
  await press('2');
  await page.getByText('Everything is decided').waitFor();
  expect(await answers()).toHaveLength(0);
  await outlastHold();
  await outlastHold();
  expect(await answers()).toEqual([
    ['First', 'First', [['Rome']]],
    ['Second', 'Second', 'once', ''],
    ['Third', 'Third', [['One']]],
  ]);
});

test('an answer can be taken back for four seconds, and its question then stands there again', async () => {
  const { page, asked, button, press, answers, outlastGuard, outlastHold } = await open([
    question('First'),
    question('Second'),
  ]);
  await outlastGuard();
  await press('1');
  await page.clock.runFor(DECISION_HOLD_MS - 1);
  expect(await asked()).toBe('Second?');
  await button('Undo').click();
  expect(await asked()).toBe('First?');
  await outlastHold();
  expect(await answers()).toEqual([]);
  await press('2');
  await outlastHold();
  await expect.poll(answers).toEqual([['First', 'First', [['Rome']]]]);
  await button('Undo').waitFor({ state: 'detached' });
});

test('what leaves the sandbox never takes the focus, and no stray key answers it', async () => {
  const { page, asked, press, answers, outlastGuard, outlastHold } = await open([
    question('First'),
    request('Second', true),
  ]);
  await outlastGuard();
  await press('Enter');
  expect(await asked()).toBe('Second');
  await outlastGuard();
  for (const key of ['Enter', 'Space', '1']) await press(key);
  expect(await asked()).toBe('Second');
  expect(await page.locator('.decision-card :focus').count()).toBe(0);
  // From there the keyboard still reaches the answers.
  for (const key of ['Tab', 'Tab', 'ArrowDown', 'ArrowDown', 'Enter']) await press(key);
  await outlastHold();
  expect(await answers()).toEqual([
    ['First', 'First', [['Oslo']]],
    ['Second', 'Second', 'reject', ''],
  ]);
});

test('nothing that comes later takes the place of the question that is being answered', async () => {
  const { page, asked, tell } = await open([question('First')]);
  await page.getByLabel('Your own answer').fill('Lima');
  await tell(question('Urgent'), question('First'));
  await page.getByText('Waiting for a decision: 2').waitFor();
  expect(await asked()).toBe('First?');
  expect(await page.getByLabel('Your own answer').inputValue()).toBe('Lima');
});

test('a question can be handed to an agent, once or from now on', async () => {
  const agent = {
    description: '',
    prompt: '',
    modelId: null,
    use: 'both',
    canEdit: false,
  } as const;
  const agents = [
    { ...agent, id: 'quick', name: 'Quick' },
    { ...agent, id: 'careful', name: 'Careful' },
  ];
  const first = question('First', ['Oslo', 'Rome'], { folder: '/work/site' });
  const { page, asked, button, tell, outlastGuard } = await open([first, question('Second')], {
    agents,
    decisionAgents: { '/work/site': 'careful' },
  });
  await outlastGuard();
  await button('Choose another agent').click();
  await page.getByText('By your rule, the agent “Careful” answers').waitFor();
  await page.getByLabel('Always hand over questions of the project “site”').check();
  await button('Quick').click();
  await expect
    .poll(() => page.evaluate('host.app.store.get().settings.decisionAgents'))
    .toEqual({ '/work/site': 'quick' });
  expect(await page.evaluate(`host.argumentsOf('decisions.delegate')`)).toEqual([
    ['First', 'quick'],
  ]);

  const thinking = { agentId: 'quick', name: 'Quick', modelId: '', reasoningEffort: null };
  await tell({ ...first, delegation: { ...thinking, status: 'thinking' } }, question('Second'));
  await expect.poll(asked).toBe('Second?');
  await button('Go to the decision “First?”').click();
  await page.getByText('The agent “Quick” is working on the answer').waitFor();
  expect(await button('Oslo').isDisabled()).toBe(true);
});
