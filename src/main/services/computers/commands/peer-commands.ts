/**
 * Whatever this computer's windows want of another one passes here: the computer must be one that may
 * be driven now, and what widens its agent's rights this computer's user confirms first.
 */
import type {
  FoundPeerFile,
  PeerAttachment,
  PeerFileContent,
  PeerFileDiff,
  PeerFolderPage,
  PeerRevertPreview,
  PeerTaskChanges,
  PortAttachment,
  PortFile,
} from '../../../../domain/computers/peer-files.ts';
import { isPeerPortMethod } from '../../../../domain/computers/peer-ports.ts';
import type { PeerSessionInfo } from '../../../../domain/computers/peer-session-info.ts';
import type {
  PeerDecision,
  PeerFeed,
  PeerOutcome,
  PeerView,
} from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { equal } from '../../../../shared/unknown-values.ts';
import type { RemoteControlController } from '../controller/remote-control-controller.ts';

export type PeerConfirmation =
  /** The task's agent will be allowed something else. */
  | {
      readonly kind: 'session-settings';
      readonly computer: string;
      readonly settings: TaskSettings;
    }
  /** An action outside the other computer's sandbox. */
  | { readonly kind: 'desktop-action'; readonly computer: string; readonly summary: string };

export interface PeerCommandsOptions {
  readonly controller: RemoteControlController;
  /**
   * Fails for a device that can't be driven now. Gives a check that fails once that has changed, for
   * after each wait.
   */
  readonly authorize: (deviceId: string) => () => void;
  readonly deviceName: (deviceId: string) => string;
  /** Asks this computer's user. */
  readonly confirm: (request: PeerConfirmation) => Promise<boolean>;
  /** The user sits at a browser: for what leaves a sandbox the other computer wants a code. */
  readonly isWeb: boolean;
}

export class RemoteControlPeerCommands {
  readonly #options: PeerCommandsOptions;

  constructor(options: PeerCommandsOptions) {
    this.#options = options;
  }

  async open(deviceId: string, chatId: string | null): Promise<PeerView> {
    return this.#peer(deviceId).views.open(deviceId, chatId);
  }

  async messages(deviceId: string, chatId: string): Promise<PeerFeed> {
    return this.#peer(deviceId).feeds.read(deviceId, chatId);
  }

  async sessionInfo(
    deviceId: string,
    chatId: string,
    refreshCatalog = false,
  ): Promise<PeerSessionInfo> {
    return this.#peer(deviceId).sessionInfo(deviceId, chatId, refreshCatalog);
  }

  async findFiles(
    deviceId: string,
    chatId: string,
    root: string,
    query: string,
  ): Promise<readonly FoundPeerFile[]> {
    return this.#peer(deviceId).files.find(deviceId, chatId, root, query);
  }

  async attachPath(
    deviceId: string,
    chatId: string,
    path: string,
  ): Promise<readonly PeerAttachment[]> {
    return this.#peer(deviceId).files.attach(deviceId, chatId, path);
  }

  async readFile(deviceId: string, chatId: string, path: string): Promise<PeerFileContent> {
    return this.#peer(deviceId).files.read(deviceId, chatId, path);
  }

  async taskChanges(deviceId: string, chatId: string): Promise<PeerTaskChanges> {
    return this.#peer(deviceId).files.taskChanges(deviceId, chatId);
  }

  async taskDiff(
    deviceId: string,
    chatId: string,
    folder: string,
    file: string,
  ): Promise<PeerFileDiff> {
    return this.#peer(deviceId).files.taskDiff(deviceId, chatId, folder, file);
  }

  async browseFolders(
    deviceId: string,
    chatId: string,
    path: string | null,
  ): Promise<PeerFolderPage> {
    return this.#peer(deviceId).files.browseFolders(deviceId, chatId, path);
  }

  async browseComputer(
    deviceId: string,
    path: string | null,
    files: boolean,
  ): Promise<PeerFolderPage> {
    return this.#peer(deviceId).files.browseComputer(deviceId, path, files);
  }

