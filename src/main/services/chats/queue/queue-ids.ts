let made = 0;

/** For messages and for the receipts of their removal. Unique also among those of earlier runs. */
export function newQueueId(now: number): string {
  made += 1;
  return `q_${now.toString(36)}_${made}`;
}
