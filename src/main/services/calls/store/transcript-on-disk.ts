import type { CallRecord } from '../../../../domain/calls/call-record.ts';

/**
 * The call without its transcript in memory, which would be a megabyte for each half hour: it is read
 * again when somebody asks for it. Fails where it can't be, so that nobody saves a call without it.
 */
export function transcriptOnDisk(call: CallRecord, read: () => CallRecord): CallRecord {
  const { segments: known, ...rest } = call;
  let held = new WeakRef(known);
  return {
    ...rest,
    get segments() {
      let segments = held.deref();
      if (!segments) {
        segments = read().segments;
        held = new WeakRef(segments);
      }
      return segments;
    },
  };
}
