import { expect, onTestFinished, test } from 'vitest';
import { openComponentPage } from '../../test/support/window/component-page.ts';

async function openComposer() {
  const opened = await openComponentPage(new URL('composer.fixture.tsx', import.meta.url));
  onTestFinished(() => opened[Symbol.asyncDispose]());
  const { page } = opened;
  const field = page.getByRole('textbox', { name: 'Message the agent' });
  await field.waitFor();
  return {
    page,
    field,
    button: (name: string) => page.getByRole('button', { name, exact: true }),
    sent: () => page.evaluate(`host.argumentsOf('agent.send').map(([, text]) => text)`),
  };
}

test('Enter sends what has words in it, and Shift+Enter breaks the line', async () => {
  const { page, field, sent } = await openComposer();
  await page.keyboard.type(' \n');
  expect(await field.inputValue()).toBe(' ');
  await field.fill('one');
  await field.press('Shift+Enter');
  await page.keyboard.type('two\n');
  await expect.poll(sent).toEqual(['one\ntwo']);
  expect(await field.inputValue()).toBe('');
});

test('a task that cannot send says why, and keeps its words while another is shown', async () => {
  const { page, field, button, sent } = await openComposer();
  await page.evaluate('show("modelless")');
  await page.getByText('Pick a model that supports tools.').waitFor();
  await page.keyboard.type('kept\n');
  expect(await button('Send').isDisabled()).toBe(true);
  await page.evaluate('show("idle")');
  await expect.poll(() => field.inputValue()).toBe('');
  await page.evaluate('show("modelless")');
  await expect.poll(() => field.inputValue()).toBe('kept');
  await page.keyboard.type(' on');
  expect(await field.inputValue()).toBe('kept on');
  expect(await sent()).toEqual([]);
});

test('a draft that is more than a message can carry says so, and is not sent', async () => {
  const { page, field, sent } = await openComposer();
  await page.evaluate('host.app.drafts.set("idle", { text: "word ".repeat(40_001) })');
  await page.getByText('more than 200,000 characters').waitFor();
  await field.press('Enter');
  await page.evaluate(`host.app.drafts.set('idle', {
    text: '',
    attachments: Array.from({ length: 33 }, (_, n) => ({ id: 'f' + n, name: 'f', kind: 'file' })),
  })`);
  await page.getByText('at most 32 files').waitFor();
  await field.press('Enter');
  expect(await sent()).toEqual([]);
});

test('a double click sends without stopping the turn that it began; one more click stops it', async () => {
  const { page, field, button, sent } = await openComposer();
  const stops = () => page.evaluate(`host.argumentsOf('agent.stop').length`);
  await page.evaluate('void host.hold("agent.send")');
  await field.fill('go');
  await button('Send').dblclick();
  await expect.poll(sent).toEqual(['go']);
  expect(await stops()).toBe(0);
  await page.keyboard.type('x');
  await button('Send to queue').waitFor();
  await page.keyboard.press('Backspace');
  await button('Stop').click();
  await expect.poll(stops).toBe(1);
});

test('the arrows walk through earlier prompts, but never over what the user has written', async () => {
  const { page, field } = await openComposer();
  const after = async (...keys: string[]) => {
    const texts = [];
    for (const key of keys) {
      await page.keyboard.press(key);
      texts.push(await field.inputValue());
    }
    return texts;
  };
  expect(await after('ArrowDown', 'ArrowUp', 'ArrowUp')).toEqual(['', 'second', 'first']);
  expect(await after('ArrowUp', 'ArrowDown', 'ArrowDown')).toEqual(['first', 'second', '']);
  expect(await after('ArrowUp', '!', 'ArrowUp')).toEqual(['second', 'second!', 'second!']);
  await field.clear();
  expect(await after('ArrowUp')).toEqual(['second']);
});

test('the list of commands takes the keys while it is open, and no longer', async () => {
  const { page, field, sent } = await openComposer();
  await page.keyboard.type('/re');
  expect(await page.getByRole('option').allTextContents()).toEqual(['/review', '/rewrite']);
  await field.press('Escape');
  expect(await page.getByRole('listbox').count()).toBe(0);
  await field.press('x');
  await page.getByRole('button', { name: 'Manage commands' }).waitFor();
  await field.press('Backspace');
  await field.press('Backspace');
  await field.press('ArrowUp');
  await page.keyboard.type('\nthis\n');
  await expect.poll(sent).toEqual(['rewrite this']);
});

