import { useEffect, useEffectEvent } from 'react';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import type { CloudWorkspace } from '../../../src/domain/servers/account-servers.ts';
import { useApp } from '../../app/app-context.tsx';
import { useInterval } from '../../app/use-interval.ts';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';

const PERIOD_MS = 4000;

export interface CloudWorkspaceState {
  readonly workspace: CloudWorkspace | null;
  readonly loaded: boolean;
  readonly error: string | null;
  refresh(): void;
  /** Shows what the caller has just been told. */
  set(workspace: CloudWorkspace): void;
}

/** It runs, but the account doesn't have its server yet. */
export function isBeingLinked({ state, serverId }: CloudWorkspace): boolean {
  return state === 'running' && !serverId;
}

export function isChanging(workspace: CloudWorkspace): boolean {
  const isSettled = ['running', 'sleeping', 'failed'].includes(workspace.state);
  return !isSettled || isBeingLinked(workspace);
}

/**
 * The account's workspace in the cloud, which is followed while it is shown (`active`) or changing.
 * Nothing is asked without an account.
 */
export function useCloudWorkspace(
  account: string | null,
  active: boolean,
  onServerReady: () => void,
): CloudWorkspaceState {
  const t = useT();
  const app = useApp();
  const resource = useOptimisticResource(app, `workspace:${account}`, async () => ({
    workspace: account === null ? null : await app.servers.workspace(),
  }));
  const { workspace = null } = resource.value ?? {};
  // It is shown as the error.
  const refresh = () => void resource.refresh().catch(() => {});
  useInterval(refresh, PERIOD_MS, {
    enabled: account !== null && (active || (workspace !== null && isChanging(workspace))),
  });

  const readyServer = workspace?.state === 'running' ? workspace.serverId : undefined;
  const ready = useEffectEvent(onServerReady);
  useEffect(() => {
    if (readyServer) ready();
  }, [readyServer]);

  return {
    workspace,
    loaded: resource.value !== null || resource.error !== null,
    error: resource.error === null ? null : errorMessageText(t, resource.error),
    refresh,
    set: told =>
      void resource
        .mutate(
          () => ({ workspace: told }),
          async () => {},
        )
        .catch(() => {}),
  };
}
