import { useCallback, useMemo, useState } from 'react';
import { freeQuotaApplies } from '../../src/application/tasks/send-state.ts';
import type { FreeQuota, RouterModel } from '../../src/domain/account/router-records.ts';
import { type ServerModel, serverModelId } from '../../src/domain/models/model-choice.ts';
import type { TaskSettings } from '../../src/domain/tasks/task-settings.ts';
import { useApp, useStore } from '../app/app-context.tsx';
import { usePeerChat } from '../computers/peer-chat-context.ts';
import { useServerModels } from './use-server-models.ts';

export interface ChoosableModels {
  readonly models: readonly RouterModel[];
  /** Those of which the task's server tells only the name. */
  readonly named: readonly ServerModel[];
  /** Null where the account's quota doesn't count. */
  readonly quota: FreeQuota | null;
  readonly loading: boolean;
  /** Why the server's models can't be shown. */
  readonly failure: unknown;
  refresh(): Promise<void>;
}

/** The models of the place where the task runs, under the ids that its settings use. */
export function useChoosableModels({ executionTarget }: TaskSettings): ChoosableModels {
  const { auth, servers } = useApp();
  // Another computer tells the models of its tasks itself, wherever they run.
  const target = usePeerChat() ? undefined : executionTarget;
  const remote = target?.kind === 'remote' ? target : null;
  const connection = useStore(({ remoteConnections }) =>
    remoteConnections.find(({ id }) => id === remote?.connectionId),
  );
  const catalogue = useStore(state => state.models);
  const quota = useStore(state => state.balance?.freeQuota ?? null);
  const [revision, setRevision] = useState(0);
  const {
    models: served,
    loading,
    failure,
  } = useServerModels(target, {
    fetch: true,
    revision,
  });
  const models = useMemo(() => {
    if (!remote) return catalogue;
    return served.flatMap(model =>
      model.info ? [{ ...model.info, id: serverModelId(model) }] : [],
    );
  }, [remote, catalogue, served]);
  const named = useMemo(() => served.filter(({ info }) => !info), [served]);
  const isLinked = connection?.router?.status === 'linked';
  const serverId = remote?.connectionId;
  const refresh = useCallback(async () => {
    if (serverId === undefined) return auth.refreshCatalog();
    if (isLinked) await servers.refreshRouter(serverId);
    setRevision(last => last + 1);
  }, [auth, servers, serverId, isLinked]);
  return {
    models,
    named,
    quota: freeQuotaApplies(remote && { connection }) ? quota : null,
    loading,
    failure,
    refresh,
  };
}
