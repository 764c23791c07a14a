import {
  isRemoteWorkspacePath,
  readablePath,
} from '../../../src/domain/servers/remote-workspace-path.ts';
import { useStore } from '../../app/app-context.tsx';

export interface ShownPath {
  readonly path: string;
  /** The path then begins in that folder, which lies deep in the application's data. */
  readonly inWorkFolder: boolean;
}

/** A path as people know it, in the chat that is shown. */
export function useShownPath(path: string): ShownPath {
  const chatId = useStore(state => state.activeChatId);
  if (isRemoteWorkspacePath(path)) return { path: readablePath(path), inWorkFolder: false };
  const names = path.split(/[\\/]/);
  const own = names.findIndex((name, at) => name === chatId && names[at - 1] === 'work');
  return { path: own < 0 ? path : names.slice(own + 1).join('/'), inWorkFolder: own >= 0 };
}
