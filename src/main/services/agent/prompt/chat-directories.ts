import { mkdir } from 'node:fs/promises';
import { InFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { placeSkills, type SkillChoice } from './chat-skills.ts';
import { type EngineDirectory, engineDirectory } from './engine-directory.ts';
import { GUEST_FOLDER_COMMAND_TIMEOUT_MS } from './guest-files.ts';

/** Makes the folder of each chat ready, once in every environment. */
export class ChatDirectories {
  readonly #context: AgentContext;
  readonly #preparing = new WeakMap<RunningEnvironment, InFlight<string>>();

  constructor(context: AgentContext) {
    this.#context = context;
  }

  /** Without `create` it only tells the place. */
  async directoryOf(env: RunningEnvironment, chatId: string, create: boolean): Promise<string> {
    const ready = env.dirs.get(chatId);
    if (ready !== undefined) return ready;
    const place = engineDirectory(this.#context, env.driver, chatId);
    if (!create) return place.directory;
    return this.#preparingIn(env).run(chatId, async () => {
      await makeFolder(env.driver, place);
      await this.#placeSkills(env.driver, place, chatId);
      env.dirs.set(chatId, place.directory);
      return place.directory;
    });
  }

  #preparingIn(env: RunningEnvironment): InFlight<string> {
    const known = this.#preparing.get(env);
    if (known) return known;
    const preparing = new InFlight<string>();
    this.#preparing.set(env, preparing);
    return preparing;
  }

  /** A task that asks for certain skills doesn't begin without them. */
  async #placeSkills(driver: SandboxDriver, place: EngineDirectory, chatId: string): Promise<void> {
    const choice: SkillChoice = this.#context.chat(chatId)?.settings.tools ?? {};
    try {
      await placeSkills(this.#context, driver, place, choice);
    } catch (error) {
      if (choice.skills?.length || choice.skillVersions) throw error;
      this.#context.options.log(`skills for ${chatId}: ${messageOf(error)}`);
    }
  }
}

async function makeFolder(
  driver: SandboxDriver,
  { directory, host }: EngineDirectory,
): Promise<void> {
  if (host !== null) {
    await mkdir(host, { recursive: true });
    return;
  }
  const { code, stdout, stderr } = await driver.exec({
    command: ['mkdir', '-p', '--', directory],
    timeoutMs: GUEST_FOLDER_COMMAND_TIMEOUT_MS,
  });
  if (code !== 0) throw new Error(`work folder ${directory}: ${(stderr || stdout).trim()}`);
}
