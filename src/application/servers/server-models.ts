/** Reads the models that a server offers in a directory, once for all who ask at the same time. */
import type { RemoteModelEntry } from '../../domain/servers/environments.ts';
import { storeServerValue } from './server-values.ts';
import type { ServersController } from './servers-controller.ts';

type Models = readonly RemoteModelEntry[];
type ModelsService = Pick<ServersController, 'models'>;

interface Load {
  /** The connection as it was when the load began. */
  readonly source: string | null;
  readonly models: PromiseWithResolvers<Models>;
}

export interface LoadOptions {
  readonly source: string | null;
  /** Not satisfied with an answer that was asked for earlier. */
  readonly force?: boolean;
}

const loadsOf = new WeakMap<ModelsService, Map<string, Load>>();

export function serverModelsKey(
  connectionId: string,
  directory: string,
  source: string | null,
): string {
  return `models|${JSON.stringify([connectionId, directory, source])}`;
}

export function loadServerModels(
  servers: ModelsService,
  connectionId: string,
  directory: string,
  { source, force = false }: LoadOptions,
): Promise<Models> {
  const loads = loadsOf.get(servers) ?? new Map<string, Load>();
  loadsOf.set(servers, loads);
  const place = JSON.stringify([connectionId, directory]);
  const running = loads.get(place);
  if (running?.source === source && !force) return running.models.promise;
  const load: Load = { source, models: Promise.withResolvers() };
  loads.set(place, load);
  // Whoever waits for the older answer is given the newer one.
  running?.models.resolve(load.models.promise);

  const settle = (outcome: () => void) => {
    if (loads.get(place) !== load) return;
    loads.delete(place);
    outcome();
  };
  servers.models(connectionId, directory).then(
    models =>
      settle(() => {
        storeServerValue(servers, serverModelsKey(connectionId, directory, source), models);
        load.models.resolve(models);
      }),
    (error: unknown) => settle(() => load.models.reject(error)),
  );
  return load.models.promise;
}
