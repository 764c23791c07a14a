import {
  isRemoteWorkspacePath,
  parseRemoteWorkspacePath,
} from '../../../src/domain/remote-workspace-path.ts';
import { useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';

/** A path as people know it: the chat's own folder, deep in the application's data, goes by its name. */
export function useShownPath(path: string): string {
  const t = useT();
  const chatId = useStore(state => state.activeChatId);
  if (isRemoteWorkspacePath(path)) return pathOnServer(path);
  const names = path.split(/[\\/]/);
  const own = names.findIndex((name, at) => name === chatId && names[at - 1] === 'work');
  return own < 0 ? path : [t('workspace.workFolder'), ...names.slice(own + 1)].join(' / ');
}

function pathOnServer(address: string): string {
  try {
    return parseRemoteWorkspacePath(address).relative;
  } catch {
    return '';
  }
}
