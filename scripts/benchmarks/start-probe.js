/**
 * Preloaded into all that `npm start` runs. In the application it says when the window takes a task.
 * It is plain JavaScript so that the other processes don't get slower by it.
 */
import { isMainThread } from 'node:worker_threads';

const TAKES_A_TASK = `new Promise(resolve => {
  const look = () => {
    const isReady = document.querySelector('#main textarea:enabled');
    // One more frame, in which it is painted.
    requestAnimationFrame(isReady ? resolve : look);
  };
  look();
})`;

if (isMainThread && process.argv[1]?.endsWith('start.js')) {
  const { shell } = await import('../../src/main/desktop/desktop-shell.ts');
  const openWindow = shell.openWindow.bind(shell);
  shell.openWindow = async options => {
    const window = await openWindow(options);
    window.events.subscribe(async ({ type }) => {
      if (type !== 'loaded') return;
      const question = { expression: TAKES_A_TASK, awaitPromise: true };
      await window.devtools.sendRaw('Runtime.evaluate', question);
      console.log('the window takes a task');
    });
    return window;
  };
}
