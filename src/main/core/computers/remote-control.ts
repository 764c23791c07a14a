/**
 * Remote control, once it is needed: after the first window shows its page, or when a window asks. It
 * hears what the application tells its windows, and so do the computers that follow this one.
 */
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { RemoteControlService } from '../../services/computers/service.ts';
import { log } from '../../services/log/log.ts';
import type { Services } from '../create-services.ts';
import { OnDemand } from '../on-demand.ts';
import type { PeerAppAccess } from './peer-app-access.ts';

export class RemoteControl extends OnDemand<RemoteControlService> {
  constructor(services: Services, app: PeerAppAccess) {
    super(
      async () => {
        const { createRemoteControl } = await import('./create-remote-control.ts');
        const service = createRemoteControl(services, app);
        const { platform, account, chats } = services;
        chats.onActivity(count => service.setWorking(count));
        platform.onPower('suspend', () => service.suspend());
        platform.onPower('resume', () => service.resume());
        account.auth.subscribe(() => {
          inBackground('auth change', service.signInChanged());
        });
        inBackground('start', service.start());
        return service;
      },
      service => service.dispose(),
    );
    services.lifetime.add({ name: 'remote control', close: () => this.close() });
    services.told.subscribe(event => this.#pass(event));
  }

  /** Makes this computer one of the account's, whoever needs it here. */
  start(): void {
    this.load().catch(error => log(`remote-control: ${messageOf(error)}`));
  }

  /** A window is gone, and whatever it followed on other computers with it. */
  callerGone(caller: string): void {
    this.running?.commands.dropFollower(caller);
  }

  /** Computers that follow this one hear what its windows are told. */
  #pass(event: StreamEvent): void {
    if (event.port === 'agent') this.running?.onAgentEvent(event.event);
    else if (event.port === 'decisions') this.running?.onDecisions();
    this.running?.onPortEvent(event);
  }
}

function inBackground(what: string, work: Promise<void>): void {
  work.catch(error => log(`remote-control: ${what}: ${messageOf(error)}`));
}
