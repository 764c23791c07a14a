import type { RouterModel } from '../../account/router-records.ts';

export interface CatalogContract {
  list(): readonly RouterModel[];
  refresh(): readonly RouterModel[];
}
