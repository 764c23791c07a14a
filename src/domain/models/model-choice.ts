/** Which model a task takes when the user has picked none, and how models are listed. */
import type { FreeQuota, RouterModel } from '../account/router-records.ts';
import { withRouterModelPrefix } from '../tasks/task-defaults.ts';
import { REMOTE_TARN_MODEL_PREFIX } from '../tasks/task-settings.ts';

export const DEFAULT_MODEL_ID = 'kimi-k3';

const LOW_QUOTA = 0.1;

type Quota = Pick<FreeQuota, 'limit' | 'remaining'>;

/** A model as a server offers it; a server linked to our router also tells what the router does. */
export interface ServerModel {
  readonly providerId: string;
  readonly modelId: string;
  readonly name: string;
  readonly info?: RouterModel;
}

export function modelUsableByAgent({ tools, available }: RouterModel): boolean {
  return tools && available;
}

export function usableModelById(models: readonly RouterModel[], id: string): RouterModel | null {
  return models.find(model => model.id === id && modelUsableByAgent(model)) ?? null;
}

export function isFreeModel(model: Pick<RouterModel, 'free'> | null | undefined): boolean {
  return model?.free === true;
}

/** The paid model of which this one is the free copy. */
export function paidTwinOf(models: readonly RouterModel[], model: RouterModel): RouterModel | null {
  if (!isFreeModel(model) || !model.freeOf) return null;
  return models.find(twin => twin.id === model.freeOf && !isFreeModel(twin)) ?? null;
}

/** The paid twin, when a task can go on with it. */
export function paidCounterpart(
  models: readonly RouterModel[],
  model: RouterModel | null | undefined,
): RouterModel | null {
  const twin = model && paidTwinOf(models, model);
  return twin && modelUsableByAgent(twin) ? twin : null;
}

export function freeUsableModels(models: readonly RouterModel[]): readonly RouterModel[] {
  return models.filter(model => isFreeModel(model) && modelUsableByAgent(model));
}

/** An account may be told a quota of nothing: it has none then. */
export function hasFreeQuota(quota: Quota | null | undefined): boolean {
  return quota != null && quota.limit > 0;
}

export function freeQuotaLeft(quota: Quota | null | undefined): boolean {
  return quota != null && freeQuotaLevel(quota) !== 'out';
}

/** Where no quota is known, none is used up. */
export function freeQuotaExhausted(quota: Quota | null | undefined): boolean {
  return quota != null && freeQuotaLevel(quota) === 'out';
}

export function freeQuotaLevel({ limit, remaining }: Quota): 'ok' | 'low' | 'out' {
  if (limit <= 0 || remaining <= 0) return 'out';
  return remaining / limit < LOW_QUOTA ? 'low' : 'ok';
}

export function freeQuotaFraction({ limit, remaining }: Quota): number {
  return limit <= 0 ? 0 : Math.min(1, Math.max(0, remaining / limit));
}

/** The model that the router recommends, unless a task could not run with it. */
export function usableRouterDefault(
  models: readonly RouterModel[],
  quota: Quota | null,
): RouterModel | null {
  const isSpent = (model: RouterModel) => isFreeModel(model) && freeQuotaExhausted(quota);
  return (
    models.find(model => model.default && modelUsableByAgent(model) && !isSpent(model)) ?? null
  );
}

/** The model of a task on this computer that names none; null when no model can be used. */
export function implicitDefaultModel(
  models: readonly RouterModel[],
  quota: Quota | null,
): RouterModel | null {
  const usable = models.filter(modelUsableByAgent);
  return (
    usableRouterDefault(models, quota) ??
    usable.find(({ id }) => id === DEFAULT_MODEL_ID) ??
    usable.find(model => !isFreeModel(model)) ??
    usable[0] ??
    null
  );
}

/** The model for a new task on a server, as its settings name it. */
export function serverModelChoice(
  models: readonly ServerModel[],
  chosenId: string,
): string | undefined {
  const usable = models.filter(
    ({ providerId, modelId, info }) =>
      providerId === 'tarn' && modelId !== '' && (!info || modelUsableByAgent(info)),
  );
  const choice =
    usable.find(({ modelId }) => modelId === chosenId) ??
    usable.find(({ modelId }) => REMOTE_TARN_MODEL_PREFIX + modelId === chosenId) ??
    usable.find(({ info }) => info?.default) ??
    usable.find(({ modelId }) => modelId === DEFAULT_MODEL_ID) ??
    usable.find(({ info }) => info && !isFreeModel(info)) ??
    usable[0];
  return choice && REMOTE_TARN_MODEL_PREFIX + choice.modelId;
}

export function filterModels<Model extends Pick<RouterModel, 'id' | 'name' | 'vendor'>>(
  models: readonly Model[],
  query: string,
): readonly Model[] {
  const wanted = query.trim().toLowerCase();
  return models.filter(({ id, name, vendor }) =>
    `${id} ${name} ${vendor}`.toLowerCase().includes(wanted),
  );
}

export function filterServerModels(
  models: readonly ServerModel[],
  query: string,
): readonly ServerModel[] {
  const wanted = query.trim().toLowerCase();
  return models.filter(({ name, modelId }) => `${name} ${modelId}`.toLowerCase().includes(wanted));
}

/** The favourites first, in their order; servers name the same models with a prefix. */
export function orderFavouriteModels<Model extends Pick<RouterModel, 'id'>>(
  models: readonly Model[],
  favourites: readonly string[],
): readonly Model[] {
  const places = new Map<string, number>();
  for (const [place, id] of favourites.entries()) {
    for (const name of [id, withRouterModelPrefix(id)]) {
      if (!places.has(name)) places.set(name, place);
    }
  }
  const placeOf = ({ id }: Model) => places.get(id) ?? favourites.length;
  return models.toSorted((one, other) => placeOf(one) - placeOf(other));
}

/** How the settings of a task name a server's model. */
export function serverModelId({ providerId, modelId }: ServerModel): string {
  return `${providerId}/${modelId}`;
}

/** Null for a model that nobody knows by more than its id. */
export function modelDisplayName(
  id: string,
  catalogue: readonly RouterModel[],
  serverModels: readonly ServerModel[] = [],
): string | null {
  const served = serverModels.find(model => serverModelId(model) === id);
  if (served?.name && served.name !== id && served.name !== served.modelId) return served.name;
  const known = catalogue.find(model => model.id === id || withRouterModelPrefix(model.id) === id);
  return known?.name ?? null;
}

/** Without the vendor, where the name starts with it. */
export function shortModelName(name: string): string {
  return name.replace(/^[^:]{1,24}:\s*/, '').replace(/^Claude\s+/, '');
}
