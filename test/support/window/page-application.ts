/**
 * Runs in the window of the real application: the page's own half of it, without screens. What it
 * saves is noted, with the time since the page stands.
 */
import { startDesktopApp } from '../../../infrastructure/desktop-app.ts';
import type { AppCore } from '../../../src/application/app/app-core.ts';

declare global {
  var core: AppCore;
  var saves: number[];
  var started: Promise<void>;
}

const { tarn } = globalThis;
if (!tarn?.ports) throw new Error('the page has no ports');
const { settings } = tarn.ports;
const save = (...args: readonly unknown[]) => {
  globalThis.saves.push(performance.now());
  return settings.save(...args);
};

globalThis.saves = [];
globalThis.started = startDesktopApp({
  ...tarn,
  ports: { ...tarn.ports, settings: { ...settings, save } },
}).then(app => {
  globalThis.core = app;
});
