import headless from '@xterm/headless';
import { spawnPseudoTerminal } from '../../src/shell/system/pseudo-terminal.ts';
import type { App } from '../../test/support/application/app.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const REPEATS = 5;
const KEYS = 40;
const SIZE = { cols: 100, rows: 30 };
/** The shell shows the command too, but never the word that it prints last. */
const FLOOD = "seq 1000000; echo la''st";
const SCREEN = `document.querySelector('.xterm-rows').textContent`;
const untilLast = (isShown: boolean) => `new Promise(done => {
  const look = () =>
    ${SCREEN}.includes('last') === ${isShown} ? done() : requestAnimationFrame(look);
  look();
})`;

/** A program that prints without end must not hold up the window. */
export const terminalFlood: Benchmark = {
  name: 'a million lines through the terminal pane',
  reference: 'the same into an emulator that draws nothing',
  async measure(display) {
    await using opened = await openTerminal(display);
    const { app } = opened;
    const samples: Sample[] = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      await app.type(`clear\n${FLOOD}`);
      // That of the flood before would end this one at once.
      await app.evaluate(untilLast(false));
      const ours = await timeOf(async () => {
        await app.press('Enter');
        await app.evaluate(untilLast(true));
      });
      samples.push({ ours, reference: await timeOf(floodUnseen) });
    }
    return samples;
  },
};

export const terminalKey: Benchmark = {
  name: 'a key in the terminal until its echo',
  reference: 'a key in the composer',
  async measure(display) {
    await using opened = await openTerminal(display);
    const { app } = opened;
    const echoes = await keyTimes(app, SCREEN);
    await app.click({ css: '.composer textarea' });
    const typed = await keyTimes(app, `document.querySelector('.composer textarea').value`);
    return echoes.map((ours, index) => ({ ours, reference: typed[index] ?? Number.NaN }));
  },
};

async function openTerminal(display: string) {
  const profile = await createAppProfile({
    script: ({ tools }) => [{ say: tools.length > 0 ? 'Here it is.' : 'Terminal' }],
  });
  const app = await profile.start({ display, env: { TARN_VERDAL_TEST_EVENTS: 'unheard' } });
  await app.choose({ language: 'en' });
  await app.click('Describe the task');
  await app.type('Begin');
  await app.press('Enter');
  await app.see('Here it is.');
  await app.click({ css: '.workspace-toggles [aria-label="Terminal"]' });
  await app.see({ css: '.xterm-rows' });
  await app.click({ css: '.terminal-view' });
  return { app, [Symbol.asyncDispose]: () => profile[Symbol.asyncDispose]() };
}

/** From the press of each key until its sign stands in the text. */
async function keyTimes(app: App, text: string): Promise<readonly number[]> {
  const times: number[] = [];
  for (let key = 0; key < KEYS; key += 1) {
    await app.evaluate(`(() => {
      const count = () => ${text}.split('q').length;
      const before = count();
      globalThis.echo = new Promise(done => {
        addEventListener('keydown', ({ timeStamp }) => {
          const look = () =>
            count() > before ? done(performance.now() - timeStamp) : requestAnimationFrame(look);
          look();
        }, { once: true, capture: true });
      });
    })()`);
    await app.press('q');
    times.push(Number(await app.evaluate('echo')));
  }
  return times;
}

async function floodUnseen(): Promise<void> {
  const terminal = new headless.Terminal({ ...SIZE, scrollback: 5000, allowProposedApi: true });
  const options = { name: 'xterm-256color', ...SIZE, env: process.env };
  const shell = await spawnPseudoTerminal('/bin/sh', ['-c', FLOOD], options);
  await new Promise<void>(resolve => {
    shell.onData(data => terminal.write(data));
    shell.onExit(() => terminal.write('', resolve));
  });
  terminal.dispose();
}