test('an Enter that is held picks a command without sending it', async () => {
  const { page, field, sent } = await openComposer();
  await page.keyboard.type('/su');
  await page.keyboard.down('Enter');
  await page.keyboard.down('Enter');
  expect(await field.inputValue()).toBe('/sum ');
  expect(await sent()).toEqual([]);
});

test('a file is named after an at sign by keys alone, joins the message, and can be taken back', async () => {
  const { page, field } = await openComposer();
  const options = page.getByRole('option');
  await page.keyboard.type('me@plan see @');
  await expect.poll(() => options.allInnerTexts()).toEqual(['general', 'explore']);
  await page.keyboard.type('plan');
  // The files come after the agents have gone.
  await options.filter({ hasText: 'plan b.md' }).waitFor();
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await page.locator('.attachment-card').waitFor();
  // Typed at one go, the word is one step back.
  await page.keyboard.type('now');
  expect(await field.inputValue()).toBe('me@plan see @"/work/idle/site/plan b.md" now');
  for (const _ of ['now', 'the file']) await page.keyboard.press('Control+z');
  expect(await field.inputValue()).toBe('me@plan see @plan');
});

test('each list after an at sign begins at its first, wherever the one before was left', async () => {
  const { page, field } = await openComposer();
  await page.keyboard.type('@');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.type('\n@\n');
  expect(await field.inputValue()).toBe('@explore @general ');
});

test('a dismissed list of files stays away for its name, and one without files says so', async () => {
  const { page, sent } = await openComposer();
  const list = page.getByRole('listbox', { name: 'Task files' });
  await page.keyboard.type('@pl');
  await list.waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.type('an');
  expect(await list.count()).toBe(0);
  await page.keyboard.type(' @nowhere');
  await page.getByText('No files with that name').waitFor();
  await page.keyboard.press('Enter');
  await expect.poll(sent).toEqual(['@plan @nowhere']);
});

test('a new task is put into the project that a search finds, or into none', async () => {
  const { page } = await openComposer();
  await page.evaluate(`host.app.store.patch(({ settings }) => ({
    activeChatId: null,
    settings: {
      ...settings,
      projects: ['Shop', 'Book'].map(name => ({ name, path: '/' + name, mode: 'rw', updatedAt: 1 })),
    },
  }))`);
  const folders = () => page.evaluate('host.app.store.get().draftSettings.folders');
  await page.getByRole('button', { name: 'Project: Choose project' }).click();
  await page.keyboard.type('boo\nWrite');
  expect(await folders()).toEqual([{ path: '/Book', mode: 'rw' }]);
  expect(await page.getByRole('textbox', { name: 'Describe the task' }).inputValue()).toBe('Write');
  await page.getByRole('button', { name: 'Project: Book' }).click();
  await page.getByRole('button', { name: 'Work without a project' }).click();
  expect(await folders()).toEqual([]);
});

test('an agent of the user takes over a chat, and gives it back', async () => {
  const { page } = await openComposer();
  await page.evaluate(`host.app.store.patch(({ settings }) => ({
    settings: {
      ...settings,
      agents: ['both', 'subagent'].map(use => ({ id: use, name: 'Agent ' + use, use })),
    },
  }))`);
  const choose = async (chip: string, agent: string) => {
    await page.getByRole('button', { name: `Agent: ${chip}` }).click();
    expect(await page.getByRole('radio').allInnerTexts()).toEqual(['Tarn Verdal', 'Agent both']);
    await page.getByRole('radio', { name: agent }).click();
  };
  await choose('Tarn Verdal', 'Agent both');
  await choose('Agent both', 'Tarn Verdal');
  const settings = `host.argumentsOf('agent.updateSettings').map(([, { agent }]) => agent ?? null)`;
  await expect.poll(() => page.evaluate(settings)).toEqual(['custom-both', null]);
});

