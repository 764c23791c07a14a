import { spawn } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { appOnDesktop } from './support/application/working-app.ts';
import type { RealDesktop } from './support/desktop/real-desktop.ts';

test('a task that ends while nobody looks is told by the desktop, and a click opens it', async () => {
  const looksAway = Promise.withResolvers<void>();
  const { start, desktop } = await appOnDesktop(async ({ tools }) => {
    if (tools.length === 0) return [{ say: 'Poem' }];
    await looksAway.promise;
    return [{ say: 'Roses are red.' }];
  });
  const shown = showNotifications(desktop);
  const app = await start();
  const { hands } = app;
  await hands.type('Write a poem\n');
  await app.see('The agent is working');
  await hands.press('Control+n');
  await app.see('Vera, what should I do?');
  await hands.click('Minimize window');
  await expect.poll(() => app.evaluate('document.hasFocus()')).toBe(false);
  looksAway.resolve();

  const notification = await desktop.screen.window('Dunst');
  await expect.poll(shown).toContain("summary: 'Task finished'");
  await desktop.screen.use('mousemove', '--window', notification, '20', '20', 'click', '1');
  await app.see('Roses are red.');
  await expect.poll(() => app.evaluate('document.hasFocus()')).toBe(true);
});

/** A notice stays until it is clicked, however long the test takes to get there. */
const DUNST_SETTINGS = `[global]
mouse_left_click = do_action, close_current
[urgency_normal]
timeout = 0
`;

/** Gives what it has been asked to show until now. */
function showNotifications({ user, env }: RealDesktop): () => string {
  const config = join(user.folder(), 'dunstrc');
  writeFileSync(config, DUNST_SETTINGS);
  const dunst = spawn('dunst', ['-conf', config, '-print'], {
    ...user.ids,
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  onTestFinished(() => void dunst.kill());
  let printed = '';
  dunst.stdout.on('data', words => {
    printed += words;
  });
  return () => printed;
}
