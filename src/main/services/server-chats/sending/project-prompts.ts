/**
 * Messages for projects of servers that are connected directly. One turn at a time works in a project,
 * so a message waits here until the server lends the project to it.
 */
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { serverModelFor } from '../../../../domain/servers/server-tasks.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import {
  type ProjectLease,
  type ServerPromptPart,
  unsentPrompt,
  type WaitingPrompt,
  waitingPromptSchema,
} from '../journal-records.ts';
import type { EngineModelName } from '../prompt/prompt-options.ts';
import { giveToEngine, newDelivery, newMessageId } from './give-to-engine.ts';
import type { SendingServices } from './sending-services.ts';

const WAITING_PROMPTS_MAX = 32;
const WAITING_PROMPTS_MAX_BYTES = 64 * 1024 * 1024;

const REJECTED = 'remote-prompt-rejected';
const MODEL_UNAVAILABLE = 'remote-model-unavailable';
/** No later attempt would go better. */
const FINAL_PROMPT_REFUSALS: readonly string[] = [
  MODEL_UNAVAILABLE,
  REJECTED,
  'remote-connector-unavailable',
  'remote-connector-namespace-conflict',
  'remote-connector-config-overridden',
  'remote-browser-unavailable',
  'remote-skills-unavailable',
  'remote-system-instructions-too-large',
  'subagent-mentions-disabled',
];
/** Another turn works in the project. */
const BUSY: readonly string[] = ['busy', 'project-busy', 'project-server-busy'];

export class ProjectPrompts {
  readonly #services: SendingServices;
  readonly #draining = new Set<string>();
  /** Why a chat's message still waits, as it was last logged. */
  readonly #deferredReason = new Map<string, string>();

  constructor(services: SendingServices) {
    this.#services = services;
  }

  /** Whether a message of the chat still waits. */
  isWaiting(chatId: string): boolean {
    const waiting = this.#services.state.waitingPrompts.get(chatId);
    return waiting !== undefined && waiting.failed === undefined;
  }

  assertSlot(chatId: string): void {
    if (this.isWaiting(chatId)) throw new VerdalError('remote-project-prompt-already-queued');
    if (this.#ofOthers(chatId).length >= WAITING_PROMPTS_MAX) {
      throw new VerdalError('remote-project-queue-limit');
    }
  }

