/** Drives Windows by scripts for its own PowerShell. Positions are physical pixels of the virtual screen. */
import { spawn } from 'node:child_process';
import type { HostPermissions } from '../../../../../domain/sandbox/sandbox-state.ts';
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
import { findExecutable } from '../shared/find-executable.ts';
import { focusResult, validateFocus } from '../shared/focus-request.ts';
import { type Chords, formatChords } from '../shared/key-chords.ts';
import { describeFailure, parseJsonLines, runFile } from '../shared/run-file.ts';
import {
  appOf,
  base64,
  helperBudgetMs,
  readSnapshot,
  type ScriptLine,
  toWindow,
} from '../shared/script-answers.ts';
import { type PointerInput, ScriptedInput } from '../shared/scripted-input.ts';
import { POWERSHELL_HINT, PowerShellScripts } from './powershell.ts';
import { parseWin32Chords } from './virtual-keys.ts';
import { WINDOW_ID, Win32Screen } from './win32-screen.ts';
import { type SpawnStateHelper, WindowsStateHelper } from './windows-state-helper.ts';

const ELEMENT_PATH = /^h\d{1,19}(?:\.\d{1,5}){0,60}$/;

export interface Win32BackendOptions extends HostBackendOptions {
  readonly powershell?: string;
  /** Starts the process that lists windows; where only `run` is given, each listing is a run. */
  readonly spawnStateHelper?: SpawnStateHelper;
}

export function createWin32Backend(options: Win32BackendOptions = {}): HostBackend {
  return new Win32Backend(options);
}

class Win32Backend extends ScriptedInput implements HostBackend {
  readonly platform = 'win32';
  protected readonly timeoutMs: number;
  protected readonly parseChords = parseWin32Chords;
  readonly #scripts: PowerShellScripts;
  readonly #screen: Win32Screen;
  readonly #stateHelper: WindowsStateHelper | undefined;
  #isClosed = false;

  constructor(options: Win32BackendOptions) {
    super();
    const { timeoutMs = HOST_ACTION_TIMEOUT_MS, scriptsDir, packaged } = options;
    this.timeoutMs = timeoutMs;
    this.#scripts = new PowerShellScripts({
      powershell: options.powershell ?? 'powershell.exe',
      run: options.run ?? runFile,
      findExecutable: options.findExecutable ?? findExecutable,
      timeoutMs,
      scriptsDir,
      packaged,
    });
    this.#screen = new Win32Screen(this.#scripts);
    const spawnHelper = options.spawnStateHelper ?? (options.run ? undefined : spawnHidden);
    if (spawnHelper) {
      this.#stateHelper = new WindowsStateHelper(async () => {
        const command = await this.#scripts.command('windows.ps1', { Action: 'serve' });
        return 'ok' in command ? null : command;
      }, spawnHelper);
    }
  }

  close(): void {
    this.#isClosed = true;
    this.#stateHelper?.dispose();
  }

  /** Windows lets every program see and drive the desktop. */
  async permissions(): Promise<HostPermissions> {
    return { screenRecording: 'not-applicable', accessibility: 'not-applicable' };
  }

  screenshot(request: ScreenshotRequest): Promise<HostActionResult> {
    return this.#screen.capture(request);
  }

  protected get bounds(): ScreenRect | undefined {
    return this.#screen.bounds;
  }

  protected point(input: PointerInput) {
    const parameters = Object.entries(input).map(([name, value]) => [capitalized(name), value]);
    return this.#scripts.run('input.ps1', Object.fromEntries(parameters));
  }

  protected write(text: string, budgetMs: number) {
    const parameters = {
      Action: 'type',
      TextBase64: base64(text),
      BudgetMs: helperBudgetMs(budgetMs),
    };
    return this.#scripts.run('input.ps1', parameters, budgetMs);
  }

  protected press(chords: Chords) {
    return this.#scripts.run('input.ps1', {
      Action: 'key',
      Chords: formatChords(chords),
      BudgetMs: helperBudgetMs(this.timeoutMs),
    });
  }

  async screenState(): Promise<ScreenState | null> {
    const lines = await this.#listWindows();
    if (!lines) return null;
    const windows = lines.flatMap(line => {
      const app = appOf(line.pid, line.process, line.path);
      return app && typeof line.hwnd === 'number' ? [toWindow(String(line.hwnd), app, line)] : [];
    });
    const { frontPid, frontProcess, frontPath } = lines.at(-1) ?? {};
    const frontmost = frontPid === 0 ? null : appOf(frontPid, frontProcess, frontPath);
    return { windows, frontmost, ordered: true };
  }

  async #listWindows(): Promise<readonly ScriptLine[] | null> {
    const listed = await this.#stateHelper?.list();
    if (this.#isClosed) return null;
    if (listed) return listed;
    const answer = await this.#scripts.run('windows.ps1', { Action: 'list' });
    return answer.ok && !this.#isClosed ? answer.lines : null;
  }

  async snapshot(request: SnapshotRequest): Promise<SnapshotResult> {
    const pid = validatePid(request.pid);
    if (!pid.ok) return readSnapshot(pid);
    const { window = -1, depth = 30, maxNodes = 800 } = request;
    const answer = await this.#scripts.run('uia-element.ps1', {
      Action: 'snapshot',
      ProcessId: pid.value,
      Window: window,
      Depth: depth,
      MaxNodes: maxNodes,
    });
    return readSnapshot(answer);
  }

  /** The path names the window by its handle, so that its title needs no look. */
  async elementAction(request: ElementActionRequest): Promise<HostActionResult> {
    const pid = validatePid(request.pid);
    if (!pid.ok) return pid;
    const { path, role, name, action, value = '' } = request;
    if (!ELEMENT_PATH.test(path)) return failure('Некорректный путь элемента');
    const run = await this.#scripts.start('uia-element.ps1', {
      Action: 'act',
      ProcessId: pid.value,
      Path: path,
      RoleBase64: base64(role),
      NameBase64: base64(name),
      Do: action,
      ...(action === 'set_value' && { ValueBase64: base64(value) }),
    });
    if ('ok' in run) return run;
    const verdict = parseJsonLines(run.stdout).at(-1);
    if (verdict) return elementResult(verdict, action);
    return failure(describeFailure('powershell.exe (uia-element.ps1)', run, POWERSHELL_HINT));
  }

  async focusWindow(request: FocusRequest): Promise<HostActionResult> {
    const checked = validateFocus(request);
    if (!checked.ok) return checked;
    const { title, pid, window } = checked.value;
    if (window && !WINDOW_ID.test(window.id)) return failure('Некорректный идентификатор окна');
    const answer = await this.#scripts.run('windows.ps1', {
      Action: 'focus',
      ...(title !== undefined && { TitleBase64: base64(title) }),
      ...(pid !== undefined && { ProcessId: pid }),
      ...(window && { Hwnd: window.id }),
    });
    if (!answer.ok) return answer;
    return focusResult(answer.last, 'Windows may have refused to switch the foreground');
  }
}

function capitalized(name: string): string {
  return name.charAt(0).toUpperCase() + name.slice(1);
}

function spawnHidden(program: string, words: readonly string[]) {
  return spawn(program, words, { windowsHide: true, stdio: ['pipe', 'pipe', 'ignore'] });
}
