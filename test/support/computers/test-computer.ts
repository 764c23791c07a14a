/** One of the user's computers: the whole main process on a profile of its own, signed in. */
import { resolve } from 'node:path';
import { expect, onTestFinished } from 'vitest';
import type {
  RemoteControlEvent,
  RemoteControlState,
} from '../../../src/domain/computers/remote-control.ts';
import type { PortAnswerOf, PortArgumentsOf } from '../../../src/domain/ports/port-contract.ts';
import type { StreamEvent } from '../../../src/domain/ports/port-events.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../src/domain/tasks/task-settings.ts';
import type { Core } from '../../../src/main/core/core.ts';
import { createCore } from '../../../src/main/core/create-core.ts';
import type { ShellPlatform } from '../../../src/main/core/shell-platform.ts';
import type { PortFamilyName, PortMethodOf } from '../../../src/shared/ports-api.ts';
import type { StandInRouter } from '../../../stand-ins/router/start.ts';
import { testPlatform } from '../test-platform.ts';

const APP_ROOT = resolve(import.meta.dirname, '../../..');

export class TestComputer {
  readonly events: StreamEvent[] = [];
  readonly folder: string;
  readonly #platform: ShellPlatform;
  #core: Core | undefined;

  constructor(router: StandInRouter, changes: Partial<ShellPlatform>) {
    const { platform, folder } = testPlatform({
      appPath: APP_ROOT,
      resourcesPath: APP_ROOT,
      emit: event => this.events.push(event),
      openExternal: async url => {
        if (url.includes('#authorize')) await router.authorize(url);
      },
      ...changes,
    });
    this.folder = folder;
    this.#platform = platform;
  }

  get core(): Core {
    if (!this.#core) throw new Error('this computer is off');
    return this.#core;
  }

  /** What remote control has told the windows, the latest last. */
  get told(): readonly RemoteControlEvent[] {
    return this.events.flatMap(event => (event.port === 'remoteControl' ? [event.event] : []));
  }

  async start(): Promise<void> {
    this.#core = await createCore(this.#platform);
  }

  async stop(): Promise<void> {
    const core = this.#core;
    this.#core = undefined;
    await core?.shutdown();
  }

  /** As one of its windows would. */
  async call<Family extends PortFamilyName, Method extends PortMethodOf<Family>>(
    method: `${Family}.${Method}`,
    ...args: PortArgumentsOf<Family, Method>
  ): Promise<PortAnswerOf<Family, Method>> {
    // The contract says what each method answers.
    return (await this.core.dispatch(method, args)) as PortAnswerOf<Family, Method>;
  }

  state(): Promise<RemoteControlState> {
    return this.call('remoteControl.state');
  }

  async deviceId(): Promise<string> {
    await expect.poll(async () => (await this.state()).connected).toBe(true);
    return (await this.state()).device?.id ?? '';
  }
}

export async function startTestComputer(
  router: StandInRouter,
  changes: Partial<ShellPlatform> = {},
): Promise<TestComputer> {
  const computer = new TestComputer(router, changes);
  onTestFinished(() => computer.stop());
  await computer.start();
  await computer.call('auth.signIn', router.url);
  return computer;
}

/** Two of one account that see each other. The first may drive the other, which has one task. */
export async function startTwoComputers(router: StandInRouter) {
  const [here, there] = await Promise.all([startTestComputer(router), startTestComputer(router)]);
  await there.call('remoteControl.enable');
  const [hereId, thereId] = await Promise.all([here.deviceId(), there.deviceId()]);
  await expect
    .poll(async () => (await here.state()).devices.find(({ id }) => id === thereId))
    .toMatchObject({ hosting: true, presence: 'online' });
  await there.call('sandbox.confirmHostAccess');
  const { id: chatId } = await there.call('agent.createChat', DEFAULT_TASK_SETTINGS);
  return { here, hereId, there, thereId, chatId };
}