test('a chat shows how full its model is and what it has cost, and makes room when asked', async () => {
  const { page, button } = await openComposer();
  await page.evaluate(`host.app.store.patch({ messages: { idle: [{
    id: 'a', role: 'assistant', parts: [], status: 'done', contextTokens: 180_000,
    usage: { inputTokens: 179_000, outputTokens: 1000, cost: 1, pending: false },
  }] } })`);
  await page.getByRole('button', { name: 'Cost: 0.00 ₽' }).click();
  const spending = page.getByRole('dialog', { name: 'Chat cost' });
  await spending.getByText('Available is below the reserve').waitFor();
  expect(await spending.innerText()).toMatch(/Input tokens\s+179K\s+Output tokens\s+1K/);
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Context: 90% (180K of 200K)' }).click();
  await button('Compact conversation').click();
  await expect.poll(() => page.evaluate('host.argumentsOf("agent.compact")')).toEqual([['idle']]);
});

test('a long name is cut before a short one, and a project is not named twice', async () => {
  const { page } = await openComposer();
  const long = 'A long name '.repeat(12).trim();
  const names = page.locator('.composer-tray-name, .composer-tray-place .chip-label');
  const whole = () =>
    names.evaluateAll(all =>
      all.filter(name => name.scrollWidth <= name.clientWidth).map(name => name.textContent),
    );
  async function inProject(name: string, ...paths: readonly string[]) {
    const project = JSON.stringify({ name, path: paths[0] });
    const folders = JSON.stringify(paths.map(path => ({ path, mode: 'rw' })));
    await page.evaluate(`host.app.store.patch(({ settings, draftSettings }) => ({
      activeChatId: null,
      settings: { ...settings, projects: [${project}] },
      draftSettings: { ...draftSettings, projectPath: '${paths[0]}', folders: ${folders} },
    }))`);
  }
  await page.setViewportSize({ width: 590, height: 600 });
  await inProject(long, '/site', `/${long}`);
  await expect.poll(whole).toEqual(['This computer', 'site']);
  await inProject('site', '/site');
  await expect.poll(() => names.allTextContents()).toEqual(['This computer', 'site']);
});

test('plan mode shows, and is entered and left by key and by pointer', async () => {
  const { page, field, button } = await openComposer();
  const agents = () =>
    page.evaluate(`host.argumentsOf('agent.updateSettings').map(([, { agent }]) => agent ?? null)`);
  await field.press('Shift+Tab');
  await page.getByPlaceholder('the agent will propose a plan').waitFor();
  expect(await button('Plan').getAttribute('aria-pressed')).toBe('true');
  await button('Plan').click();
  await expect.poll(agents).toEqual(['verdal-plan', null]);
  await page.keyboard.type('on');
  expect(await field.inputValue()).toBe('on');

  await page.evaluate('show("ruled")');
  await page.getByTitle('Replace them first').and(button('Plan')).waitFor();
  expect(await button('Plan').isEnabled()).toBe(false);
});

test('pasted and dropped files become cards, with a warning of pictures that the model cannot see', async () => {
  const { page, field, button } = await openComposer();
  await field.evaluate(element => {
    const carrying = (name: string, type: string) => {
      const data = new DataTransfer();
      data.items.add(new File(['abc'], name, { type }));
      return data;
    };
    const options = { bubbles: true, cancelable: true };
    const clipboardData = carrying('shot.png', 'image/png');
    element.dispatchEvent(new ClipboardEvent('paste', { ...options, clipboardData }));
    element.dispatchEvent(
      new DragEvent('drop', { ...options, dataTransfer: carrying('notes', '') }),
    );
  });
  const cards = () => page.locator('.attachment-card').allInnerTexts();
  await expect.poll(cards).toEqual(['shot.png\nPNG · 3 B', 'notes\nFile · 3 B']);
  const warning = page.getByText('Model Maker: Blind cannot see images');
  await warning.waitFor();
  await button('Remove').first().click();
  await warning.waitFor({ state: 'detached' });
  expect(await button('Send').isEnabled()).toBe(true);
});

test('another screen can ask for a popover, once', async () => {
  const { page } = await openComposer();
  await page.evaluate('host.app.patchUi({ composerPopover: "approvals" })');
  await page.getByRole('dialog', { name: 'Action approvals' }).waitFor();
  expect(await page.evaluate('host.app.store.get().ui.composerPopover')).toBeNull();
});

test('asking for a new task gives its field the focus, also when it is shown already', async () => {
  const { page, button } = await openComposer();
  const field = page.getByRole('textbox', { name: 'Describe the task' });
  await page.evaluate('host.app.chats.newChat()');
  await field.waitFor();
  await button('Plan').focus();
  await page.evaluate('host.app.chats.newChat()');
  await field.and(page.locator(':focus')).waitFor();
});
