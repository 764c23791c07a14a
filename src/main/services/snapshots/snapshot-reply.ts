export interface SnapshotReply<Value> {
  readonly value: Value;
  /** Lines for the log. */
  readonly notes: readonly string[];
}
