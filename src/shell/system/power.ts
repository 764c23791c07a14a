/** What the user's computer does with its power: it sleeps, wakes and is unlocked. */
import { spawn } from 'node:child_process';
import { Emitter } from '../../shared/emitter.ts';
import type { OsFamily, PowerEvent } from '../shell.ts';
import { CompanionProcess } from './companion-process.ts';
import type { DesktopBuses } from './desktop-buses.ts';
import type { MessageBus } from './message-bus.ts';
import type { NativeSystem } from './native/native-script.ts';
import { type ProgramCall, windowsScript } from './run-program.ts';

const LOGIN_SERVICE = 'org.freedesktop.login1';
const LOOK_EVERY_MS = 10_000;
/** A timer that comes later than this has slept with the computer. */
const SLEPT_MS = 30_000;

export class Power {
  readonly #os: OsFamily;
  readonly #buses: DesktopBuses;
  readonly #events = new Emitter<PowerEvent>();
  #stop: (() => void) | undefined;

  constructor(os: OsFamily, buses: DesktopBuses) {
    this.#os = os;
    this.#buses = buses;
  }

  on(event: PowerEvent, listener: () => void): () => void {
    this.#stop ??= this.#os === 'linux' ? this.#followSystem() : this.#followClock();
    return this.#events.subscribe(happened => {
      if (happened === event) listener();
    });
  }

  close(): void {
    this.#stop?.();
    this.#events.clear();
  }

  /** A machine without the service sleeps and wakes unheard. */
  #followSystem(): () => void {
    this.#buses.system().then(
      bus => this.#listen(bus),
      () => {},
    );
    return () => {};
  }

  #listen(bus: MessageBus): void {
    const sender = LOGIN_SERVICE;
    const manager = { sender, interface: `${LOGIN_SERVICE}.Manager`, member: 'PrepareForSleep' };
    bus.onSignal(manager, asleep => this.#events.emit(asleep ? 'suspend' : 'resume'));
    const session = { sender, interface: `${LOGIN_SERVICE}.Session`, member: 'Unlock' };
    bus.onSignal(session, () => this.#events.emit('unlock-screen'));
  }

  /** Where the system tells programs without a window nothing, a clock that jumps tells of sleep. */
  #followClock(): () => void {
    let last = Date.now();
    const timer = setInterval(() => {
      const now = Date.now();
      if (now - last > SLEPT_MS) this.#events.emit('resume');
      last = now;
    }, LOOK_EVERY_MS).unref();
    return () => clearInterval(timer);
  }
}

/** Keeps the computer from falling asleep until the given function is called, or this process ends. */
export function blockSuspension(os: OsFamily, name: string): () => void {
  if (os === 'linux') {
    const reason = [`--who=${name}`, `--why=${name}`];
    const args = ['--what=idle:sleep', '--mode=block', ...reason, 'sleep', 'infinity'];
    const hold = new CompanionProcess({ program: 'systemd-inhibit', args });
    return () => void hold.stop();
  }
  const { program, args } = stayAwakeCall(os, process.pid);
  const hold = spawn(program, args, { stdio: ['pipe', 'ignore', 'ignore'] });
  // Without the program the computer sleeps as it always does.
  hold.on('error', () => {});
  return () => void hold.kill();
}

/** Both end with us: one watches our process, the other its input. */
function stayAwakeCall(os: NativeSystem, pid: number): ProgramCall {
  if (os === 'darwin') return { program: '/usr/bin/caffeinate', args: ['-i', '-w', String(pid)] };
  return windowsScript(
    `Add-Type -Name Power -Namespace Shell -MemberDefinition @'
[DllImport("kernel32.dll")] public static extern uint SetThreadExecutionState(uint state);
'@
[void][Shell.Power]::SetThreadExecutionState([uint32]2147483649)
[void][Console]::In.ReadToEnd()`,
    {},
  );
}
