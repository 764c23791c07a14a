import { expect, test } from 'vitest';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const FORM = `<!doctype html><title>Sign up</title>
<form onsubmit="event.preventDefault(); document.title = 'Hello ' + email.value; note.hidden = false">
<label>Email <input id="email" required autofocus></label><button>Join</button></form>
<textarea id="note" hidden style="position: fixed; inset: 0; width: 100%; height: 100%"
  oninput="document.title = this.value"></textarea>`;

/** What the shell draws over the window. */
const PAGE = { css: 'body > div[style*="position: fixed"]' };

test('an agent makes a form and tries it in its browser, where the user watches and takes part', async () => {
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
  const { start } = await appOnDesktop(play);
  const app = await start();
  const { hands } = app;
  await hands.click({ css: '.composer textarea' });
  await hands.type('Make a form');
  await hands.press('Enter');
  await app.see('It works');
  expect(told[2]).toMatch(/- textbox "Email" \(focused, required\) \[ref=e\d+\]/);
  expect(told.at(-1)).toContain('Page: "Hello me@home" tarn-preview://');

  await app.see('Agent · Hello me@home');
  // The window may show the page before that feels the pointer.
  await hands.hover(PAGE, () => app.shows({ css: `${PAGE.css}[style*="cursor: text"]` }));
  await hands.click(PAGE);
  await hands.writeIn('ru');
  await hands.type('Привет');
  await app.see('Agent · Привет');
});