  /** Gives the id that the file has there. */
  async upload(deviceId: string, chatId: string, name: string, bytes: Uint8Array): Promise<string> {
    return this.#peer(deviceId).files.upload(deviceId, chatId, name, bytes);
  }

  async compact(deviceId: string, chatId: string): Promise<PeerOutcome> {
    return this.#peer(deviceId).changes.compact(deviceId, chatId);
  }

  /** `expected`: the settings that the user saw and changed. */
  async configure(
    deviceId: string,
    chatId: string,
    settings: TaskSettings,
    expected?: TaskSettings | null,
  ): Promise<PeerOutcome> {
    const { controller, authorize, deviceName, confirm } = this.#options;
    const assertCurrent = authorize(deviceId);
    const { settings: current } = await controller.sessionInfo(deviceId, chatId, false);
    assertCurrent();
    if (expected && !equal(expected, current)) {
      throw new RemoteError('remote-control-settings-stale');
    }
    if (!equal(accessOf(current), accessOf(settings))) {
      const computer = deviceName(deviceId);
      await declinedUnless(confirm({ kind: 'session-settings', computer, settings }));
    }
    assertCurrent();
    return controller.changes.configure(deviceId, chatId, settings, current);
  }

  async send(
    deviceId: string,
    chatId: string,
    text: string,
    attachments: readonly string[] = [],
    now = false,
  ): Promise<PeerOutcome> {
    return this.#peer(deviceId).changes.send(deviceId, chatId, text, attachments, now);
  }

  async createChat(
    deviceId: string,
    likeChatId: string,
    text: string,
    attachments: readonly string[] = [],
  ): Promise<PeerOutcome> {
    const { changes, views } = this.#peer(deviceId);
    const outcome = await changes.createChat(deviceId, likeChatId, text, attachments);
    if (outcome.state === 'done') views.refresh(deviceId);
    return outcome;
  }

  async stop(deviceId: string, chatId: string): Promise<PeerOutcome> {
    return this.#peer(deviceId).changes.stop(deviceId, chatId);
  }

  async revertPreview(
    deviceId: string,
    chatId: string,
    messageId: string,
  ): Promise<PeerRevertPreview> {
    return this.#peer(deviceId).files.revertPreview(deviceId, chatId, messageId);
  }

  async revert(deviceId: string, chatId: string, messageId: string): Promise<PeerOutcome> {
    const { changes, views } = this.#peer(deviceId);
    const outcome = await changes.revert(deviceId, chatId, messageId);
    if (outcome.state === 'done') void views.open(deviceId, chatId);
    return outcome;
  }

  async unrevert(deviceId: string, chatId: string): Promise<PeerOutcome> {
    const { changes, views } = this.#peer(deviceId);
    const outcome = await changes.unrevert(deviceId, chatId);
    if (outcome.state === 'done') void views.open(deviceId, chatId);
    return outcome;
  }

  async fork(deviceId: string, chatId: string, messageId: string | null): Promise<PeerOutcome> {
    const { changes, views } = this.#peer(deviceId);
    const outcome = await changes.fork(deviceId, chatId, messageId);
    if (outcome.state === 'done') views.refresh(deviceId);
    return outcome;
  }

  async answerQuestion(
    deviceId: string,
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
  ): Promise<PeerOutcome> {
    return this.#peer(deviceId).changes.answerQuestion(deviceId, chatId, partId, answers);
  }

