/** Reads what the automation scripts of macOS and Windows print: lines of JSON, the last their verdict. */
import {
  failure,
  type HostActionFailure,
  type HostApp,
  type ScreenWindow,
  type SnapshotResult,
} from '../host-backend.ts';
import { toElement } from './elements.ts';
import { describeFailure, type ProcessRun, parseJsonLines } from './run-file.ts';

export type ScriptLine = Readonly<Record<string, unknown>>;

export interface ScriptAnswer {
  readonly ok: true;
  readonly lines: readonly ScriptLine[];
  readonly last: ScriptLine;
}

/** `program` is what ran the script, and `hint` tells where it comes from. */
export function readAnswer(
  run: ProcessRun,
  script: string,
  program: string,
  hint?: string,
): ScriptAnswer | HostActionFailure {
  const lines = parseJsonLines(run.stdout);
  const last = lines.at(-1);
  if (run.code === 0 && last?.ok === true) return { ok: true, lines, last };
  const error = textOf(last?.error);
  if (error) return failure(`Ошибка ${script}: ${error}`);
  return failure(describeFailure(`${program} (${script})`, run, hint));
}

export function readSnapshot(answer: ScriptAnswer | HostActionFailure): SnapshotResult {
  if (!answer.ok) {
    const error = answer.error || 'Не удалось прочитать элементы окна';
    return { ok: false, error, elements: [], truncated: false };
  }
  const { lines, last } = answer;
  const window = textOf(last.window);
  return {
    ok: true,
    elements: lines.filter(line => typeof line.p === 'string').map(toElement),
    truncated: last.truncated === true,
    ...(window && { window }),
  };
}

export function toWindow(id: string, app: HostApp, line: ScriptLine): ScreenWindow {
  return {
    ...app,
    id,
    title: textOf(line.title),
    x: numberOf(line.x),
    y: numberOf(line.y),
    width: numberOf(line.w),
    height: numberOf(line.h),
    foreground: line.foreground === true,
    ...(line.minimized === true && { minimized: true }),
    ...(line.aux === true && { aux: true }),
  };
}

export function appOf(pid: unknown, name: unknown, bundleId: unknown): HostApp | null {
  if (typeof pid !== 'number') return null;
  const id = textOf(bundleId);
  return { pid, name: textOf(name), ...(id && { bundleId: id }) };
}

export function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}

export function numberOf(value: unknown, fallback = 0): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback;
}

/** Texts reach a script in this form: no quote or line break can end its word. */
export function base64(text: string): string {
  return Buffer.from(text, 'utf8').toString('base64');
}

/** Scripts stop by themselves, and let go of the keys that they hold, this long before they are killed. */
const TIME_TO_LET_GO_MS = 3000;

export function helperBudgetMs(budgetMs: number): number {
  return Math.max(1000, budgetMs - TIME_TO_LET_GO_MS);
}
