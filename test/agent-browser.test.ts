import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { workingApp } from './support/application/working-app.ts';

const FORM = `<!doctype html><title>Sign up</title>
<form onsubmit="event.preventDefault(); document.title = 'Welcome ' + email.value">
<label>Email <input id="email" required autofocus></label><button>Join</button></form>`;

test('an agent makes a form, tries it in its browser, and windows know the page', async () => {
  const told: string[] = [];
  const play = ({ messages, tools }: ModelRequest) => {
    if (tools.length === 0) return [{ say: 'Form' }];
    const answers = messages.filter(({ role }) => role === 'tool').map(({ text }) => text);
    told.push(...answers.slice(told.length));
    const ref = (name: string) =>
      new RegExp(`${name}.*\\[ref=(e\\d+)\\]`).exec(answers.at(-1) ?? '')?.[1] ?? 'none';
    const steps = [
      () => ({ call: 'write', with: { filePath: 'form.html', content: FORM } }),
      () => ({ call: 'bash', with: { command: 'realpath form.html', description: 'Where' } }),
      () => ({ call: 'host_preview_open', with: { path: (answers.at(-1) ?? '').trim() } }),
      () => ({ call: 'host_browser_type', with: { ref: ref('textbox'), text: 'me@home' } }),
      () => ({ call: 'host_browser_click', with: { ref: ref('button "Join"') } }),
      () => ({ call: 'host_browser_snapshot', with: {} }),
    ];
    return [steps[answers.length]?.() ?? { say: 'It works' }];
  };
  const { start } = await workingApp(play);
  const app = await start();
  await app.click({ css: '.composer textarea' });
  await app.type('Make a form');
  await app.press('Enter');
  await app.see('It works');
  expect(told[2]).toMatch(/- textbox "Email" \(focused, required\) \[ref=e\d+\]/);
  expect(told.at(-1)).toContain('Page: "Welcome me@home" tarn-preview://');
  const [chat] = (await app.call('agent.listChats')) as readonly ChatRecord[];
  expect(await app.call('agentBrowser.state', chat?.id)).toMatchObject({
    title: 'Welcome me@home',
    loading: false,
  });
});
