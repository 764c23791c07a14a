import type { SandboxState } from '../../domain/sandbox/sandbox-state.ts';

/** What to tell of the sandbox. While no task needs it, that may be how its image arrives. */
export function visibleSandbox(sandbox: SandboxState): SandboxState {
  const { kind, image } = sandbox;
  if (kind !== 'idle') return sandbox;
  if (image?.kind === 'downloading') {
    return { kind: 'preparing', stage: 'download', progress: image.progress };
  }
  return image?.kind === 'error' ? { kind: 'crashed', message: image.message } : sandbox;
}
