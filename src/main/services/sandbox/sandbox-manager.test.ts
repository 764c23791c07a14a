import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import type { Isolation, TaskNetwork } from '../../../domain/tasks/task-settings.ts';
import { defaultDriverFactories, platformDriverFactories } from './driver-factories.ts';
import { HostDriver } from './host-driver.ts';
import { type PreflightResult, SandboxError } from './sandbox-driver.ts';
import { SandboxManager, type SandboxManagerOptions } from './sandbox-manager.ts';

const ONLY_ROUTER: TaskNetwork = { mode: 'router-only', allowlist: [] };
const WITHOUT_WSL: PreflightResult = { ok: false, reason: 'wsl-missing', detail: 'no WSL' };

test('a task that wants the virtual machine falls back only when the user agrees', async () => {
  let allowed = false;
  const asked: unknown[] = [];
  const options = {
    os: 'win32' as const,
    async confirmFallback(...question: unknown[]) {
      asked.push(question);
      return allowed;
    },
  };
  const { sandbox, states } = managerOf(options, { preflight: { vm: WITHOUT_WSL } });
  const unsupported = { kind: 'unsupported', reason: 'wsl-missing' };

  await expect(sandbox.ensure('vm', [], ONLY_ROUTER, {})).rejects.toThrow(
    'sandbox-start-unconfirmed',
  );
  expect(sandbox.current()).toEqual({ ...unsupported, fallback: false });

  allowed = true;
  await sandbox.ensure('vm', [], ONLY_ROUTER, {});
  await sandbox.ensure('vm', [], ONLY_ROUTER, {});
  expect(asked).toEqual([
    ['no WSL', 'egress-advisory'],
    ['no WSL', 'egress-advisory'],
  ]);
  expect(states).toContainEqual({ ...unsupported, fallback: true, warning: 'egress-advisory' });
  expect(sandbox.current()).toMatchObject({ kind: 'ready' });
});

test('what the computer cannot have is known without a change or a question', async () => {
  const withProcess = managerOf({ os: 'win32' }, { preflight: { vm: WITHOUT_WSL } });
  await withProcess.sandbox.assertAvailable('vm');
  const preflight = { vm: WITHOUT_WSL, process: WITHOUT_WSL };
  const { sandbox, states, calls } = managerOf({ os: 'win32' }, { preflight });
  await expect(sandbox.assertAvailable('vm')).rejects.toThrow('no WSL');
  expect([...withProcess.states, ...withProcess.calls, ...states, ...calls]).toEqual([]);
});

test('who asks later learns how long the environment has run by then', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { sandbox } = managerOf({});
  await sandbox.ensure('process', [], ONLY_ROUTER, {});
  vi.setSystemTime(Date.now() + 120_000);
  expect(sandbox.current()).toMatchObject({ kind: 'ready', uptimeSec: 120 });
});

test('environments follow one another, and a running one only gets new folders', async () => {
  const { sandbox, calls } = managerOf({});
  const [first, second] = await Promise.all([
    sandbox.ensure('none', [{ path: '/one', mode: 'rw' }], ONLY_ROUTER, {}),
    sandbox.ensure('none', [{ path: '/two', mode: 'ro' }], ONLY_ROUTER, {}),
    sandbox.ensure('process', [], ONLY_ROUTER, {}),
    sandbox.stop(),
  ]);
  expect(second.driver).toBe(first.driver);
  expect(calls).toEqual([
    'none: prepare',
    'none: start /one',
    'none: start /two',
    'none: stop',
    'process: prepare',
    'process: start ',
    'process: stop',
  ]);
  expect(sandbox.current()).toEqual({ kind: 'idle' });
});

test.each<[string, Error, SandboxState]>([
  [
    'what the computer lacks',
    new SandboxError('firewall', 'blocked'),
    { kind: 'unsupported', reason: 'firewall', fallback: false },
  ],
  ['a crash', new Error('x'.repeat(400)), { kind: 'crashed', message: 'x'.repeat(300) }],
])('a start that fails shows %s and leaves no environment', async (_, failure, state) => {
  const start = () => {
    throw failure;
  };
  const { sandbox, calls } = managerOf({}, { start });
  await expect(sandbox.ensure('none', [], ONLY_ROUTER, {})).rejects.toBe(failure);
  expect(sandbox.current()).toEqual(state);
  expect(calls.at(-1)).toBe('none: stop');
  sandbox.reset();
  expect(sandbox.current()).toEqual({ kind: 'idle' });
});