  async answerPermission(
    deviceId: string,
    chatId: string,
    partId: string,
    decision: 'once' | 'reject',
    code?: string | null,
  ): Promise<PeerOutcome> {
    const { controller, authorize, deviceName, confirm, isWeb } = this.#options;
    const assertCurrent = authorize(deviceId);
    let sentCode: string | undefined;
    if (decision === 'once') {
      const asked = await this.#openDecision(deviceId, chatId, partId);
      assertCurrent();
      if (!asked) throw new RemoteError('decision-already-answered');
      if (asked.outsideSandbox && isWeb) {
        sentCode = this.#neededCode(deviceId, code);
      } else if (asked.outsideSandbox) {
        const { summary } = asked;
        const computer = deviceName(deviceId);
        await declinedUnless(confirm({ kind: 'desktop-action', computer, summary }));
      }
    }
    assertCurrent();
    return controller.changes.answerPermission(deviceId, chatId, partId, decision, sentCode);
  }

  outcomes(): readonly PeerOutcome[] {
    return this.#options.controller.outcomes.list();
  }

  /** `code`: of the other computer's authenticator. */
  async portCall(
    deviceId: string,
    method: string,
    values: readonly unknown[],
    code?: string | null,
  ): Promise<unknown> {
    const { portCalls } = this.#peer(deviceId);
    if (!isPeerPortMethod(method)) throw new RemoteError('remote-control-method-unavailable');
    // From a browser the other computer itself asks for a code.
    if (method === 'agent.answerPermission' && !this.#options.isWeb) {
      return this.#answerByPort(deviceId, values);
    }
    return portCalls.call(deviceId, method, values, code ?? undefined);
  }

  async portEvents(deviceId: string, on: boolean, follower = 'window'): Promise<void> {
    if (on) await this.#peer(deviceId).portLinks.follow(deviceId, follower);
    else this.#options.controller.portLinks.unfollow(deviceId, follower);
  }

  /** The window, or whoever else followed other computers, is gone. */
  dropFollower(follower: string): void {
    this.#options.controller.portLinks.dropFollower(follower);
  }

  async portFile(deviceId: string, url: string): Promise<PortFile> {
    return this.#peer(deviceId).files.portFile(deviceId, url);
  }

  async portUpload(deviceId: string, name: string, bytes: Uint8Array): Promise<PortAttachment> {
    return this.#peer(deviceId).files.portUpload(deviceId, name, bytes);
  }

  #peer(deviceId: string): RemoteControlController {
    this.#options.authorize(deviceId);
    return this.#options.controller;
  }

  #neededCode(deviceId: string, code: string | null | undefined): string {
    const view = this.#options.controller.view(deviceId);
    if (!view?.desktopActions || !view.approvalCode) {
      throw new RemoteError('remote-control-web-restricted');
    }
    if (!code) throw new RemoteError('remote-control-code-required');
    return code;
  }

  async #openDecision(
    deviceId: string,
    chatId: string,
    partId: string,
  ): Promise<PeerDecision | undefined> {
    const { views } = this.#options.controller;
    const find = (view: PeerView | null) =>
      view?.decisions.find(each => each.chatId === chatId && each.partId === partId);
    return find(views.view(deviceId)) ?? find(await views.open(deviceId, chatId));
  }

  /** The window takes an answer for given unless it hears of a failure. */
  async #answerByPort(
    deviceId: string,
    [chatId, partId, decision]: readonly unknown[],
  ): Promise<null> {
    const isDecision = decision === 'once' || decision === 'reject';
    if (typeof chatId !== 'string' || typeof partId !== 'string' || !isDecision) {
      throw new RemoteError('remote-control-method-unavailable');
    }
    const { state, error } = await this.answerPermission(deviceId, chatId, partId, decision);
    if (state === 'done') return null;
    throw new RemoteError(
      state === 'rejected' && error ? error : 'remote-control-call-outcome-unknown',
    );
  }
}

/** What decides over the reach of the task's agent. */
function accessOf(settings: TaskSettings): readonly unknown[] {
  const { folders, isolation, network, approvals, tools, permissionRules = [] } = settings;
  return [folders, isolation, network, approvals, tools, permissionRules];
}

async function declinedUnless(answer: Promise<boolean>): Promise<void> {
  if (!(await answer)) throw new RemoteError('remote-control-declined');
}
