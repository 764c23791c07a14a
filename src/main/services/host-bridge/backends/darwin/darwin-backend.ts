/** Drives a Mac by the programs that come with it. Positions are points, also on Retina displays. */
import type { HostPermissions } from '../../../../../domain/sandbox/sandbox-state.ts';
import { isRecord } from '../../../../../shared/unknown-values.ts';
import {
  type ElementActionRequest,
  type FocusRequest,
  failure,
  HOST_ACTION_TIMEOUT_MS,
  type HostActionResult,
  type HostBackend,
  type HostBackendOptions,
  type ScreenRect,
  type ScreenState,
  type ScreenshotRequest,
  type SnapshotRequest,
  type SnapshotResult,
} from '../host-backend.ts';
import { validatePid } from '../shared/arguments.ts';
import { elementResult } from '../shared/elements.ts';
import { type FindExecutable, findExecutable } from '../shared/find-executable.ts';
import { focusResult, validateFocus } from '../shared/focus-request.ts';
import { type Chords, formatChords } from '../shared/key-chords.ts';
import { describeFailure, parseJsonLines, type RunFile, runFile } from '../shared/run-file.ts';
import { appOf, base64, helperBudgetMs, readSnapshot, toWindow } from '../shared/script-answers.ts';
import { type PointerInput, ScriptedInput } from '../shared/scripted-input.ts';
import { DarwinScreen } from './darwin-screen.ts';
import { DarwinScripts } from './darwin-scripts.ts';
import { MACOS_PROBE_TIMEOUT_MS } from './displays.ts';
import { parseDarwinChords } from './key-codes.ts';

const ELEMENT_PATH = /^w\d{1,3}(?:\.\d{1,5}){0,60}$/;
const ACCESSIBILITY_PROBE = 'tell application "System Events" to get name of first process';

export function createDarwinBackend(options: HostBackendOptions = {}): HostBackend {
  return new DarwinBackend(options);
}

class DarwinBackend extends ScriptedInput implements HostBackend {
  readonly platform = 'darwin';
  protected readonly timeoutMs: number;
  protected readonly parseChords = parseDarwinChords;
  readonly #run: RunFile;
  readonly #find: FindExecutable;
  readonly #scripts: DarwinScripts;
  readonly #screen: DarwinScreen;

  constructor(options: HostBackendOptions) {
    super();
    this.timeoutMs = options.timeoutMs ?? HOST_ACTION_TIMEOUT_MS;
    this.#run = options.run ?? runFile;
    this.#find = options.findExecutable ?? findExecutable;
    const tools = { run: this.#run, findExecutable: this.#find, timeoutMs: this.timeoutMs };
    const { scriptsDir, packaged } = options;
    this.#scripts = new DarwinScripts({ ...tools, scriptsDir, packaged });
    this.#screen = new DarwinScreen({ ...tools, scripts: this.#scripts });
  }

  async permissions(): Promise<HostPermissions> {
    return {
      screenRecording: (await this.#screen.maySee()) ? 'granted' : 'missing',
      accessibility: (await this.#mayDrive()) ? 'granted' : 'missing',
    };
  }

  async #mayDrive(): Promise<boolean> {
    const osascript = await this.#find('osascript');
    if (!osascript) return false;
    const options = { timeoutMs: MACOS_PROBE_TIMEOUT_MS };
    return (await this.#run(osascript, ['-e', ACCESSIBILITY_PROBE], options)).code === 0;
  }

  screenshot(request: ScreenshotRequest): Promise<HostActionResult> {
    return this.#screen.capture(request);
  }

  protected get bounds(): ScreenRect | undefined {
    return this.#screen.bounds;
  }

  protected point(input: PointerInput) {
    return this.#scripts.run('darwin-input.js', Object.values(input));
  }

  protected override describeScroll(steps: string, place: string): string {
    return `Scrolled by ${steps} at ${place}.`;
  }

  protected write(text: string, budgetMs: number) {
    const words = ['type', base64(text), helperBudgetMs(budgetMs)];
    return this.#scripts.run('darwin-input.js', words, budgetMs);
  }

  protected press(chords: Chords) {
    const words = ['key', formatChords(chords), helperBudgetMs(this.timeoutMs)];
    return this.#scripts.run('darwin-input.js', words);
  }

  async screenState(): Promise<ScreenState | null> {
    const answer = await this.#scripts.run('darwin-windows.js', ['state']);
    if (!answer.ok) return null;
    const windows = answer.lines.flatMap(line => {
      const app = appOf(line.pid, line.name, line.bundleId);
      return app && typeof line.id === 'string' ? [toWindow(line.id, app, line)] : [];
    });
    const front = answer.last.frontmost;
    const frontmost = isRecord(front) ? appOf(front.pid, front.name, front.bundleId) : null;
    return { windows, frontmost, ordered: true };
  }

  async snapshot(request: SnapshotRequest): Promise<SnapshotResult> {
    const pid = validatePid(request.pid);
    if (!pid.ok) return readSnapshot(pid);
    const { window = -1, depth = 30, maxNodes = 800 } = request;
    const words = ['snapshot', pid.value, window, depth, maxNodes];
    return readSnapshot(await this.#scripts.run('darwin-ax.js', words));
  }

  async elementAction(request: ElementActionRequest): Promise<HostActionResult> {
    const pid = validatePid(request.pid);
    if (!pid.ok) return pid;
    const { path, role, name, window, action, value = '' } = request;
    if (!ELEMENT_PATH.test(path)) return failure('Некорректный путь элемента');
    const words = ['act', pid.value, path, base64(role), base64(name), base64(window), action];
    if (action === 'set_value') words.push(base64(value));
    const run = await this.#scripts.start('darwin-ax.js', words);
    if ('ok' in run) return run;
    const verdict = parseJsonLines(run.stdout).at(-1);
    if (!verdict) return failure(describeFailure('osascript (darwin-ax.js)', run));
    return elementResult(verdict, action);
  }

  async focusWindow(request: FocusRequest): Promise<HostActionResult> {
    const checked = validateFocus(request);
    if (!checked.ok) return checked;
    const { title = '', pid = 0 } = checked.value.window ?? checked.value;
    const answer = await this.#scripts.run('darwin-windows.js', ['focus', base64(title), pid]);
    if (!answer.ok) return answer;
    return focusResult(answer.last, 'macOS may have refused to switch the frontmost application');
  }
}
