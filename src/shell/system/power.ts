/** What the user's computer does with its power: it sleeps, wakes and is unlocked. */
import { Emitter } from '../../shared/emitter.ts';
import type { OsFamily, PowerEvent } from '../shell.ts';
import { CompanionProcess } from './companion-process.ts';
import type { DesktopBuses } from './desktop-buses.ts';
import type { MessageBus } from './message-bus.ts';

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
  if (os !== 'linux') return () => {};
  const hold = new CompanionProcess({
    program: 'systemd-inhibit',
    args: [
      '--what=idle:sleep',
      '--mode=block',
      `--who=${name}`,
      `--why=${name}`,
      'sleep',
      'infinity',
    ],
  });
  return () => void hold.stop();
}
