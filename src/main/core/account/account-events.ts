/** Lets the windows, the models and the credits follow the sign-in. */
import type { AuthState } from '../../../domain/account/auth-state.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AuthService } from '../../services/account/auth-service.ts';
import { log } from '../../services/log/log.ts';
import type { TaskNotifications } from '../../services/notifications/task-notifications.ts';
import type { Servers } from '../servers/servers.ts';
import type { AccountData } from './account.ts';

export interface AccountEventsOptions extends AccountData {
  readonly auth: AuthService;
  readonly notifications: Pick<TaskNotifications, 'reset'>;
  readonly servers: Pick<Servers, 'signedIn' | 'signedOut'>;
  readonly send: (event: StreamEvent) => void;
  readonly closing: () => boolean;
}

export interface AccountEvents {
  /** Somebody looks at the application again: what it shows of the account may be old. */
  onFocus(): void;
}

export function followAccountEvents(options: AccountEventsOptions): AccountEvents {
  const { auth, catalog, balance, notifications, servers, send, closing } = options;
  auth.subscribe(state => {
    if (closing()) return;
    send({ port: 'auth', state });
    if (state.kind === 'signed-in') signedIn();
    else signedOut(state);
  });
  catalog.subscribe(models => send({ port: 'catalog', models }));
  balance.subscribe(snapshot => {
    send({ port: 'balance', snapshot });
    // The router could not be reached when it was asked for them, and answers now.
    const isThere = snapshot.fetchedAt !== null && snapshot.router.kind === 'online';
    if (isThere && catalog.list().length === 0) inBackground('catalog', catalog.refresh());
  });
  return {
    onFocus() {
      if (closing() || auth.current().kind !== 'signed-in') return;
      inBackground('catalog', catalog.refresh());
      inBackground('balance', balance.refresh());
    },
  };

  function signedIn(): void {
    balance.start();
    inBackground('catalog', catalog.refresh(true));
    servers.signedIn();
  }

  function signedOut({ kind }: AuthState): void {
    balance.stop();
    balance.reset();
    notifications.reset();
    servers.signedOut();
    // Whoever only has to sign in again keeps their models in sight.
    if (kind === 'signed-out') catalog.clear();
  }
}

function inBackground(name: string, refresh: Promise<unknown>): void {
  refresh.catch(error => log(`${name} background refresh failed: ${messageOf(error)}`));
}
