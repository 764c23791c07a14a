/** Turns a message of the user's into exactly one turn of the chat's session on its server. */
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatStatus, MessageRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { titleForFirstMessage } from '../../../../domain/chats/chat-titles.ts';
import { sendableMessage } from '../../../../domain/chats/message-limits.ts';
import { portErrorCode, VerdalError } from '../../../../domain/ports/port-errors.ts';
import { serverModelFor } from '../../../../domain/servers/server-tasks.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { PromptAttachment } from '../../agent/prompt/prompt-parts.ts';
import type { ServerChatContext } from '../agent-authority.ts';
import type { RemoteBinding, ServerPromptPart } from '../journal-records.ts';
import type { EngineModelName } from '../prompt/prompt-options.ts';
import { uploadParts } from './attachment-upload.ts';
import { dropOpenSummary } from './drop-open-summary.ts';
import { giveToEngine, newDelivery, newMessageId } from './give-to-engine.ts';
import { ProjectPrompts } from './project-prompts.ts';
import type { SendingServices } from './sending-services.ts';

/** For a message whose answer was lost. */
const LOOKS_MAX = 20;
const LOOK_AGAIN_MS = 250;
const INTERRUPTED = 'remote-session-interrupted';
/** Of the transport, which can't tell whether the server has acted. */
const NO_ANSWER: readonly string[] = ['remote-connection-failed', 'remote-response-interrupted'];

interface Message {
  readonly chatId: string;
  readonly text: string;
  readonly attachments: readonly PromptAttachment[];
  /** A stop of the chat since then cancels the sending. */
  readonly epoch: number;
  /** When it began, among the operations that pause the chat's outbox or let it go on. */
  readonly order: number;
}

export class RemoteAgentSending {
  readonly #services: SendingServices;
  readonly #projects: ProjectPrompts;

  constructor(services: SendingServices) {
    this.#services = services;
    this.#projects = new ProjectPrompts(services);
  }

  async send(
    chatId: string,
    text: string,
    attachments: readonly PromptAttachment[],
  ): Promise<void> {
    const { authority, outbox, ordered, words } = this.#services;
    if (!sendableMessage(text, attachments.length)) {
      throw new VerdalError('invalid-remote-message');
    }
    const epoch = authority.epoch(chatId);
    const order = outbox.reserveControl(chatId);
    const message = { chatId, text, attachments, epoch, order };
    await words.keep(chatId, text, () => ordered(chatId, () => this.#send(message)));
  }

  /** Called from time to time: projects become free, and servers come back. */
  drainWaiting(): void {
    this.#projects.drain();
  }

  promptWaiting(chatId: string): boolean {
    return this.#projects.isWaiting(chatId);
  }

  async #send(message: Message): Promise<void> {
    const { authority, lifecycle, messages } = this.#services;
    const { chatId, text, epoch } = message;
    if (!isListed(authority.chat(chatId))) throw new VerdalError('remote-chat-not-active');
    await lifecycle.resumeEnvironment(chatId);
    authority.assertEpoch(chatId, epoch);
    const context = await authority.context(chatId);
    const history = await messages(chatId);
    authority.assertEpoch(chatId, epoch);
    await this.#recoverCrashedTurn(context.binding, epoch, history);
    await dropOpenSummary(this.#services, chatId);
    authority.assertEpoch(chatId, epoch);
    const title = titleForFirstMessage(authority.chat(chatId), text);
    if (title !== null) await this.#publishTitle(chatId, title);
    authority.assertEpoch(chatId, epoch);
    if (context.binding.environmentId !== null) await this.#sendToOutbox(message, title);
    else await this.#sendDirectly(context, message, title);
  }

  async #publishTitle(chatId: string, title: string): Promise<void> {
    const { rename, log } = this.#services;
    try {
      await rename(chatId, title);
    } catch (error) {
      log(`remote: title of ${chatId} not published: ${messageOf(error)}`);
    }
  }

  /** The server gives it to the agent, also when this computer is gone. */
  async #sendToOutbox(message: Message, title: string | null): Promise<void> {
    const { authority, prompts, outbox, patch, watch, log } = this.#services;
    const { chatId, text, attachments, epoch, order } = message;
    const options = await prompts.managed(chatId, text);
    authority.assertEpoch(chatId, epoch);
    const modelId = prompts.selectedModelId(authority.chat(chatId).settings);
    await outbox.enqueue(chatId, text, attachments, modelId, options);
    // The server has the message now: as a failure it would be sent a second time.
    watch(chatId);
    const isStopped = () => authority.epoch(chatId) !== epoch;
    if (isStopped()) return;
    try {
      await outbox.pause(chatId, false, order);
    } catch (error) {
      log(`remote: outbox of ${chatId} not resumed: ${messageOf(error)}`);
      // It waits in the queue until the user lets that go on.
      if (!NO_ANSWER.includes(portErrorCode(error) ?? '')) return;
    }
    if (isStopped()) return;
    patch(chatId, { status: 'running', revertedFrom: null, ...(title !== null && { title }) });
  }

