import type { BalanceSnapshot } from '../../account/router-records.ts';

export interface BalanceContract {
  snapshot(): BalanceSnapshot;
  refresh(): BalanceSnapshot;
}
