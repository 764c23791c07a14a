/** What becomes of a file that the user and a task on a server may both have changed. */

/** A file at one moment. Without a file, both are null. */
export interface FileVersion {
  readonly digest: string | null;
  readonly executable: boolean | null;
}

export type MergeDecision =
  | {
      readonly kind: 'reuse';
      readonly disposition: 'unchanged' | 'create' | 'delete' | 'replace' | 'merge';
      readonly version: FileVersion;
    }
  | {
      readonly kind: 'text';
      readonly executable: boolean;
      /** Their texts are joined with the local one. */
      readonly base: string;
      readonly remote: string;
    }
  | { readonly kind: 'conflict'; readonly reason: string };

function sameVersion(one: FileVersion, other: FileVersion): boolean {
  return one.digest === other.digest && one.executable === other.executable;
}

/** `collides`: another file of the result has the same name but for its case. */
export function decideTransferMerge(
  base: FileVersion,
  local: FileVersion,
  remote: FileVersion,
  collides: boolean,
): MergeDecision {
  if (collides) return conflict('result-path-case-collision');
  if (sameVersion(remote, base) || sameVersion(remote, local)) return reuse('unchanged', local);
  if (sameVersion(local, base)) {
    if (base.digest === null) return reuse('create', remote);
    return reuse(remote.digest === null ? 'delete' : 'replace', remote);
  }
  if (base.digest === null || local.digest === null || remote.digest === null) {
    return conflict('local-create-delete-or-rename-conflict');
  }
  const executable = mergedFlag(base.executable, local.executable, remote.executable);
  if (executable === null) return conflict('executable-local-and-remote-conflict');
  if (remote.digest === base.digest || remote.digest === local.digest) {
    const isKept = executable === local.executable;
    return reuse(isKept ? 'unchanged' : 'merge', { digest: local.digest, executable });
  }
  if (local.digest === base.digest) return reuse('merge', { digest: remote.digest, executable });
  return { kind: 'text', executable, base: base.digest, remote: remote.digest };
}

/** Whoever changed the permission decides about it. */
function mergedFlag(
  base: boolean | null,
  local: boolean | null,
  remote: boolean | null,
): boolean | null {
  if (remote === base || remote === local) return local;
  return local === base ? remote : null;
}

function reuse(
  disposition: Extract<MergeDecision, { kind: 'reuse' }>['disposition'],
  version: FileVersion,
): MergeDecision {
  return { kind: 'reuse', disposition, version };
}

function conflict(reason: string): MergeDecision {
  return { kind: 'conflict', reason };
}
