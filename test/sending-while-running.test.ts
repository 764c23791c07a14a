import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { workingApp } from './support/application/working-app.ts';

const TRAY = 'Message queue';
const FEED = { css: '[role=log]' };

test('while a turn runs, Enter queues a message with its dropped file, and Ctrl+Enter sends one at once', async () => {
  const heard: string[] = [];
  const urgentMayEnd = Promise.withResolvers<void>();
  const profile = await workingApp(async ({ tools, messages }) => {
    if (tools.length === 0) return [{ say: 'Task' }];
    const said = messages.findLast(({ role }) => role === 'user')?.text ?? '';
    const word = /endless|later|urgent/.exec(said)?.[0] ?? said;
    heard.push(word);
    if (word === 'endless') return [{ say: 'Working on it' }, { pause: 600_000 }];
    if (word === 'urgent') await urgentMayEnd.promise;
    return [{ say: `Done with ${word}` }];
  });
  const app = await profile.start();
  await app.choose({ language: 'en' });
  await app.type('endless');
  await app.see({ css: '[aria-label="Send"]:enabled' });
  await app.press('Enter');
  await app.see('Working on it');

  // The middle of the window is the conversation, well above the composer.
  const file = join(profile.home, 'notes.txt');
  writeFileSync(file, 'notes');
  await app.drop([file]);
  await app.see('notes.txt');
  await app.type('later\n');
  await app.see({ name: 'later', within: TRAY });
  await app.see({ css: '.queue-row-attachments' });
  expect(await app.shows({ name: 'later', within: FEED })).toBe(false);

  await app.type('urgent');
  await app.press('Control+Enter');
  await expect.poll(() => heard).toEqual(['endless', 'urgent']);
  await app.see({ name: 'urgent', within: FEED });
  await app.see({ name: 'later', within: TRAY });

  urgentMayEnd.resolve();
  await app.see('Done with later');
  await app.gone(TRAY);
  expect(heard).toEqual(['endless', 'urgent', 'later']);
});
