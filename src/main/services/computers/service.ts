/**
 * Remote control as the rest of the main process knows it. This computer is a device of the account:
 * others drive it where its owner lets them, and it drives others.
 */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { isValidComputerName, type Presence } from '../../../domain/computers/devices.ts';
import { peerLevel, type RemoteControlPolicyPatch } from '../../../domain/computers/policy.ts';
import { policyPatchSchema, policySchema } from '../../../domain/computers/policy-schema.ts';
import type {
  RemoteControlAuditEntry,
  RemoteControlEvent,
  RemoteControlState,
} from '../../../domain/computers/remote-control.ts';
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { AccountDevices } from './account-devices.ts';
import { WebApprovals } from './approvals/web-approvals.ts';
import { fromB64u } from './channel/base64url.ts';
import { KEY_LENGTH } from './channel/key-agreement.ts';
import { channelPrologue } from './channel/noise.ts';
import { DeferredMessages } from './commands/deferred-messages.ts';
import { RemoteControlPeerCommands } from './commands/peer-commands.ts';
import type { PeerEnd } from './controller/controller-options.ts';
import { RemoteControlController } from './controller/remote-control-controller.ts';
import { AuditLog } from './host/audit-log.ts';
import { RemoteControlHost } from './host/remote-control-host.ts';
import { HostChannels } from './host-channels.ts';
import { Registration } from './registration.ts';
import { RouterApiError } from './registry/router-api-error.ts';
import { type PresenceMap, RelayClient } from './relay/relay-client.ts';
import { remoteControlState } from './remote-control-state.ts';
import type { RemoteControlOptions } from './service-options.ts';
import { RemoteControlShell } from './shell/remote-control-shell.ts';
import { StoredRemoteControl } from './stored-remote-control.ts';

/** The link ended because this device isn't the one that the router knows any more. */
const REGISTERED_ANEW: ReadonlySet<string> = new Set([
  'revoked',
  'remote-control-conflict',
  'remote-control-sign-in-required',
]);
const REFUSED: ReadonlySet<string> = new Set([
  'remote-control-forbidden',
  'remote-control-update-required',
]);

const NOTICE_MAX = 300;
const APPROVAL_NOTICE = {
  ru: 'одобрено действие вне песочницы',
  en: 'approved an action outside the sandbox',
};

export class RemoteControlService {
  /** What this computer's windows want of others. */
  readonly commands: RemoteControlPeerCommands;
  readonly #options: RemoteControlOptions;
  readonly #stored: StoredRemoteControl;
  readonly #devices = new AccountDevices();
  readonly #registration: Registration;
  readonly #relay: RelayClient;
  readonly #host: RemoteControlHost;
  readonly #channels: HostChannels;
  readonly #controller: RemoteControlController;
  readonly #deferred: DeferredMessages;
  readonly #approvals: WebApprovals;
  readonly #shell: RemoteControlShell;
  readonly #audit: AuditLog;
  #working = 0;
  #isAwake = false;
  #isDisposed = false;

