/** How the models of the catalogue are laid out for choosing, and what is said of each. */

import type { FreeQuota, RouterModel } from '../../domain/account/router-records.ts';
import {
  filterModels,
  freeQuotaExhausted,
  freeUsableModels,
  hasFreeQuota,
  isFreeModel,
  orderFavouriteModels,
} from '../../domain/models/model-choice.ts';
import { type ModelVendor, modelVendor } from '../../domain/models/model-vendor.ts';
import { routerModelId } from '../../domain/tasks/task-defaults.ts';
import { formatPricePerMillion, formatTokens, quotaResetDate } from '../texts/formats.ts';
import { vendorName } from '../texts/names.ts';
import type { Translator } from '../texts/translator.ts';

export interface VendorGroup {
  readonly vendor: ModelVendor;
  readonly models: readonly RouterModel[];
}

export interface ModelSections {
  readonly free: readonly RouterModel[];
  /** A free favourite stands both here and among the free ones. */
  readonly favourites: readonly RouterModel[];
  readonly vendors: readonly VendorGroup[];
}

export interface ModelListing {
  readonly models: readonly RouterModel[];
  readonly favouriteIds: readonly string[];
  readonly quota: FreeQuota | null;
  readonly query: string;
}

export function modelSections(
  { models, favouriteIds, quota, query }: ModelListing,
  t: Translator,
): ModelSections {
  const listed = listedModels(models, quota);
  const found = filterModels(listed, query);
  const isFavourite = ({ id }: RouterModel) => favouriteIds.includes(routerModelId(id));
  const others = found.filter(model => !isFavourite(model) && !isFreeModel(model));
  return {
    free: freeUsableModels(listed).length > 0 ? found.filter(isFreeModel) : [],
    favourites: orderFavouriteModels(found.filter(isFavourite), favouriteIds),
    vendors: vendorGroups(others, t),
  };
}

/** All models to look through, each of them once, also those that no task can use. */
export function modelCatalogue(
  { models, quota, query }: Omit<ModelListing, 'favouriteIds'>,
  t: Translator,
): Omit<ModelSections, 'favourites'> {
  const found = filterModels(listedModels(models, quota), query);
  const paid = found.filter(model => !isFreeModel(model));
  return { free: found.filter(isFreeModel), vendors: vendorGroups(paid, t) };
}

/** An account without free tokens is shown no free models. */
function listedModels(
  models: readonly RouterModel[],
  quota: FreeQuota | null,
): readonly RouterModel[] {
  const hidesFree = quota !== null && !hasFreeQuota(quota);
  return hidesFree ? models.filter(model => !isFreeModel(model)) : models;
}

function vendorGroups(models: readonly RouterModel[], t: Translator): readonly VendorGroup[] {
  return [...Map.groupBy(models, vendorOf)]
    .map(([vendor, group]) => ({ vendor, models: group }))
    .toSorted((a, b) => vendorName(t, a.vendor).localeCompare(vendorName(t, b.vendor), t.language));
}

/** Favourites are what their user is looking for: beside them only the chosen model's group is open. */
export function vendorsOpenAtFirst(
  { favourites, vendors }: ModelSections,
  chosenId: string,
): (vendor: ModelVendor) => boolean {
  const ofChosen = vendors.find(({ models }) => models.some(({ id }) => id === chosenId));
  return vendor => favourites.length === 0 || vendor === ofChosen?.vendor;
}

export function vendorOf({ id, name }: RouterModel): ModelVendor {
  return modelVendor(id, name);
}

export interface ModelRowTexts {
  /** Why the model can't be chosen; null when it can. */
  readonly problem: string | null;
  readonly tooltip: string;
  /** For those who don't see the row. */
  readonly label: string;
}

export function modelRowTexts(
  model: RouterModel,
  quota: FreeQuota | null,
  t: Translator,
): ModelRowTexts {
  const isFree = isFreeModel(model);
  const isSpent = isFree && freeQuotaExhausted(quota);
  const date = quota ? quotaResetDate(quota.resetsAt, t.language) : '';
  const spent = date ? t('model.free.exhausted', { date }) : t('model.free.exhaustedNoDate');
  const problem = defectOf(model, t) ?? (isSpent ? spent : null);
  const detail = isFree ? freeDetail(quota, date, t) : priceDetail(model, t);
  const label = [
    model.name,
    vendorName(t, vendorOf(model)),
    isFree && t('model.free'),
    model.default && t('model.routerDefaultHint'),
    problem,
  ];
  return {
    problem,
    tooltip: [problem, !isSpent && detail].filter(Boolean).join('\n'),
    label: label.filter(Boolean).join(', '),
  };
}

function defectOf({ available, tools }: RouterModel, t: Translator): string | null {
  if (!available) return t('model.unavailable');
  return tools ? null : t('model.needsTools');
}

function freeDetail(quota: FreeQuota | null, date: string, t: Translator): string {
  if (!quota || !date) return t('model.free.rowTitleNoDate');
  return t('model.free.rowTitle', { left: formatTokens(quota.remaining, t.language), date });
}

function priceDetail({ pricing }: RouterModel, t: Translator): string {
  return t('model.price', {
    prompt: formatPricePerMillion(pricing.prompt, t.language),
    completion: formatPricePerMillion(pricing.completion, t.language),
  });
}
