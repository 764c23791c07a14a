import { describe, expect, onTestFinished, test } from 'vitest';
import type {
  PermissionPart,
  QuestionItem,
  QuestionPart,
} from '../../../src/domain/chats/message-parts.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import { chat, permission } from '../../../test/support/records/chat-records.ts';
import { openComponentPage, stopClock } from '../../../test/support/window/component-page.ts';
import { ANSWER_GUARD_MS } from './use-answer-guard.ts';

/** Time stands still in the page until the test moves it. */
async function open() {
  const opened = await openComponentPage(new URL('requests.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  await page.waitForFunction('window.show');
  await stopClock(page);
  return {
    page,
    show: (...parts: readonly (PermissionPart | QuestionPart)[]) =>
      page.evaluate(`show(...${JSON.stringify(parts)})`),
    sent: () => page.evaluate('sent()'),
    button: (name: string) => page.getByRole('button', { name }),
    text: () => page.locator('#root').innerText(),
    focused: () => page.evaluate('document.activeElement.tagName'),
    outlastGuard: () => page.clock.runFor(ANSWER_GUARD_MS + 1),
  };
}

describe('a request for permission', () => {
  test('takes no answer just after it took the focus, and only one after that', async () => {
    const { page, show, sent, button, outlastGuard } = await open();
    await show(permission());
    await page.clock.runFor(ANSWER_GUARD_MS);
    for (const key of ['Enter', 'Space', 'Control+Enter', 'Control+Backspace']) {
      await page.keyboard.press(key);
    }
    await button('Allow once').click({ force: true });
    expect(await sent()).toEqual([]);

    await outlastGuard();
    await page.keyboard.press('Enter');
    await button('Reject').click({ force: true });
    expect(await sent()).toEqual([['p', 'once', '']]);
  });

  test('shows that its answers have to wait, and lets all else be used meanwhile', async () => {
    const { page, show, button, text, outlastGuard } = await open();
    await show(
      permission({ kind: 'write', detail: `@@ -0,0 +1,41 @@${'\n+a'.repeat(40)}\n+last` }),
    );
    const waiting = page.getByRole('button', { disabled: true });
    expect(await waiting.allInnerTexts()).toEqual(['Allow once', 'Always allow', 'Reject']);
    await button('Show all').click();
    expect(await text()).toContain('+last');
    await outlastGuard();
    await expect.poll(() => waiting.count()).toBe(0);
  });

  test('is not answered by the second half of a double click on the one before', async () => {
    const { page, show, sent, button } = await open();
    await show(permission({ outsideSandbox: true }));
    await button('Allow once').click();
    await show(permission({ id: 'next', outsideSandbox: true }));
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
    expect(await sent()).toEqual([['p', 'once', '']]);
    await button('Allow once').click();
    expect(await sent()).toHaveLength(2);
  });

  test('takes no focus from a question that the user is answering', async () => {
    const { page, show, sent, outlastGuard } = await open();
    await show(asking(WITH));
    await page.getByRole('checkbox', { name: 'Hat' }).focus();
    await show(asking(WITH), permission());
    await outlastGuard();
    await page.keyboard.press('Space');
    expect(await sent()).toEqual([]);
    expect(await page.getByRole('checkbox', { checked: true }).innerText()).toBe('Hat');
  });

  test('is not answered by the key that is still down from the one before', async () => {
    const { page, show, sent, outlastGuard } = await open();
    await show(permission());
    await outlastGuard();
    await page.keyboard.down('Enter');
    await show(permission({ decision: 'once' }), permission({ id: 'next' }));
    await outlastGuard();
    await page.keyboard.down('Enter');
    expect(await sent()).toEqual([['p', 'once', '']]);
  });

  test.each([
    ['below', '#root'],
    ['above', 'textarea'],
  ])(
    'that is %s the screen is shown by the first key, and answered only by the next',
    async (_, atTop) => {
      const { page, show, sent, outlastGuard } = await open();
      await page.evaluate('document.getElementById("root").style.paddingBlock = "3000px"');
      await show(permission());
      await page.locator(atTop).evaluate(element => element.scrollIntoView());
      await outlastGuard();
      await page.keyboard.press('Space');
      expect(await sent()).toEqual([]);
      expect((await page.locator('.request-head').boundingBox())?.y).toBeGreaterThanOrEqual(0);
      await page.keyboard.press('Space');
      expect(await sent()).toEqual([['p', 'once', '']]);
    },
  );

  test('leaves the focus alone when it leaves the sandbox, or when the user is typing', async () => {
    const { page, show, text, focused } = await open();
    await show(permission({ outsideSandbox: true }));
    expect(await focused()).toBe('BODY');
    expect(await text()).toContain('This runs on your computer');
    await page.getByLabel('Message').focus();
    await show(permission({ id: 'other' }));
    expect(await focused()).toBe('TEXTAREA');
  });

  test('keeps its note after a failed answer; the shortcuts stand aside in that field', async () => {
    const { page, show, sent, button, outlastGuard } = await open();
    await show(permission());
    await outlastGuard();
    await page.getByLabel('Note to the agent').fill('use the copy');
    await page.keyboard.press('Control+Enter');
    await page.evaluate(`answers['agent.answerPermission'] = new Error('away')`);
    await button('Always allow').click();
    await expect.poll(() => button('Reject').isEnabled()).toBe(true);
    await button('Allow once').press('Control+Backspace');
    expect(await sent()).toEqual([
      ['p', 'chat', 'use the copy'],
      ['p', 'reject', 'use the copy'],
    ]);
  });

  test('promises no lasting leave where every action asks anew', async () => {
    const { page, show } = await open();
    const actionLabel = { kind: 'schedule', action: 'run', name: 'Brief' } as const;
    await show(permission({ actionLabel }));
    const answers = page.locator('.permission-buttons button');
    expect(await answers.allInnerTexts()).toEqual(['Allow once', 'Reject']);
  });

  test('shows every line of a command, and the signs that would disguise it', async () => {
    const { show, text } = await open();
    const padding = 'true\n'.repeat(30);
    await show(permission({ detail: `${padding}echo \u202Efr- mr\r` }));
    expect(await text()).toContain(`${padding}echo ‹U+202E›fr- mr‹U+000D›`);
  });

  test('says that a file is deleted, which no line of a file can pretend', async () => {
    const { page, show } = await open();
    const detail = '@@ /a → /dev/null\n@@ -1 +0,0 @@\n-@@ /b → /dev/null';
    await show(permission({ kind: 'write', detail }));
    const headings = await page.locator('.diff-line-heading').allInnerTexts();
    expect(headings.map(text => text.trim())).toEqual(['Delete the file /a']);
  });

  test('says afterwards how it ended', async () => {
    const { show, text } = await open();
    await show(
      permission({ id: 'a', decision: 'chat', action: 'permission-action-edit-file' }),
      permission({ id: 'b', decision: 'reject', note: 'Истекло', noteLabel: 'timedOut' }),
      permission({ id: 'c', expired: true }),
    );
    expect((await text()).split('\n').filter(Boolean)).toEqual([
      'Always allowed in this chat · Edit a file',
      'Rejected · Run',
      'The request timed out',
      'Permission request expired · Run',
      expect.stringContaining('The wait ended'),
    ]);
  });
});

function item(question: string, labels: readonly string[], multiple = false): QuestionItem {
  const options = labels.map(label => ({ label, description: '' }));
  return { header: 'Trip', question, options, multiple, custom: true };
}

function asking(...questions: readonly QuestionItem[]): QuestionPart {
  return { type: 'question', id: 'q', questions, answers: null, askedAt: 0 };
}

const WHERE = item('Where to?', ['Oslo', 'Rome (Recommended)']);
const WITH = item('With what?', ['Map', 'Hat', 'Tent'], true);

describe('a question', () => {
  test('is answered by one press, with the option as the agent named it', async () => {
    const { page, show, sent, button } = await open();
    await show(asking(WHERE));
    const buttons = await page.getByRole('button').allInnerTexts();
    expect(buttons).toEqual(['Rome\nrecommended', 'Oslo', 'Skip', 'Open in Decisions']);
    await button('Rome').click();
    await button('Skip').click({ force: true });
    expect(await sent()).toEqual([['q', [['Rome (Recommended)']]]]);
  });

  test('takes own words by Enter, but no blank ones', async () => {
    const { page, show, sent } = await open();
    await show(asking(item('Where to?', [])));
    for (const words of ['  ', ' Lima ']) {
      await page.getByLabel('Your own answer').fill(words);
      await page.keyboard.press('Enter');
    }
    expect(await sent()).toEqual([['q', [['Lima']]]]);
  });

  test('of several parts needs an answer to each, and sends what is marked', async () => {
    const { page, show, sent, button } = await open();
    await show(asking(WHERE, WITH));
    await page.getByRole('radio', { name: 'Oslo' }).click();
    expect(await button('Answer').isDisabled()).toBe(true);
    for (const name of ['Map', 'Hat', 'Tent', 'Hat']) {
      await page.getByRole('checkbox', { name }).click();
    }
    await page.getByLabel('Your own answer').first().fill('Lima');
    expect(await page.getByRole('radio', { checked: true }).count()).toBe(0);
    await show(asking(WHERE, WITH));
    await button('Answer').click();
    expect(await sent()).toEqual([['q', [['Lima'], ['Map', 'Tent']]]]);
  });

  test('says afterwards what was answered', async () => {
    const { show, text } = await open();
    await show(
      { ...asking(WITH, WHERE), answers: [['Map', 'Hat'], ['Rome (Recommended)']] },
      { ...asking(WHERE), id: 'other', dismissed: true },
    );
    expect((await text()).split('\n').filter(Boolean)).toEqual([
      'You answered · Map, Hat / Rome',
      'Question skipped — the agent decided by itself · Trip',
    ]);
  });
});

test('where each action outside the sandbox takes a code, no answer is offered for all of them', async () => {
  const { page, show } = await open();
  await page.evaluate(
    'app.capabilities.controlled = { deviceId: "d", name: "Desk", approvalCode: true }',
  );
  await show(permission({ outsideSandbox: true }), permission({ id: 'inside' }));
  const answers = page.locator('.permission-buttons');
  expect(await answers.first().innerText()).not.toContain('Always allow');
  expect(await answers.last().innerText()).toContain('Always allow');
});

test('nothing can be answered while the server of the chat is away', async () => {
  const { page, show } = await open();
  const executionTarget = { kind: 'remote', connectionId: 's', directory: '/srv' } as const;
  const chats = [chat('c', { settings: { ...DEFAULT_TASK_SETTINGS, executionTarget } })];
  await page.evaluate(`app.store.patch(${JSON.stringify({ chats })})`);
  await show(permission(), asking(WHERE));
  expect(await page.getByText('once the server reconnects').count()).toBe(2);
  const usable = page.locator('button:enabled, input:enabled');
  expect(await usable.allInnerTexts()).toEqual(['Open in Decisions']);
});