  constructor(options: RemoteControlOptions) {
    const { settings, router, keys, info, receipts, log, confirm, readSettings } = options;
    this.#options = options;
    this.#stored = new StoredRemoteControl(settings, log);
    if (options.isWeb && this.#stored.value.enabled) this.#stored.save({ enabled: false });
    this.#audit = new AuditLog(settings, Date.now);
    const deviceName = (deviceId: string) => this.#deviceName(deviceId);
    const publish = () => this.#publish();
    this.#registration = new Registration(
      {
        router,
        keys,
        devices: this.#devices,
        name: info.name,
        hosting: () => this.#stored.value.enabled,
        log,
        signedOut: options.signedOut,
        ...(options.retryMs !== undefined && { retryMs: options.retryMs }),
      },
      {
        changed: publish,
        active: () => this.#beActive(),
        refused: () => this.#endLinks(),
        ending: devices => {
          this.#endLinks();
          for (const device of devices) this.#controller.forget(device);
        },
        devicesChanged: ({ gone, undrivable }) => {
          for (const device of gone) this.#host.disconnect(device);
          for (const device of [...gone, ...undrivable]) this.#controller.forget(device);
        },
      },
    );
    this.#relay = new RelayClient({
      url: () => router.relayUrl(),
      ticket: () => this.#ticket(),
      frame: (...frame) => this.#takeFrame(...frame),
      presence: (...presence) => this.#hear(...presence),
      devices: () => this.#registration.readDevicesInBackground(),
      undeliverable: (...channel) => this.#controller.undeliverable(...channel),
      status: (...status) => this.#linkChanged(...status),
      log,
    });
    const outlet = this.#relay.outlet.bind(this.#relay);
    this.#approvals = new WebApprovals({
      secret: options.approvalSecret,
      stored: () => this.#stored.value,
      save: patch => this.#stored.save(patch),
      publish,
      identity: () => router.identity(),
      computerName: () => this.#ownName(),
      notify: options.notify,
      language: options.language,
    });
    this.#shell = new RemoteControlShell({ ...options, deviceName });
    this.#host = new RemoteControlHost({
      host: options.host,
      policy: () => this.#stored.value.policy,
      restricted: device => (this.#devices.get(device)?.platform ?? 'web') === 'web',
      approvalCode: code => this.#approvals.check(code),
      approvedFromWeb: (computer, summary) => this.#tellApproval(computer, summary),
      deviceName,
      info: () => ({ ...info, name: this.#ownName() }),
      receipts,
      audit: this.#audit,
      now: Date.now,
      log,
    });
    this.#channels = new HostChannels({
      host: this.#host,
      registration: this.#registration,
      devices: this.#devices,
      outlet,
      admits: device => {
        const { enabled, policy } = this.#stored.value;
        return enabled && peerLevel(policy, device) !== undefined;
      },
      changed: publish,
      log,
    });
    this.#controller = new RemoteControlController({
      peer: device => this.#peerEnd(device),
      ownStatic: () => this.#ownStatic(),
      outlet,
      emit: event => this.#emit(event),
      connected: () => this.#relay.connected,
      readSettings,
      shell: (...request) => this.#shell.request(...request),
    });
    this.commands = new RemoteControlPeerCommands({
      controller: this.#controller,
      authorize: device => this.#registration.peerFence(device),
      deviceName,
      confirm,
      isWeb: options.isWeb,
    });
    this.#deferred = new DeferredMessages({
      stored: () => this.#stored.value,
      save: patch => this.#stored.save(patch),
      publish,
      assertPeer: device => this.#registration.assertPeer(device),
      presence: device => this.#devices.presence(device)?.state,
      isActive: () => this.#registration.isActive,
      isAllowed: device => this.#devices.isDrivable(device),
      send: (...message) => this.#controller.sendDeferred(...message),
      recover: message => this.#controller.recoverDeferred(message),
    });
  }

  /** After the sign-in was restored. */
  start(): Promise<void> {
    return this.#registration.start();
  }

  signInChanged(): Promise<void> {
    return this.#registration.signInChanged();
  }

  state(): RemoteControlState {
    const { enabled, policy } = this.#stored.value;
    const { status, error } = this.#registration;
    return remoteControlState({
      status,
      error,
      hosting: enabled,
      policy,
      devices: this.#devices,
      info: this.#options.info,
      connected: this.#relay.connected,
      controllers: this.#channels.controllers,
      busy: this.#working > 0,
      routerUrl: this.#options.router.identity()?.routerUrl,
      deferred: this.#deferred.messages,
      deferredSending: this.#deferred.sendingIds,
      deferredChecking: this.#deferred.checkingIds,
      now: Date.now(),
    });
  }

  async enable(): Promise<RemoteControlState> {
    if (this.#options.isWeb) throw new RemoteError('remote-control-web-hosts-nothing');
    if (!this.#options.router.identity()) throw new RemoteError('remote-control-sign-in-required');
    if (!this.#stored.value.enabled) this.#stored.save({ enabled: true });
    this.#publish();
    await this.#registration.sync();
    return this.state();
  }

  /** This computer still drives others. */
  async disable(): Promise<RemoteControlState> {
    if (this.#stored.value.enabled) this.#stored.save({ enabled: false });
    this.#host.disconnect();
    this.#updateAwake();
    this.#publish();
    await this.#registration.sync();
    return this.state();
  }

  async rename(deviceId: string, name: string): Promise<RemoteControlState> {
    if (!this.#registration.isActive) throw new RemoteError('remote-control-not-active');
    if (!isValidComputerName(name)) throw new RemoteError('remote-control-name-invalid');
    if (!this.#devices.get(deviceId)) throw new RemoteError('remote-control-device-unknown');
    const assertSame = this.#devices.authority.capture(deviceId);
    const renamed = await this.#options.router.rename(deviceId, name.trim());
    try {
      assertSame();
    } catch {
      // The list is another one now.
      return this.state();
    }
    this.#devices.rename(deviceId, renamed.name);
    this.#publish();
    return this.state();
  }

  async setPolicy(requested: RemoteControlPolicyPatch): Promise<RemoteControlState> {
    const patch = policyPatchSchema.parse(requested);
    const { policy } = this.#stored.value;
    if (patch.webApprovals && !policy.webApprovals) {
      throw new RemoteError('remote-control-code-setup-required');
    }
    if (patch.webApprovals === false) await this.#approvals.forget();
    const next = policySchema.parse({ ...this.#stored.value.policy, ...patch });
    this.#stored.save({ policy: next });
    for (const device of this.#host.devices) {
      if (peerLevel(next, device) === undefined) this.#host.disconnect(device);
    }
    this.#updateAwake();
    this.#publish();
    return this.state();
  }

  audit(): readonly RemoteControlAuditEntry[] {
    return this.#audit.list();
  }

  beginWebApprovals(): { readonly secret: string; readonly uri: string } {
    return this.#approvals.begin();
  }

  async confirmWebApprovals(code: string): Promise<RemoteControlState> {
    await this.#approvals.confirm(code);
    return this.state();
  }

  defer(deviceId: string, chatId: string, text: string): RemoteControlState {
    this.#deferred.defer(deviceId, chatId, text);
    return this.state();
  }

  cancelDeferred(id: string): RemoteControlState {
    this.#deferred.cancel(id);
    return this.state();
  }

  answerPick(id: string, paths: readonly string[] | null): void {
    this.#shell.answerPick(id, paths);
  }

  onAgentEvent(event: AgentEvent): void {
    this.#host.onAgentEvent(event);
  }

  onDecisions(): void {
    this.#host.onDecisions();
  }

  onPortEvent(event: StreamEvent): void {
    this.#host.onPortEvent(event);
  }

  /** How many chats are at work here. */
  setWorking(count: number): void {
    this.#working = count;
    if (this.#registration.isActive) this.#tellPresence();
    this.#updateAwake();
  }

  /** The computer goes to sleep. */
  suspend(): void {
    if (this.#registration.isActive) this.#relay.setPresence('sleeping');
  }

  resume(): void {
    if (this.#registration.isActive) {
      this.#tellPresence();
      this.#relay.kick();
      this.#registration.readDevicesInBackground();
    } else if (this.#registration.status === 'connecting') {
      void this.#registration.resync();
    }
  }

  dispose(): void {
    if (this.#isDisposed) return;
    this.#isDisposed = true;
    this.#registration.dispose();
    this.#shell.close();
    this.#approvals.clear();
    this.#host.disconnect();
    this.#relay.stop();
    this.#controller.close();
    this.#setAwake(false);
  }

  #publish(): void {
    this.#emit({ type: 'state', state: this.state() });
  }

  #emit(event: RemoteControlEvent): void {
    if (this.#isDisposed) return;
    const { emit, peerDecisions } = this.#options;
    if (event.type === 'view' && event.view.error === null) {
      const { deviceId, decisions } = event.view;
      peerDecisions(deviceId, this.#deviceName(deviceId), decisions);
    }
    emit(event);
  }

  #deviceName(deviceId: string): string {
    const listed = this.#devices.get(deviceId)?.name;
    if (listed !== undefined) return listed;
    return deviceId === this.#devices.self ? this.#options.info.name : deviceId.slice(0, 8);
  }

  /** The account's other devices may have given it another one. */
  #ownName(): string {
    const { self } = this.#devices;
    return self === null ? this.#options.info.name : this.#deviceName(self);
  }

  #tellApproval(computer: string, summary: string): void {
    const { notify, language } = this.#options;
    const body = `${computer}: ${APPROVAL_NOTICE[language()]} — ${summary}`;
    notify(APPLICATION_NAME, cutText(body, NOTICE_MAX));
  }

  #beActive(): void {
    this.#tellPresence();
    this.#relay.start();
    this.#updateAwake();
  }

  /** Nothing goes to other devices any more, or comes from them. */
  #endLinks(): void {
    this.#host.disconnect();
    this.#controller.closePeer();
    this.#relay.stop();
    this.#setAwake(false);
  }

  #tellPresence(): void {
    this.#relay.setPresence(this.#working > 0 ? 'busy' : 'online');
  }

  #updateAwake(): void {
    const { enabled, policy } = this.#stored.value;
    const isHosting = this.#registration.isActive && enabled;
    this.#setAwake(isHosting && policy.keepAwake && this.#working > 0);
  }

  #setAwake(on: boolean): void {
    if (on === this.#isAwake) return;
    this.#isAwake = on;
    this.#options.keepAwake(on);
  }

  async #ticket(): Promise<string> {
    try {
      return (await this.#options.router.ticket()).ticket;
    } catch (cause) {
      const code =
        cause instanceof RouterApiError ? cause.code : 'remote-control-relay-unavailable';
      throw new RemoteError(code, { cause });
    }
  }

  #takeFrame(from: string, channelId: string, bytes: Uint8Array): void {
    if (this.#controller.frame(from, channelId, bytes)) return;
    if (this.#stored.value.enabled) this.#channels.frame(from, channelId, bytes);
  }

  #hear(deviceId: string, state: Presence, at: number): void {
    const earlier = this.#devices.presence(deviceId)?.state;
    this.#devices.heard(deviceId, { state, at });
    if (state === 'offline' || state === 'sleeping') {
      this.#controller.closePeer(deviceId);
      this.#host.disconnect(deviceId, 'offline', false);
    } else {
      const wasAway = earlier !== 'online' && earlier !== 'busy';
      if (wasAway) this.#controller.reconnectPeer(deviceId);
      void this.#deferred.flush(deviceId);
    }
    if (!this.#devices.get(deviceId)) this.#registration.readDevicesInBackground();
    this.#publish();
  }

  #linkChanged(connected: boolean, error: string | null, presence: PresenceMap): void {
    if (connected) {
      this.#devices.heardAll(presence);
      for (const [device, { state }] of Object.entries(presence)) {
        if (state === 'online' || state === 'busy') void this.#deferred.flush(device);
      }
      this.#registration.readDevicesInBackground();
      this.#controller.reconnect();
    } else {
      this.#controller.closePeer();
      this.#host.disconnect(undefined, 'offline', false);
    }
    if (error !== null && REGISTERED_ANEW.has(error)) void this.#registration.resync();
    else if (error !== null && REFUSED.has(error)) this.#registration.refuse(error);
    this.#publish();
  }

  #peerEnd(deviceId: string): PeerEnd | null {
    const { self } = this.#devices;
    const device = this.#devices.get(deviceId);
    if (self === null || !device || !this.#devices.isDrivable(deviceId)) return null;
    try {
      const staticKey = fromB64u(device.staticKey, KEY_LENGTH);
      return { staticKey, prologue: channelPrologue(deviceId, self) };
    } catch {
      return null;
    }
  }

  #ownStatic(): Uint8Array {
    const { keys } = this.#registration;
    if (!keys) throw new RemoteError('remote-control-not-enrolled');
    return keys.staticSeed;
  }
}