test('an environment that did not stop has to, before anything else is done with it', async () => {
  let stuck = true;
  const stop = () => {
    if (stuck) throw new Error('process-stop-timeout');
  };
  const { sandbox, calls } = managerOf({}, { stop });
  await sandbox.ensure('none', [], ONLY_ROUTER, {});
  await expect(sandbox.stop()).rejects.toThrow('process-stop-timeout');
  sandbox.reset();
  await sandbox.recreate();
  expect(sandbox.current()).toEqual({ kind: 'crashed', message: 'process-stop-timeout' });
  expect(calls).not.toContain('none: recreate');

  stuck = false;
  calls.length = 0;
  await sandbox.ensure('none', [], ONLY_ROUTER, {});
  expect(calls).toEqual(['none: stop', 'none: prepare', 'none: start ']);
});

test('a virtual machine is led to the services once it runs: only then it has a network', async () => {
  const calls: string[] = [];
  const machine = new TestDriver('vm', {}, calls);
  const capabilities = { ...machine.capabilities, id: 'wsl' };
  const create = () => Object.assign(machine, { capabilities });
  const { sandbox } = managerOf({ factories: [{ level: 'vm', platform: ['linux'], create }] });
  const relay = {
    host: '127.0.0.1',
    port: 1,
    async gateway() {
      calls.push('gateway');
      return { host: '172.20.0.1', port: 2 };
    },
  };
  const { network } = await sandbox.ensure('vm', [], ONLY_ROUTER, { relay });
  expect(network.relay).toEqual({ host: '172.20.0.1', port: 2 });
  expect(calls).toEqual(['vm: prepare', 'gateway', 'vm: start ']);
});

test('levels that this version does not serve are refused with their reason', async () => {
  const folders = { userDataDir: temporaryFolder(), machineDir: temporaryFolder() };
  const options = { ...folders, toolDirs: [], ripgrepDir: null, log() {} };
  const machine = {
    ...options,
    distro: '',
    installDir: '',
    scripts: { helper: '', shells: '' },
    rootfs: () => Promise.reject(),
    imageVersion: async () => null,
  };
  const { sandbox } = managerOf({
    os: 'freebsd',
    factories: [...defaultDriverFactories(machine), ...platformDriverFactories(options)],
  });
  await expect(sandbox.ensure('vm', [], ONLY_ROUTER, {})).rejects.toThrow(
    'isolation-vm-requires-windows',
  );
  await expect(sandbox.ensure('process', [], ONLY_ROUTER, {})).rejects.toThrow(
    'isolation-level-unavailable',
  );
  const { vm, process } = await sandbox.availableLevels();
  expect([vm.reason, process.reason]).toEqual(['tool-missing', 'tool-missing']);
});

interface Faults {
  readonly preflight?: Partial<Record<Isolation, PreflightResult>>;
  readonly start?: () => void;
  readonly stop?: () => void;
}

/** Tells what is done with it, and fails as asked. */
class TestDriver extends HostDriver {
  readonly #level: Isolation;
  readonly #faults: Faults;
  readonly #calls: string[];

  constructor(level: Isolation, faults: Faults, calls: string[]) {
    super(temporaryFolder());
    this.#level = level;
    this.#faults = faults;
    this.#calls = calls;
  }

  override async preflight(): Promise<PreflightResult> {
    return this.#faults.preflight?.[this.#level] ?? super.preflight();
  }

  override async prepare(...args: Parameters<HostDriver['prepare']>): Promise<void> {
    this.#tell('prepare');
    await super.prepare(...args);
  }

  override async start(...args: Parameters<HostDriver['start']>): Promise<void> {
    this.#tell(`start ${args[0].map(mount => mount.hostPath)}`);
    this.#faults.start?.();
    await super.start(...args);
  }

  override async stop(): Promise<void> {
    this.#tell('stop');
    this.#faults.stop?.();
    await super.stop();
  }

  override async recreate(): Promise<void> {
    this.#tell('recreate');
    await super.recreate();
  }

  #tell(call: string): void {
    this.#calls.push(`${this.#level}: ${call}`);
  }
}

function managerOf(options: Partial<SandboxManagerOptions>, faults: Faults = {}) {
  const calls: string[] = [];
  const sandbox = new SandboxManager({
    os: 'linux',
    factories: (['vm', 'process', 'none'] as const).map(level => ({
      level,
      platform: ['linux', 'win32'],
      create: () => new TestDriver(level, faults, calls),
    })),
    confirmFallback: async () => false,
    limits: () => ({ cpu: 1, memoryMb: 1, diskGb: 1 }),
    routerOrigin: () => 'https://router.test',
    log() {},
    ...options,
  });
  const states: SandboxState[] = [];
  sandbox.subscribe(state => states.push(state));
  return { sandbox, calls, states };
}