  /** From here on the message is kept: only a refusal for good is still a failure of the caller. */
  async queue(
    chatId: string,
    parts: readonly ServerPromptPart[],
    title: string | null,
    epoch: number,
  ): Promise<void> {
    const { state, authority, closed, patch, log } = this.#services;
    this.assertSlot(chatId);
    const bytes = Buffer.byteLength(JSON.stringify([this.#ofOthers(chatId), parts]));
    if (bytes > WAITING_PROMPTS_MAX_BYTES) throw new VerdalError('remote-project-queue-limit');
    // One that couldn't be read back would be lost with the next start.
    const prompt = waitingPromptSchema.parse({
      messageId: newMessageId(),
      parts,
      createdAt: Date.now(),
    });
    state.waitingPrompts.set(chatId, prompt);
    state.save();
    patch(chatId, { status: 'running', ...(title !== null && { title }) });
    try {
      await this.#dispatch(chatId, epoch);
    } catch (error) {
      const code = codeOf(error);
      if (FINAL_PROMPT_REFUSALS.includes(code)) {
        state.waitingPrompts.delete(chatId);
        state.save();
        patch(chatId, { status: 'error' });
        throw error;
      }
      log(`remote: first dispatch of ${chatId} deferred: ${code}`);
    }
    // A stop takes back what has not gone out: the caller has the words.
    const isStopped = !closed() && authority.epoch(chatId) !== epoch;
    if (!isStopped || state.waitingPrompts.get(chatId) !== prompt) return;
    state.waitingPrompts.delete(chatId);
    state.save();
    throw new VerdalError('remote-operation-cancelled');
  }

  /** Tries all messages that wait once more. */
  drain(): void {
    if (!this.#services.projectFiles) return;
    for (const chatId of this.#services.state.waitingPrompts.keys()) {
      if (this.isWaiting(chatId) && !this.#draining.has(chatId)) void this.#drainChat(chatId);
    }
  }

  async #drainChat(chatId: string): Promise<void> {
    const { authority, ordered, log } = this.#services;
    this.#draining.add(chatId);
    try {
      await ordered(chatId, () => this.#dispatchLater(chatId, authority.epoch(chatId)));
      this.#deferredReason.delete(chatId);
    } catch (error) {
      const reason = codeOf(error);
      if (this.#deferredReason.get(chatId) !== reason) {
        this.#deferredReason.set(chatId, reason);
        log(`remote: dispatch of ${chatId} deferred: ${reason}`);
      }
    } finally {
      this.#draining.delete(chatId);
    }
  }

  /** A refusal for good stays in the chat with the message. */
  async #dispatchLater(chatId: string, epoch: number): Promise<void> {
    const { state, patch, queueRefresh } = this.#services;
    try {
      await this.#dispatch(chatId, epoch);
    } catch (error) {
      const code = codeOf(error);
      if (!FINAL_PROMPT_REFUSALS.includes(code)) throw error;
      const waiting = state.waitingPrompts.get(chatId);
      if (waiting && waiting.failed === undefined) {
        state.waitingPrompts.set(chatId, unsentPrompt(waiting, code));
        state.save();
      }
      patch(chatId, { status: 'error' });
      queueRefresh(chatId);
    }
  }

  /** Does nothing while the message has to wait. */
  async #dispatch(chatId: string, epoch: number): Promise<void> {
    const { state, authority, projectFiles, prompts, connections } = this.#services;
    const waiting = state.waitingPrompts.get(chatId);
    if (!waiting || !this.isWaiting(chatId) || !projectFiles || state.delivery.has(chatId)) return;
    const context = await authority.context(chatId);
    const { chat, binding } = context;
    const { connectionId, directory, sessionId, environmentId } = binding;
    if (!isListed(chat) || environmentId !== null) return;
    const [options, models] = await Promise.all([
      prompts.options(chatId),
      connections.models(connectionId, directory),
    ]);
    const model = serverModelFor(models, prompts.selectedModelId(chat.settings));
    if (!model) throw new VerdalError(MODEL_UNAVAILABLE);
    authority.assertEpoch(chatId, epoch);
    const { messageId } = waiting;
    const lease = await projectFiles
      .acquire(connectionId, { directory, ownerId: messageId, sessionId, messageId })
      .catch((error: unknown) => {
        if (BUSY.includes(codeOf(error))) return null;
        throw error;
      });
    if (!lease) return;
    if (!this.#isWanted(chatId, waiting, epoch)) {
      await projectFiles.release(connectionId, lease, true);
      return;
    }
    state.projectLeases.set(chatId, lease);
    const named = { providerID: model.providerId, modelID: model.modelId };
    await this.#give(context, waiting, lease, named, options);
  }

  #isWanted(chatId: string, waiting: WaitingPrompt, epoch: number): boolean {
    const { state, authority, closed } = this.#services;
    return (
      !closed() &&
      authority.epoch(chatId) === epoch &&
      state.waitingPrompts.get(chatId)?.messageId === waiting.messageId
    );
  }

  async #give(
    context: ServerChatContext,
    waiting: WaitingPrompt,
    lease: ProjectLease,
    model: EngineModelName,
    options: Parameters<typeof giveToEngine>[1]['options'],
  ): Promise<void> {
    const { state, projectFiles, patch, watch, queueRefresh } = this.#services;
    const { chatId, connectionId } = context.binding;
    const { messageId, parts } = waiting;
    state.delivery.set(chatId, newDelivery(messageId, parts));
    state.waitingPrompts.delete(chatId);
    state.save();
    const outcome = await giveToEngine(context, { messageId, parts, model, options });
    const delivery = state.delivery.get(chatId);
    const isSame = delivery?.messageId === messageId;
    if (outcome === 'refused') {
      // The server ends the lease of a turn that never began, should this not reach it.
      await projectFiles?.release(connectionId, lease, true).catch(() => {});
      // A stop may have taken the message back meanwhile.
      if (!isSame) return;
      state.projectLeases.delete(chatId);
      state.delivery.delete(chatId);
      state.waitingPrompts.set(chatId, unsentPrompt(waiting, REJECTED));
      state.save();
      patch(chatId, { status: 'error' });
      throw new VerdalError(REJECTED);
    }
    if (isSame) state.delivery.set(chatId, { ...delivery, state: outcome });
    state.save();
    if (outcome === 'accepted') patch(chatId, { revertedFrom: null });
    watch(chatId);
    queueRefresh(chatId);
  }

  /** Those that still wait. */
  #ofOthers(chatId: string): readonly WaitingPrompt[] {
    return [...this.#services.state.waitingPrompts]
      .filter(([owner]) => owner !== chatId && this.isWaiting(owner))
      .map(([, waiting]) => waiting);
  }
}

function codeOf(error: unknown): string {
  return portErrorCode(error) ?? messageOf(error);
}