  async #sendDirectly(
    context: ServerChatContext,
    message: Message,
    title: string | null,
  ): Promise<void> {
    const { state, authority, connections, prompts, projectFiles } = this.#services;
    const { chatId, text, attachments, epoch } = message;
    const { binding } = context;
    if (state.delivery.has(chatId)) throw new VerdalError('remote-previous-delivery-unresolved');
    if (projectFiles) this.#projects.assertSlot(chatId);
    const { status: before, settings } = authority.chat(chatId);
    const models = await connections.models(binding.connectionId, binding.directory);
    const model = serverModelFor(models, prompts.selectedModelId(settings));
    if (!model) throw new VerdalError('remote-model-unavailable');
    const mentions = await prompts.mentionParts(chatId, text, models);
    authority.assertEpoch(chatId, epoch);
    const files = await uploadParts(this.#services, binding, attachments, model, epoch);
    const parts: readonly ServerPromptPart[] = [
      { type: 'text', text },
      ...mentions,
      ...files.images.map(({ mime, filename = '', url }) => ({
        type: 'file' as const,
        mime,
        filename,
        url,
      })),
      ...(files.note
        ? [{ type: 'text' as const, text: files.note.text, synthetic: true as const }]
        : []),
    ];
    try {
      if (projectFiles) await this.#projects.queue(chatId, parts, title, epoch);
      else {
        const named = { providerID: model.providerId, modelID: model.modelId };
        await this.#promptSession(context, parts, named, title, epoch);
      }
    } catch (error) {
      if (attachments.length > 0) this.#endUpload(message, before);
      throw error;
    }
    this.#services.watch(chatId);
    this.#services.queueRefresh(chatId);
  }

  /** The upload had shown the chat at work. */
  #endUpload({ chatId, epoch }: Message, before: ChatStatus): void {
    const { state, authority, patch } = this.#services;
    const isUntouched =
      authority.chat(chatId).status === 'running' &&
      authority.epoch(chatId) === epoch &&
      !state.delivery.has(chatId) &&
      !state.waitingPrompts.has(chatId);
    if (isUntouched) patch(chatId, { status: before });
  }

  /** To a session that nobody else can be working in. */
  async #promptSession(
    context: ServerChatContext,
    parts: readonly ServerPromptPart[],
    model: EngineModelName,
    title: string | null,
    epoch: number,
  ): Promise<void> {
    const { state, authority, prompts, messages, patch } = this.#services;
    const { chatId } = context.binding;
    const options = await prompts.options(chatId);
    authority.assertEpoch(chatId, epoch);
    authority.assertCurrent(context.binding);
    const messageId = newMessageId();
    state.delivery.set(chatId, newDelivery(messageId, parts));
    state.save();
    patch(chatId, { status: 'running', ...(title !== null && { title }) });
    const outcome = await giveToEngine(context, { messageId, parts, model, options });
    const delivery = state.delivery.get(chatId);
    if (delivery?.messageId === messageId) {
      const isAccepted = outcome === 'accepted';
      state.delivery.set(chatId, { ...delivery, state: isAccepted ? 'accepted' : 'unknown' });
      state.save();
    }
    if (outcome !== 'accepted') {
      // The history shows whether the engine has got it, but not before the engine has begun with it.
      const looks = outcome === 'unknown' ? LOOKS_MAX : 1;
      const isUnknown = () => state.delivery.get(chatId)?.state === 'unknown';
      for (let look = 0; look < looks && isUnknown(); look += 1) {
        if (look > 0) await pause(LOOK_AGAIN_MS);
        await messages(chatId).catch(() => {});
      }
      if (isUnknown()) throw new VerdalError('remote-prompt-outcome-unknown');
    }
    patch(chatId, { revertedFrom: null });
  }

  /** A turn that died with its engine still holds the project. */
  async #recoverCrashedTurn(
    { chatId, connectionId, directory, sessionId, environmentId }: RemoteBinding,
    epoch: number,
    history: readonly MessageRecord[],
  ): Promise<void> {
    const { projectFiles, authority, state } = this.#services;
    const last = history.at(-1);
    const asked = history.findLast(({ role }) => role === 'user');
    const isCrashed = last?.role === 'assistant' && last.error === INTERRUPTED;
    if (!projectFiles || environmentId !== null || !isCrashed || !asked) return;
    const { owner } = await projectFiles.status(connectionId, directory);
    authority.assertEpoch(chatId, epoch);
    if (owner?.sessionId !== sessionId || owner.messageId !== asked.id) return;
    await projectFiles.release(connectionId, owner, true);
    authority.assertEpoch(chatId, epoch);
    state.projectLeases.delete(chatId);
    state.save();
  }
}
